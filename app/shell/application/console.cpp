#include "shell/application/console.h"

#include "console_screens/home_model.h"
#include "console_screens/settings_model.h"

ConsoleRoom::ConsoleRoom(Core &core, WelcomeRoom &welcome, CamerasRoom &cameras, PrintingRoom &printing) {
    const auto makeDisplayModel = [&core] {
        return std::make_unique<DisplayModel>(core.screenLayout, core.previewDisplay, core.locale, core.notices);
    };
    for (const char *route : {"/", "/dashboard"})
        core.routes.setPage(route, "ConsoleScreens/HomePage", [&, makeDisplayModel](const QVariantMap &) {
            return std::make_unique<HomeModel>(
                core.navigator, core.mode, core.window, [&core] { core.exit.ask(); }, welcome.makeModel(),
                std::make_unique<DeviceSummary>(cameras.service, printing.printers), makeDisplayModel());
        });
    core.routes.setPage("/settings", "ConsoleScreens/SettingsPage", [&core, makeDisplayModel](const QVariantMap &) {
        return std::make_unique<SettingsModel>(std::make_unique<LanguageModel>(core.locale, core.notices),
                                               makeDisplayModel());
    });
}
