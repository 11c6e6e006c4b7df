#include "shell/application/album.h"

static QCoro::Task<> start(CloudAlbum *album) {
    try {
        co_await album->start();
    } catch (const Problem &problem) {
        qWarning().noquote() << "[CloudAlbum] 自动启动失败:" << problem.logged();
    }
}

AlbumRoom::AlbumRoom(Core &core, EventsRoom &events)
    : album({core.config, events.events, events.folders, events.archive},
            core.paths.cacheFolder() + "/album_thumbnails", core.paths.dataFolder() + "/tools") {
    core.startup.add(StartupStep::CloudAlbum, [this, &core]() -> QCoro::Task<> {
        if (core.config.settings().cloudAutoStart) co_await start(&album);
    });
    core.exit.add([this] { return album.stop(); });
}
