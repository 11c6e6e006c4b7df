/*
 * Brings the album's codes and its operator pages into the booth. The constructor builds one code
 * model from the links and the other rooms, lends the template room an address for printed codes,
 * and registers the album page and the live card. Page and card get a new model when opened, while
 * the codes and blessings are shared by them all.
 */
#include "shell/application/album_screens.h"

#include "cloud/album_page/cloud_album_service_model.h"

// The returned function keeps a reference to the room's voice, so the SoundRoom must outlive it.
static std::function<void(const QString &cue)> voiceOf(SoundRoom &sounds) {
    return [&voice = sounds.voice](const QString &cue) { voice.cue({cue}); };
}

static AlbumQrModel::Services codeServices(Core &core, const AlbumScreensRoom::Rooms &rooms, const AlbumLinks &links) {
    const PrintDesk desk{rooms.printing.service, rooms.printing.profiles, core.notices, core.locale};
    return {{desk, rooms.templates.templates, rooms.templates.composer},
            rooms.album.album,
            rooms.cloud.uploads,
            rooms.cloud.livePage,
            links,
            rooms.events.events,
            core.navigator,
            [&core] { return core.hasGuests(); },
            core.patience,
            voiceOf(rooms.sounds)};
}

AlbumScreensRoom::AlbumScreensRoom(Core &core, const Rooms &rooms)
    : links(rooms.account.api, core.config), wallConnections(qEnvironmentVariable("BOOTH_SERVER_CA")),
      blessings(rooms.account.api, wallConnections), codes(codeServices(core, rooms, links)) {
    core.exit.add([this]() -> QCoro::Task<> {
        wallConnections.close();
        co_return;
    });
    // Fills a hook of the template room; it captures this room, which must outlive the calls.
    rooms.templates.albumAddress = [this](const QString &eventId) { return links.ofEventOnPaper(eventId); };
    addPages(core, rooms);
}

void AlbumScreensRoom::addPages(Core &core, const Rooms &rooms) {
    const VendorCloudModel::Services cloud{
        core.config,         rooms.account.api,   rooms.account.machine, rooms.templates.cloud, rooms.cloud.uploads,
        rooms.cloud.reports, rooms.events.events, core.locale,           core.notices,          core.navigator};
    // The handler runs after addPages has returned, so it copies `rooms`; that copies references,
    // and the rooms behind them must live on.
    core.routes.setPage("/cloud-album", "Cloud/album_page/CloudAlbumServicePage", [this, cloud, rooms](PageHandle &) {
        return std::make_unique<CloudAlbumServiceModel>(CloudAlbumServiceModel::Services{
            cloud, rooms.album.album, rooms.events.folders, rooms.events.today, rooms.events.composites,
            rooms.printing.service, codes, blessings, voiceOf(rooms.sounds)});
    });
    core.settingsCards.add(SettingsPlace::CloudLive, "Cloud/vendor_cloud/CloudLiveCard",
                           [cloud](PageHandle &) { return std::make_unique<VendorCloudModel>(cloud); });
}
