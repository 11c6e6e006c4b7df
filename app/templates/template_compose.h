#pragma once

#include "templates/composition.h"
#include "templates/font_catalog.h"
#include "templates/template_service.h"

// Turns templates and photos into print files. It only gathers what a print needs; workers do the rest.
class TemplateCompose {
public:
    // The finest resolution of the printer that a template will be printed on; 0 if it is unknown.
    using PrinterDpi = std::function<int(const Template &)>;

    TemplateCompose(TemplateService &templates, FontCatalog &fonts, PrinterDpi printerDpi)
        : templates_(templates), fonts_(fonts), printerDpi_(std::move(printerDpi)) {}

    // A JPEG at print resolution or, with `previewLongEdge`, a small one of about that length. `composition.assets`
    // may bring pictures that the library lacks. Everybody but thumbnails calls composeWithCodes().
    QCoro::Task<QByteArray> composeWithTemplate(Composition composition, int previewLongEdge = 0);

    // Without a template: one photo on a plain card. Throws if it can't be decoded. Nothing in the booth needs
    // it today: there is always a template.
    QCoro::Task<QByteArray> composeDefaultSingle(QByteArray photo);

    QCoro::Task<VideoOverlay> videoOverlay(Template design);

    // A template as it will print: with fonts that exist here, at the printer's resolution.
    Template asPrinted(Template design) const;

    // While the guest is still shooting, so that the print finds the template's pictures decoded. Never fails.
    QCoro::Task<> prewarmTemplateAssets(Template design);

private:
    TemplateService &templates_;
    FontCatalog &fonts_;
    PrinterDpi printerDpi_;
    PictureCache cache_;
    bool prewarming_ = false;
};
