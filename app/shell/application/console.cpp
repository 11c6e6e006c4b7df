/*
 * Registers the operator's start page, settings, layout page and log, fills the workbench and the
 * settings with cards, and adds its share to the factory reset. Registration builds no models; the
 * handlers make them when a page or card is opened. The start page and the settings page open the
 * shared card tables with their own page handle, so cards added by other rooms appear there too.
 * Handlers keep Core by reference and copy Rooms, which holds references, so Core and the rooms
 * must outlive the routes and cards.
 */
#include "shell/application/console.h"

#include "console_screens/about_model.h"
#include "console_screens/capture_settings_model.h"
#include "console_screens/current_event_model.h"
#include "console_screens/home_model.h"
#include "console_screens/language_model.h"
#include "console_screens/maintenance_model.h"
#include "console_screens/quick_entries_model.h"
#include "console_screens/running_log_model.h"
#include "console_screens/screen_layout_model.h"
#include "console_screens/settings_model.h"
#include "console_screens/statistics_model.h"
#include "console_screens/status_tile_model.h"
#include "console_screens/storage_card_model.h"
#include "core/factory_cloud.h"
#include "guest_screens/phone/phone_screens.h"

// Resets the settings for a factory reset, except for those restored below from the old copy. A
// new setting falls back to its default unless it gets a line here, so one that ties the booth to
// its account or its printed codes needs one.
static void setBack(Settings &settings) {
    const Settings before = std::exchange(settings, {});
    // Must come before the restoring lines, so that the kept values win wherever the factory cloud
    // sets the same fields.
    applyFactoryCloud(settings);
    settings.vendorApiBase = before.vendorApiBase; // where the booth is signed in
    settings.vendorPublicBase = before.vendorPublicBase;
    settings.vendorStoreName = before.vendorStoreName;
    settings.vendorStoreId = before.vendorStoreId;
    settings.vendorCloudEnabled = before.vendorCloudEnabled; // and what leaves it
    settings.vendorUploadKinds = before.vendorUploadKinds;
    settings.cloudLiveMode = before.cloudLiveMode;
    settings.cloudAutoStart = before.cloudAutoStart;
    settings.cloudPort = before.cloudPort; // as the codes on the tables name it
    settings.cloudPublic = before.cloudPublic;
    settings.cloudShareOriginals = before.cloudShareOriginals;
}

ConsoleRoom::ConsoleRoom(Core &core, const Rooms &rooms) {
    addPages(core, rooms);
    addWorkbench(core, rooms);
    addSettings(core, rooms);
    addReset(core);
}

void ConsoleRoom::addPages(Core &core, const Rooms &rooms) {
    core.routes.setPage(Navigator::startPage, "ConsoleScreens/HomePage", [&core, rooms](PageHandle &page) {
        auto devices = std::make_unique<DeviceSummary>(rooms.cameras.hub, rooms.printing.printers, page);
        auto display = std::make_unique<DisplayModel>(core.previewDisplay, core.locale, core.notices);
        auto model = std::make_unique<HomeModel>(
            core.navigator, core.mode, core.window, [&core] { core.exit.ask(); },
            HomeModel::Parts{
                rooms.welcome.makeModel(), std::move(devices), std::move(display),
                [&core, &page] { return core.workbenchCards.open(page); },
                std::make_unique<PhoneCardModel>(rooms.phones.booth, rooms.events.events, rooms.events.today)});
        // The phones' welcome is registered under the raw pointer while the model is still owned
        // here; returning the model afterwards moves the ownership but not the object, so the
        // pointer stays good.
        rooms.phones.booth.add(model.get(),
                               welcomeOnPhones(rooms.phones.booth, rooms.events.today, core.navigator, page));
        return model;
    });
    core.routes.setPage("/settings", "ConsoleScreens/SettingsPage", [&core](PageHandle &page) {
        // The cards are opened together with the page, so the model receives the finished set for
        // this handle.
        return std::make_unique<SettingsModel>(core.navigator, core.settingsCards.open(page));
    });
    core.routes.setPage("/screen-layout", {"ConsoleScreens/ScreenLayoutPage", "layout_title"}, [&core](PageHandle &) {
        return std::make_unique<ScreenLayoutModel>(core.screenLayout, core.locale, core.notices, core.navigator);
    });
    core.routes.setPage("/app-log", {"ConsoleScreens/RunningLogPage", "settings_logs"}, [&core](PageHandle &) {
        return std::make_unique<RunningLogModel>(core.log, core.locale, core.notices, core.navigator);
    });
}

void ConsoleRoom::addWorkbench(Core &core, const Rooms &rooms) {
    auto &cards = core.workbenchCards;
    cards.add(WorkbenchPlace::CurrentEvent, "ConsoleScreens/CurrentEventCard", [&core, rooms](PageHandle &) {
        return std::make_unique<CurrentEventModel>(rooms.events.events, rooms.events.today, core.navigator);
    });
    // The tiles count over the event store and also take the composer, so their model needs the
    // template room as well.
    cards.add(WorkbenchPlace::Statistics, "ConsoleScreens/StatisticsTiles", [rooms](PageHandle &page) {
        return std::make_unique<StatisticsModel>(rooms.events.events, rooms.templates.composer, page);
    });
    // The tile keeps a function, not a state: cameraState is worked out from the devices whenever
    // the tile asks. The signal tells it that the answer may have changed.
    cards.add(WorkbenchPlace::StatusTiles, "ConsoleScreens/StatusTile", [&core, rooms](PageHandle &) {
        const CameraService &cameras = rooms.cameras.service;
        auto tile = std::make_unique<StatusTileModel>(core.navigator, "camera", "/device-center",
                                                      [&cameras] { return cameraState(cameras.devices()); });
        // With the tile as receiver, Qt ends the connection when the tile is destroyed, so a
        // closed page gets no more signals.
        QObject::connect(&cameras, &CameraService::devicesChanged, tile.get(), &StatusTileModel::changed);
        return tile;
    });
    // Works as the camera tile does, with the printer list as its source and the print queue as
    // its target.
    cards.add(WorkbenchPlace::StatusTiles, "ConsoleScreens/StatusTile", [&core, rooms](PageHandle &) {
        const PrinterList &printers = rooms.printing.printers;
        auto tile = std::make_unique<StatusTileModel>(core.navigator, "printer", "/print-queue",
                                                      [&printers] { return printerState(printers); });
        QObject::connect(&printers, &PrinterList::changed, tile.get(), &StatusTileModel::changed);
        return tile;
    });
    // This tile builds its state itself: a running album gives "home_album_on" and true, a stopped
    // one "home_album_off" and false.
    cards.add(WorkbenchPlace::StatusTiles, "ConsoleScreens/StatusTile", [&core, rooms](PageHandle &) {
        const CloudAlbum &album = rooms.album.album;
        auto tile = std::make_unique<StatusTileModel>(core.navigator, "cloud", "/cloud-album", [&album] {
            const bool isRunning = album.isRunning();
            return StatusTileModel::State{{}, "home_album", isRunning ? "home_album_on" : "home_album_off", isRunning};
        });
        QObject::connect(&album, &CloudAlbum::changed, tile.get(), &StatusTileModel::changed);
        return tile;
    });
    cards.add(WorkbenchPlace::QuickEntries, "ConsoleScreens/QuickEntries",
              [&core](PageHandle &) { return std::make_unique<QuickEntriesModel>(core.navigator); });
}

void ConsoleRoom::addSettings(Core &core, const Rooms &rooms) {
    auto &cards = core.settingsCards;
    // Gives a null model, for the cards that are registered without one: the print defaults and
    // the system card.
    const auto plain = [](PageHandle &) { return std::unique_ptr<QObject>(); };
    cards.add(SettingsPlace::Language, "ConsoleScreens/LanguageCard",
              [&core](PageHandle &) { return std::make_unique<LanguageModel>(core.locale, core.notices); });
    // Uses the same model class as the /screen-layout page. Each has its own instance, and they
    // meet in core.screenLayout, which holds the shared state.
    cards.add(SettingsPlace::ScreenLayout, "ConsoleScreens/ScreenLayoutCard", [&core](PageHandle &) {
        return std::make_unique<ScreenLayoutModel>(core.screenLayout, core.locale, core.notices, core.navigator);
    });
    cards.add(SettingsPlace::Capture, "ConsoleScreens/CaptureCard", [&core, rooms](PageHandle &) {
        return std::make_unique<CaptureSettingsModel>(core.config, rooms.sounds.sounds, rooms.sounds.voice, core.locale,
                                                      core.notices);
    });
    // The start page makes a DisplayModel too; both work on core.previewDisplay, so neither owns
    // the setting.
    cards.add(SettingsPlace::PreviewDisplay, "ConsoleScreens/PreviewDisplayCard", [&core](PageHandle &) {
        return std::make_unique<DisplayModel>(core.previewDisplay, core.locale, core.notices);
    });
    cards.add(SettingsPlace::Print, "ConsoleScreens/PrintDefaultsCard", plain);
    cards.add(SettingsPlace::Storage, "ConsoleScreens/StorageCard", [&core, rooms](PageHandle &) {
        const StorageModel::Services services{core.config, rooms.events.folders, core.locale, core.notices};
        return std::make_unique<StorageCardModel>(services, core.paths);
    });
    cards.add(SettingsPlace::System, "ConsoleScreens/SystemCard", plain);
    // Receives the reset list itself rather than a copy of its steps, so steps that other rooms
    // add also belong to the reset started from here.
    cards.add(SettingsPlace::Maintenance, "ConsoleScreens/MaintenanceCard", [&core](PageHandle &) {
        return std::make_unique<MaintenanceModel>(core.factoryReset, core.paths, core.locale, core.notices);
    });
    cards.add(SettingsPlace::About, "ConsoleScreens/AboutCard", [&core, rooms](PageHandle &) {
        return std::make_unique<AboutModel>(core.navigator, core.locale, rooms.templates.fonts);
    });
}

// Adds steps that run at a reset and not now. They cover the shared settings, the layout, the
// preview's scale and rotation, and the language; rooms with settings of their own add theirs
// themselves.
void ConsoleRoom::addReset(Core &core) {
    // Passes setBack as the change to apply, so the kept fields are read from the settings as they
    // stand at the moment of the reset.
    core.factoryReset.add([&core] { return FactoryReset::saved(core.config.change(setBack)); });
    core.factoryReset.add([&core] { return core.screenLayout.setLayout(ScreenLayout::landscape); });
    core.factoryReset.add([&core] { return core.previewDisplay.setScale(PreviewDisplaySettings::Auto); });
    core.factoryReset.add([&core] { return core.previewDisplay.setRotation(PreviewDisplaySettings::Source); });
    // Sets a fixed language, whatever the machine's own language is.
    core.factoryReset.add([&core] { return core.locale.choose("zh-CN"); });
}
