/*
 * Builds the services around the store's account and ties them to the booth: which events count as
 * its own, the account page, the startup steps and the exit. After that a timer and the window's
 * focus keep the account fresh.
 */
#include "shell/application/account.h"

#include "cloud/sync/booth_report.h"

using namespace std::chrono_literals;

// The report reads the events through a reference whenever it is asked for, so the EventsRoom has
// to outlive this room.
AccountRoom::AccountRoom(Core &core, EventsRoom &events)
    : owners(core.preferences), http(qEnvironmentVariable("BOOTH_SERVER_CA")), api(http, core.config),
      account(api, core.secrets, core.preferences, core.paths.dataFolder() + "/signed_in"),
      machine(api, account, core.secrets, core.config, core.preferences,
              [this, &events](const QString &store) { return boothReport(events.events.events(), owners, store); }),
      entry({account, machine, core.locale}) {
    // As long as no store is known, each event counts as ours; after that only those that owners
    // assigns to this store.
    events.today.setIsOurs(
        [this](const QString &eventId) { return api.storeId().isEmpty() || owners.isOf(eventId, api.storeId()); });
    core.routes.setPage("/account-center", {"Cloud/account/AccountCentrePage", "account_center"},
                        [this, &core](PageHandle &) {
                            return std::make_unique<AccountModel>(LoginModel::Services{account, machine, core.locale},
                                                                  api, core.notices, core.navigator);
                        });
    core.startup.add(StartupStep::SessionMarker, [this] {
        if (qEnvironmentVariableIsSet("BOOTH_SERVER"))
            qInfo().noquote() << "[VendorApi] 本次运行使用服务器" << api.base() << "证书颁发机构"
                              << qEnvironmentVariable("BOOTH_SERVER_CA", "系统默认");
    });
    core.startup.add(StartupStep::Account, [this] { return account.load(); });
    core.startup.add(StartupStep::MachineIdentity, [this] { return machine.start(); });
    core.exit.add([this]() -> QCoro::Task<> { // or a silent server would hold up the end
        http.close();
        co_return;
    });
    follow(core);
}

void AccountRoom::follow(Core &core) {
    // A refresh that fails is passed over silently; the next one comes after 30 seconds at the
    // latest, or sooner when the window gains focus.
    const auto refresh = [this] { async::detach(&account, account.refresh(), [](const Problem &) {}); };
    QObject::connect(&refresh_, &QTimer::timeout, &account, refresh);
    QObject::connect(&core.window, &WindowService::focusGained, &account, refresh);
    refresh_.start(30s);
    // Tells the guest or the staff on screen for 10 seconds, as the sign-out came from the server
    // and not from a tap here.
    QObject::connect(&account, &AccountService::signedOutByServer, &core.notices,
                     [&core] { core.notices.show(core.locale.text("account_expired"), NoticeService::Problem, 10s); });
}
