#include "shell/application/album_screens.h"

AlbumScreensRoom::AlbumScreensRoom(Core &core, AccountRoom &account, TemplateRoom &templates)
    : links(account.api, core.config) {
    templates.albumAddress = [this](const QString &eventId, const BatchId &) { return links.ofEvent(eventId); };
}
