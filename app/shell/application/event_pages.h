#pragma once

#include "shell/application/album_screens.h"
#include "shell/application/photographer.h"

// The pages on which the operator keeps the events, and their card on the workbench.
struct EventPagesRoom {
    EventPagesRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates, AlbumRoom &album,
                   PhotographerRoom &photographer, AlbumScreensRoom &albumScreens);
};
