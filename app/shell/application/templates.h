#pragma once

#include "shell/application/printing.h"
#include "templates/print_composer.h"

// Templates, fonts, and the road from photos to a print.
struct TemplateRoom {
    TemplateRoom(Core &core, EventsRoom &events, PrintingRoom &printing);

    // The cloud knows it and puts it in. Until then codes can't be made.
    PrintComposer::AlbumAddress albumAddress = [](const QString &, const BatchId &) { return QUrl(); };

    TemplateService templates;
    FontCatalog fonts;
    TemplateCompose engine;
    PrintComposer composer;
};
