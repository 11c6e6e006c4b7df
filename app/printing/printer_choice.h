#pragma once

#include "photos/photo_records.h"
#include "printing/printer_profile_service.h"
#include "printing/printer_service.h"
#include "templates/template_service.h"

// A guest's finished print, for whoever prints it again.
struct FinishedPrint {
    QByteArray picture;
    std::optional<Template> design = {}; // none: it is a photo by itself
    QFuture<QString> file = {};          // see PrintRequest
    EventManifest event = {};            // whose it is; without an id: the present one
};

// The printers for photos that are bound to none: the first real one, and those that may stand in for it. These are of
// its kind or photo printers: no photo goes to an office printer because the paper is out.
QList<PrinterInfo> photoPrinters(const QList<PrinterInfo> &printers);

// What a printer prints with when somebody picks it: its first saved profile that isn't for panoramas, or else one
// without an id. `printers` are all that there are: of two alike one is called like the other, with a number behind.
PrinterProfile profileFor(const PrinterInfo &printer, const QList<PrinterInfo> &printers,
                          const QList<PrinterProfile> &profiles);

// For a printer that nobody has set up: the whole photo, as large as its paper takes it.
PrinterProfile plainProfile(const PrinterInfo &printer);

// A profile that somebody has picked for a template's print: strips print as strips.
PrinterProfile adaptedTo(PrinterProfile profile, const std::optional<Template> &design);

// Whether a print can have been made from the template as it is now. If not, its paper was changed since, and the
// template tells no more about the print than one that is gone.
bool hasShapeOf(const QByteArray &picture, const Template &design);

// A profile for a print without a template that was ordered before: strips print as strips again.
PrinterProfile adaptedTo(PrinterProfile profile, const PrintJob &earlier);

// For a print without a template, or whose template is gone: its shape tells its length. Throws if it can't print with
// the profile, since a panorama takes its own paper and nothing else does.
void checkLength(const PrinterProfile &profile, const QByteArray &picture);

// A profile that a template is bound to is gone, has no printer, or prints on paper of another length.
enum class IfGone { Refuse, Skip };

// A template is bound to no printer.
enum class IfUnbound {
    TakeAny,     // the first photo printer that can print, or will be able to; refused if there is none
    Wait,        // the same, or whichever comes first
    AskSomebody, // the answer is empty
};

// Who prints a template's prints, and how: a profile for each printer that may take them, strips included. A panorama
// prints with a profile of its length or not at all. Throws a refusal for people.
QCoro::Task<QList<PrinterProfile>> printersFor(PrinterProfileService &profiles, PrinterService &service,
                                               std::optional<Template> design, IfGone ifGone, IfUnbound ifUnbound);

// The same for more copies of a recorded print. It keeps its own printer, which several copies share with the others of
// its template; what no printer has had yet finds its way anew.
QCoro::Task<QList<PrinterProfile>> printersForReprint(PrinterProfileService &profiles, PrinterService &service,
                                                      TemplateService &templates, PrintJobRef record, int copies,
                                                      QByteArray picture);
