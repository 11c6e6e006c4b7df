#include "shell/application/console.h"

#include "console_screens/home_model.h"
#include "console_screens/language_model.h"
#include "console_screens/quick_entries_model.h"

ConsoleRoom::ConsoleRoom(Core &core, WelcomeRoom &welcome, CamerasRoom &cameras, PrintingRoom &printing) {
    const auto makeDisplayModel = [&core] {
        return std::make_unique<DisplayModel>(core.screenLayout, core.previewDisplay, core.locale, core.notices);
    };
    core.settingsCards.add(SettingsPlace::Language, "ConsoleScreens/LanguageCard", [&core](PageHandle &) {
        return std::make_unique<LanguageModel>(core.locale, core.notices);
    });
    core.settingsCards.add(SettingsPlace::Display, "ConsoleScreens/DisplayCards",
                           [makeDisplayModel](PageHandle &) { return makeDisplayModel(); });
    core.workbenchCards.add(WorkbenchPlace::QuickEntries, "ConsoleScreens/QuickEntries", [&core](PageHandle &) {
        return std::make_unique<QuickEntriesModel>(core.navigator, core.routes.built());
    });
    core.routes.setPage("/settings", "ConsoleScreens/SettingsPage",
                        [&core](PageHandle &page) { return core.settingsCards.open(page); });
    core.routes.setPage(Navigator::startPage, "ConsoleScreens/HomePage", [&, makeDisplayModel](PageHandle &page) {
        auto devices = std::make_unique<DeviceSummary>(cameras.service, printing.printers, page);
        return std::make_unique<HomeModel>(
            core.navigator, core.mode, core.window, [&core] { core.exit.ask(); },
            HomeModel::Parts{welcome.makeModel(), std::move(devices), makeDisplayModel(),
                             [&core, &page] { return core.workbenchCards.open(page); }});
    });
}
