#pragma once

#include "events/photo_numbering.h"
#include "shell/application/core.h"
#include "templates/print_composer.h"

// Templates, fonts, and the road from photos to a print.
struct TemplateRoom {
    TemplateRoom(Core &core, PhotoNumbering &numbering);

    // Higher rooms know these: whoever makes them puts them in. Until then prints have the template's own resolution,
    // and codes can't be made.
    TemplateCompose::PrinterDpi printerDpi = [](const Template &) { return 0; };
    PrintComposer::AlbumAddress albumAddress = [](const QString &) { return QUrl(); };

    TemplateService templates;
    FontCatalog fonts;
    TemplateCompose engine{templates, fonts, [this](const Template &design) { return printerDpi(design); }};
    PrintComposer composer;
};
