#pragma once

#include "cloud/codes/album_qr_model.h"
#include "cloud/core/blessing_videos.h"
#include "shell/application/album.h"
#include "shell/application/cloud.h"
#include "shell/application/sounds.h"
#include "shell/application/templates.h"

// What the booth itself shows of its album: the codes that lead guests there, on screens and on prints, and the pages
// from which the operator runs it.
struct AlbumScreensRoom {
    struct Rooms {
        AccountRoom &account;
        EventsRoom &events;
        PrintingRoom &printing;
        CloudRoom &cloud;
        AlbumRoom &album;
        TemplateRoom &templates;
        SoundRoom &sounds;
    };
    AlbumScreensRoom(Core &core, const Rooms &rooms);

    AlbumLinks links;
    HttpClient wallConnections; // the calls of a whole season's events must not hold up the others
    BlessingVideos blessings;
    AlbumQrModel codes; // over all pages

private:
    void addPages(Core &core, const Rooms &rooms);
};
