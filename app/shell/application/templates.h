#pragma once

#include "shell/application/cloud.h"
#include "templates/cloud_template_service.h"
#include "templates/print_composer.h"

// Templates, fonts, and the road from photos to a print.
struct TemplateRoom {
    TemplateRoom(Core &core, AccountRoom &account, EventsRoom &events, PrintingRoom &printing, CloudRoom &cloud);

    // The cloud knows it and puts it in. Until then codes can't be made.
    PrintComposer::AlbumAddress albumAddress = [](const QString &) { return QUrl(); };

    TemplateService templates;
    FontCatalog fonts;
    CloudTemplateService cloud;
    TemplateCompose compose;
    PrintComposer composer;
};
