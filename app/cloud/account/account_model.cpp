/*
 * Connects the account page to the services behind it. Changes of the account and of the machine's
 * name are passed on as one signal, and a sign-in through the login form ends in a notice.
 * Creating the model also starts unlocking the keyring, followed by a fresh heartbeat.
 */
#include "cloud/account/account_model.h"

#include <QClipboard>
#include <QGuiApplication>

using namespace std::chrono_literals;

// The operator is here and may type its password. What has waited for it goes on at once.
static QCoro::Task<> openKeyring(LoginModel::Services services) {
    // The order matters: the heartbeat is sent once the keyring is open, and not at all if
    // unlocking throws.
    co_await services.account.unlockKeyring();
    co_await services.machine.heartbeatAnew();
}

AccountModel::AccountModel(const LoginModel::Services &services, const VendorApi &api, NoticeService &notices,
                           Navigator &navigator)
    : services_(services), api_(api), notices_(notices), navigator_(navigator), login_(services) {
    AccountService &account = services_.account;
    connect(&account, &AccountService::changed, this, &AccountModel::changed);
    connect(&services_.machine, &MachineService::named, this, &AccountModel::changed);
    connect(&login_, &LoginModel::signedIn, this, [this] {
        notices_.success(services_.locale.text("account_signed_in", {{"store", storeName()}}));
    });
    // Bound to the account service and not to this page. The coroutine has its own copy of
    // `services`, so it doesn't reach into the model while it waits.
    async::detach(&account, openKeyring(services), [](const Problem &) {});
}

void AccountModel::signOut() {
    AccountService &account = services_.account;
    async::detach(&account, account.signOut(), [](const Problem &) {});
    notices_.success(services_.locale.text("account_signed_out"));
}

void AccountModel::copyMachineId() {
    QGuiApplication::clipboard()->setText(machineId());
    notices_.show(services_.locale.text("account_machine_copied"), NoticeService::Success, 1s);
}
