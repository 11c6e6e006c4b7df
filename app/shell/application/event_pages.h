#pragma once

#include "cloud/codes/album_qr_model.h"
#include "shell/application/photographer.h"

// The pages on which the operator keeps the events, and their card on the workbench.
struct EventPagesRoom {
    EventPagesRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates, AlbumRoom &album,
                   PhotographerRoom &photographer, AlbumQrModel &codes);
};
