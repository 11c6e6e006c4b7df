/*
 * Joins the update checker, the installer and their two views: a notice that lives as long as the
 * room, and a card in the settings made anew for each page. Both views share the same checker and
 * installer.
 */
#include "shell/application/updates.h"

#include "core/build_info.h"

using namespace std::chrono_literals;

// Lets the installer end the program through the orderly exit. The returned function does not wait
// for the exit to finish, and a problem on the way is dropped.
static std::function<void()> quitting(Core &core) {
    return [&core] { async::detach(&core.windowControl, core.exit.run(), [](const Problem &) {}); };
}

UpdatesRoom::UpdatesRoom(Core &core, AccountRoom &account)
    : checker(account.api, core.preferences, {build::version(), build::number(), build::versionLabel()}),
      installer(account.api, core.installGuard, PackageInstaller(AppPaths::shipped("release_key")),
                core.paths.updatesFolder(), quitting(core)),
      notice({checker, installer, core.locale, core.navigator}) {
    core.startup.add(StartupStep::ReleaseChecker, [this, &core] { return start(&core); });
    QObject::connect(&core.window, &WindowService::focusGained, &checker, &UpdateChecker::checkIfDue);
    core.settingsCards.add(SettingsPlace::About, "Cloud/updates/UpdateCard", [this, &core](PageHandle &) {
        return std::make_unique<UpdateModel>(UpdateServices{checker, installer, core.locale, core.navigator});
    });
}

QCoro::Task<> UpdatesRoom::start(Core *core) {
    qInfo().noquote() << "[软件更新] 当前版本" << build::version() << "build" << build::number();
    checker.start();
    // An empty outcome shows nothing. Any other than "installed" becomes part of a text's name:
    // "abc" would look up "update_reason_abc", so a new outcome of tidy() needs its text as well.
    const QString outcome = co_await installer.tidy();
    if (outcome == "installed")
        core->notices.show(core->locale.text("update_installed", {{"release", build::versionLabel()}}),
                           NoticeService::Success, 10s);
    else if (!outcome.isEmpty())
        core->notices.show(
            core->locale.text("update_not_installed", {{"reason", core->locale.text("update_reason_" + outcome)}}),
            NoticeService::Problem, 30s);
}
