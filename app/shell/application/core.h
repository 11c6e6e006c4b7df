#pragma once

#include "base/queued_file_writer.h"
#include "core/app_config.h"
#include "core/app_log.h"
#include "core/factory_reset.h"
#include "core/install_guard.h"
#include "core/locale_service.h"
#include "core/navigator.h"
#include "core/preview_display_settings.h"
#include "core/screen_layout_service.h"
#include "core/stability_monitor.h"
#include "core/window_service.h"
#include "platform/app_paths/app_paths.h"
#include "platform/channel/channels.h"
#include "platform/secure_store/secure_store.h"
#include "shell/card_table.h"
#include "shell/exit_sequence.h"
#include "shell/guest_window.h"
#include "shell/route_table.h"
#include "shell/startup_sequence.h"
#include "ui/notice_service.h"

// What every room of the application may use. It is made first and dies last.
//
// To bring a room into the booth, write application/NAME.h and .cpp beside this file, as application/console.h shows:
//   - a struct with the room's services as members, in the order in which they need each other;
//   - its constructor takes Core and the structs of the rooms it uses, and adds
//         core.routes.setPage("/events", "EventScreens/EventListPage", [this](PageHandle &page) {
//             return std::make_unique<EventListModel>(events); });        // a fresh model for each opened page
//       whose name stands in app/ui/ConsolePages.qml if the menu shows it; else {FILE, key of its title, frame};
//         core.settingsCards.add(SettingsPlace::Language, "ConsoleScreens/LanguageCard", …);  // and workbenchCards
//         core.startup.add(StartupStep::EventStore, [this] { return events.load(); });
//         core.exit.add([this] { return events.save(); });                // if something must be saved at the end
//         core.factoryReset.add([this] { return settings.reset(); });     // if it has settings of its own
//         core.installGuard.add([this] { return … ? "update_busy_photos" : ""; }); // if it may not be closed at times
//   - then give it one line in application.h, below the rooms it uses, and its door in CMakeLists.txt.
struct Core {
    Core(const AppPaths &appPaths, Channels &runner, QWindow &window)
        : paths(appPaths), channels(runner), log(paths.logs()), preferences(paths.preferences()),
          windowTrace(paths.home()), windowControl(window) {
        installGuard.add([this] { return QString(hasGuests() ? "update_busy_guests" : ""); });
        const auto follow = [this] {
            notices.setGuestsPresent(hasGuests());
            notices.setPage(navigator.pages().isEmpty() ? 0 : navigator.pages().last().id);
        };
        follow();
        QObject::connect(&mode, &AppModeHolder::changed, &notices, follow);
        QObject::connect(&navigator, &Navigator::changed, &notices, follow);
        exit.add([this] { return stability.markClean(); }); // first: whatever hangs later was no crash
    }

    bool hasGuests() const { return routes.isForGuests(navigator.currentRoute(), mode); }

    const AppPaths paths;
    Channels &channels; // to the machine's services
    AppLog log;
    QueuedFileWriter writer;
    StabilityMonitor stability{log, writer};
    PreferencesStore preferences;
    SecureStore secrets;
    AppConfig config{preferences};
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    ScreenLayoutService screenLayout{preferences};
    PreviewDisplaySettings previewDisplay{preferences};
    FactoryReset factoryReset;
    InstallGuard installGuard;
    NoticeService notices;
    AppModeHolder mode;
    RouteTable routes;
    CardTable<SettingsPlace> settingsCards;
    CardTable<WorkbenchPlace> workbenchCards;
    Navigator navigator{mode};
    std::chrono::milliseconds patience = std::chrono::minutes(2);         // after their last touch guests have gone
    std::chrono::milliseconds consolePatience = std::chrono::minutes(15); // and whoever took the booth from them
    WindowTrace windowTrace;
    WindowControl windowControl;
    WindowService window{windowControl, windowTrace};
    GuestWindow guestWindow{navigator, routes, mode, window};
    StartupSequence startup;
    ExitSequence exit{windowControl, windowTrace, log};
};
