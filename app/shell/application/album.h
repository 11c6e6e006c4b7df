#pragma once

#include "cloud/album/cloud_album.h"
#include "shell/application/events.h"

// The photos on the guests' phones.
struct AlbumRoom {
    AlbumRoom(Core &core, EventsRoom &events);

    CloudAlbum album;

private:
    QCoro::Task<> start(const AppConfig *config);
};
