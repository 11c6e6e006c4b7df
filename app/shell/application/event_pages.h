#pragma once

#include "cloud/codes/album_qr_model.h"
#include "cloud/core/blessing_videos.h"
#include "shell/application/templates.h"

// The pages on which the operator keeps the events, and their card on the workbench.
struct EventPagesRoom {
    EventPagesRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates, AlbumQrModel &codes,
                   BlessingVideos &blessings);
};
