#pragma once

#include "cloud/core/album_links.h"
#include "shell/application/account.h"
#include "shell/application/templates.h"

// What the booth itself shows of its album: the codes that lead guests there, on screens and on prints.
struct AlbumScreensRoom {
    AlbumScreensRoom(Core &core, AccountRoom &account, TemplateRoom &templates);

    AlbumLinks links;
};
