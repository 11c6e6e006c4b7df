/*
 * Builds the guests' album and ties it to the booth's start and exit; it starts unasked if
 * cloudAutoStart is set.
 */
#include "shell/application/album.h"

AlbumRoom::AlbumRoom(Core &core, EventsRoom &events)
    : album({core.config, events.events, events.folders, events.archive},
            core.paths.cacheFolder() + "/album_thumbnails", core.paths.dataFolder() + "/tools") {
    core.startup.add(StartupStep::CloudAlbum, [this, &core] { return start(&core.config); });
    core.exit.add([this] { return album.stop(); });
}

QCoro::Task<> AlbumRoom::start(const AppConfig *config) {
    if (!config->settings().cloudAutoStart) co_return;
    try {
        co_await album.start();
    } catch (const Problem &problem) {
        // A failed start ends here in the log, so this Problem doesn't reach the startup sequence.
        qWarning().noquote() << "[CloudAlbum] 自动启动失败:" << problem.text();
    }
}
