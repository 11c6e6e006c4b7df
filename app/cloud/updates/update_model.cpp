/*
 * Turns the state of the update checker and the installer into localized text and flags, and
 * passes the operator's commands on to both. Neither model keeps a copy of that state: each getter
 * asks the services afresh, and a change signal from one of them makes QML read the properties
 * again. The dialog model holds just the release it shows and the outcome of two attempts,
 * reaching the server and opening the browser. Installing takes the longest path: the navigator
 * asks the open pages, the checker asks the server, and then the installer starts.
 */
#include "cloud/updates/update_model.h"

#include "core/build_info.h"
#include "platform/system_open/system_open.h"

// A megabyte is 1 << 20 = 1048576 bytes here, so 1572864 bytes become "1.5".
static QString megabytes(qint64 bytes) { return QString::number(double(bytes) / (1 << 20), 'f', 1); }

// Everybody who shows something of it follows the same changes.
template <class Model>
static void follow(const UpdateServices &services, Model *model) {
    // Signal is joined to signal, so the model emits its own changed() whenever a service does. Qt
    // drops these connections when the model is destroyed.
    QObject::connect(&services.checker, &UpdateChecker::changed, model, &Model::changed);
    QObject::connect(&services.installer, &UpdateInstaller::changed, model, &Model::changed);
    QObject::connect(&services.locale, &LocaleService::changed, model, &Model::changed);
}

UpdateDialogModel::UpdateDialogModel(const UpdateServices &services) : services_(services) { follow(services, this); }

void UpdateDialogModel::setRelease(const Release &release) {
    release_ = release;
    // Both flags tell of attempts made for the release shown before; left alone, problem() would
    // go on reporting them for the new one.
    hasBrowser_ = true;
    isOffline_ = false;
    emit changed();
}

QString UpdateDialogModel::present() const {
    return services_.locale.text("update_present", {{"label", build::versionLabel()}, {"platform", "Linux"}});
}

QString UpdateDialogModel::notes() const {
    return release_.notes.isEmpty() ? services_.locale.text("update_no_notes") : release_.notes;
}

QString UpdateDialogModel::size() const {
    return services_.locale.text("update_size", {{"size", megabytes(release_.bytes)}});
}

bool UpdateDialogModel::isLoading() const {
    const auto state = services_.installer.state();
    return state == UpdateInstaller::Downloading || state == UpdateInstaller::Verifying;
}

// Gives -1 while verifying as well, and for a release of unknown size, which would otherwise be a
// division by zero. With 30 of 120 MB received it gives 0.25; the cap holds if more arrives than
// was announced.
double UpdateDialogModel::progress() const {
    if (services_.installer.state() != UpdateInstaller::Downloading || release_.bytes == 0) return -1;
    return std::min(1.0, double(services_.installer.received()) / double(release_.bytes));
}

// Downloading is the fallback for the remaining states, so the text means something only while
// isLoading() or isInstalling() is true.
QString UpdateDialogModel::doing() const {
    const LocaleService &locale = services_.locale;
    if (isInstalling()) return locale.text("update_installing");
    if (services_.installer.state() == UpdateInstaller::Verifying) return locale.text("update_verifying");
    return locale.text("update_downloading",
                       {{"received", megabytes(services_.installer.received())}, {"size", megabytes(release_.bytes)}});
}

// Shows one problem at a time: the browser first, then the failed check, then the installer's
// remark. Empty means there is none.
QString UpdateDialogModel::problem() const {
    const LocaleService &locale = services_.locale;
    if (!hasBrowser_) return locale.text("update_no_browser");
    if (isOffline_) return locale.text("update_check_failed");
    const auto &[key, detail] = services_.installer.remark();
    if (key.isEmpty()) return {};
    // The detail is itself a text key, so it is translated first and then offered under both
    // names; the outer text uses whichever it has.
    const QString said = detail.isEmpty() ? QString() : locale.text(detail);
    return locale.text(key, {{"reason", said}, {"step", said}});
}

void UpdateDialogModel::download() {
    async::detach(&services_.installer, services_.installer.download(release_), [](const Problem &) {});
}

// Pages below the window may hold something that isn't saved.
void UpdateDialogModel::install() {
    services_.navigator.askAll([self = QPointer(this)] {
        // The answer may come after this model is gone, hence the QPointer.
        if (self) async::detach(self, self->installNow(), [](const Problem &) {});
    });
}

QCoro::Task<> UpdateDialogModel::installNow() {
    const QPointer self = this;
    co_await services_.checker.check();
    // The model can be destroyed while the server is asked; from here on members are touched only
    // if it still lives.
    if (!self) co_return;
    isOffline_ = services_.checker.state() == UpdateChecker::Failed;
    emit changed();
    // If the check has found 1.3 while the window shows 1.2, nothing is installed; the changed()
    // above lets the window show that its release is outdated.
    if (isOffline_ || !isCurrent()) co_return;
    async::detach(&services_.installer, services_.installer.install(release_), [](const Problem &) {});
}

void UpdateDialogModel::putOff() {
    async::detach(&services_.checker, services_.checker.putOff(), [](const Problem &) {});
}

void UpdateDialogModel::openWebsite() {
    hasBrowser_ = system_open::openAddress(release_.page);
    emit changed();
}

UpdateModel::UpdateModel(const UpdateServices &services) : services_(services), dialog_(services) {
    follow(services, this);
}

QString UpdateModel::notice() const {
    const auto release = services_.checker.newer();
    // A release that was put off gives no notice, even while it is being downloaded.
    if (!release || services_.checker.isPutOff()) return {};
    if (isLoading()) return services_.locale.text("update_notice_loading");
    if (services_.installer.isReadyFor(*release)) return services_.locale.text("update_notice_ready");
    return services_.locale.text("update_notice", {{"release", release->label()}});
}

QString UpdateModel::product() const {
    return services_.locale.text("update_product", {{"label", build::versionLabel()}, {"build", build::number()}});
}

QString UpdateModel::status() const {
    const LocaleService &locale = services_.locale;
    const UpdateChecker &checker = services_.checker;
    // Comes before the state, so a change of server hides whatever the last check said.
    if (checker.askedAnotherServer()) return locale.text("update_server_changed");
    const auto release = checker.newer();
    const QVariantMap values{{"release", release ? release->label() : QString()}};
    switch (checker.state()) {
    case UpdateChecker::Unchecked:
        return locale.text("update_unchecked");
    case UpdateChecker::Checking:
        return locale.text("update_checking");
    case UpdateChecker::Current:
        return locale.text("update_current");
    case UpdateChecker::Available:
        return locale.text("update_found", values);
    case UpdateChecker::Failed:
        // A failed check doesn't forget a release found earlier; the line after the switch names
        // it if there is one.
        break;
    }
    return release ? locale.text("update_found_offline", values) : locale.text("update_check_failed");
}

void UpdateModel::check() {
    async::detach(&services_.checker, services_.checker.check(), [](const Problem &) {});
}

bool UpdateModel::prepareDialog() {
    const auto release = services_.checker.newer();
    // The dialog gets its own copy, which a later check doesn't replace; that is how isCurrent()
    // can turn false under an open window. Without a newer release the dialog keeps the one it
    // had.
    if (release) dialog_.setRelease(*release);
    return release.has_value();
}
