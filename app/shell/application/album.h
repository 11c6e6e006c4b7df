#pragma once

#include "cloud/album/cloud_album.h"
#include "shell/application/events.h"

// The booth's own album, which phones in the venue open.
struct AlbumRoom {
    AlbumRoom(Core &core, EventsRoom &events);

    CloudAlbum album;
};
