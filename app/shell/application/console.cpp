#include "shell/application/console.h"

#include "console_screens/home_model.h"
#include "console_screens/language_model.h"

ConsoleRoom::ConsoleRoom(Core &core) {
    for (const char *route : {"/", "/dashboard"})
        core.routes.setPage(route, "ConsoleScreens/HomePage", [&core](const QVariantMap &) {
            return std::make_unique<HomeModel>(core.navigator, core.mode, core.window, [&core] { core.exit.ask(); });
        });
    core.routes.setPage("/settings", "ConsoleScreens/SettingsPage", [&core](const QVariantMap &) {
        return std::make_unique<LanguageModel>(core.locale, core.notices);
    });
}
