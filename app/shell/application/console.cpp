#include "shell/application/console.h"

#include "console_screens/home_model.h"
#include "console_screens/language_model.h"

ConsoleRoom::ConsoleRoom(Core &core, WelcomeRoom &welcome, CamerasRoom &cameras, PrintingRoom &printing) {
    for (const char *route : {"/", "/dashboard"})
        core.routes.setPage(route, "ConsoleScreens/HomePage", [&](const QVariantMap &) {
            return std::make_unique<HomeModel>(
                core.navigator, core.mode, core.window, [&core] { core.exit.ask(); }, welcome.makeModel(),
                std::make_unique<DeviceSummary>(cameras.service, printing.printers),
                std::make_unique<PreviewScaleModel>(core.previewDisplay, core.locale, core.notices));
        });
    core.routes.setPage("/settings", "ConsoleScreens/SettingsPage", [&core](const QVariantMap &) {
        return std::make_unique<LanguageModel>(core.locale, core.notices);
    });
}
