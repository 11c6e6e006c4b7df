/*
 * Decides whether the booth opens or asks for a sign-in. load() reads the account and leads to
 * Open, SignIn or Failed, and a sign-in through login_ opens it too. All of them go through set(),
 * which makes Open final.
 */
#include "cloud/account/entry_model.h"

#include "platform/app_paths/app_paths.h"

EntryModel::EntryModel(const LoginModel::Services &services) : account_(services.account), login_(services) {
    connect(&login_, &LoginModel::signedIn, this, [this] { set(Open); });
}

QUrl EntryModel::picture() const {
    return QUrl::fromLocalFile(AppPaths::shipped("assets/welcome_themes/premium_v3/backgrounds/wedding_garden.jpg"));
}

void EntryModel::load() {
    set(Loading);
    async::detach(this, loadNow(), [this](const Problem &problem) {
        qWarning().noquote() << "[Account] initialization failed:" << problem.logged() << "; retry available";
        set(Failed);
    });
}

QCoro::Task<> EntryModel::loadNow() {
    co_await account_.load();
    set(account_.isSetUp() ? Open : SignIn);
}

void EntryModel::set(State state) {
    // A load that fails after somebody has signed in therefore can't shut the booth, and opened()
    // is emitted a single time.
    if (state_ == Open || state_ == state) return; // it never closes again
    state_ = state;
    emit changed();
    if (state == Open) emit opened();
}
