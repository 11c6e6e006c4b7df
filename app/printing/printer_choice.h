#pragma once

#include "printing/printer_list.h"
#include "printing/printer_profile_service.h"

// The printers for photos that are bound to none: the first real one, and those that may stand in for it. These are of
// its kind or photo printers: no photo goes to an office printer because the paper is out.
QList<PrinterInfo> photoPrinters(const QList<PrinterInfo> &printers);

// What a printer prints with when somebody picks it: its first saved profile that isn't for panoramas, or else one
// without an id.
PrinterProfile profileFor(const PrinterInfo &printer, const QList<PrinterProfile> &profiles);

// For a printer that nobody has set up: the whole photo, as large as its paper takes it.
PrinterProfile plainProfile(const PrinterInfo &printer);

// Where a guest's photo prints: `route` is what its template is bound to. Without such a binding it is the first photo
// printer that can print, or will be able to. Empty if there is no printer at all.
QList<PrinterProfile> choosePrinters(const QList<PrinterProfile> &route, const QList<PrinterInfo> &printers);

// The same for a template, with the printers as they are now. Throws if there is none.
QCoro::Task<QList<PrinterProfile>> printersFor(PrinterProfileService &profiles, PrinterList &printers,
                                               QString templateId, QStringList boundProfileIds, QSizeF templateInches);
