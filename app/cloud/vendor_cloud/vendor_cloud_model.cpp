/*
 * Stands between the cloud album's pages and the services behind them. explain() runs again when
 * the uploads, the refused reports or the machine's hindrance change; it renews the reasons and
 * then sends queueChanged, on which the page reads the counts too. Edits of the settings go
 * through change() to changeNow(), which saves them and shows how that went. The coroutines check
 * after their wait whether the model still exists before they touch it.
 */
#include "cloud/vendor_cloud/vendor_cloud_model.h"

#include <QPointer>

using namespace std::chrono_literals;

VendorCloudModel::VendorCloudModel(const Services &services) : services_(services) {
    connect(&services_.config, &AppConfig::changed, this, &VendorCloudModel::changed);
    connect(&services_.uploads, &CloudUpload::changed, this, &VendorCloudModel::explain);
    connect(&services_.reports, &EventReports::refusalsChanged, this, &VendorCloudModel::explain);
    connect(&services_.machine, &MachineService::hindranceChanged, this, &VendorCloudModel::explain);
    // The reasons must stand before the first signal comes.
    explain();
}

// The queue names its problem by a text key; an empty key means that there is none and isn't
// looked up.
QString VendorCloudModel::queueProblem() const {
    const QString &key = services_.uploads.blockingMessage();
    return key.isEmpty() ? key : text(key);
}

// The first three reasons: a page of them helps nobody.
void VendorCloudModel::explain() {
    constexpr int mostReasons = 3, longest = 180;
    const QMap<QString, QString> refusals = services_.reports.refusals();
    reasons_.clear();
    // Refused counts can be sent again, so they alone are enough for canRetry().
    hasMendable_ = !refusals.isEmpty();
    const MachineService &machine = services_.machine;
    // What holds up the machine matters only while photos wait and there is a cloud to send them
    // to. These reasons go in first, so they keep their place among the three.
    if (pending() > 0 && services_.api.hasCloud()) {
        if (machine.waitsForKeyring())
            reasons_ << text("upload_why_keyring");
        else if (!machine.refusal().isEmpty())
            reasons_ << text("upload_why_unknown_machine", {{"reason", machine.refusal()}});
    }
    const auto add = [this](const QString &subject, const QString &reason) {
        const QString whole = text("upload_why", {{"subject", subject}, {"reason", reason}});
        // Shortened before the comparison, so two reasons that differ only after 180 characters
        // show as one line. The ellipsis comes on top, which makes 181 at most.
        const QString line = whole.size() > longest ? whole.first(longest) + "…" : whole;
        if (reasons_.size() < mostReasons && !reasons_.contains(line)) reasons_ << line;
    };
    int left = paused() + failed();
    for (const UploadTaskRef &task : services_.uploads.tasks()) {
        // The list keeps finished uploads as well, so the walk should end early; with nothing
        // paused or failed it ends at once. Three reasons alone don't end it, because a paused
        // task further on may still set hasMendable_.
        if (left == 0 || (hasMendable_ && reasons_.size() == mostReasons)) break;
        const bool isPaused = task->status == UploadStatus::Paused;
        if (!isPaused && task->status != UploadStatus::Failed) continue;
        --left;
        // A photo paused for a deleted event offers nothing to retry. Failed ones needn't be noted
        // here, since canRetry() asks for their number itself.
        hasMendable_ |= isPaused && task->pauseReason != pause_reason::eventDeleted;
        add(subjectOf(task->eventId, task->batch), reasonOf(*task));
    }
    // Counts come last and get only the lines that the photos have left.
    for (auto refusal = refusals.begin(); refusal != refusals.end(); ++refusal)
        add(subjectOf(refusal.key(), {}), text("upload_why_counts", {{"reason", refusal.value()}}));
    emit queueChanged();
}

// The event's name if it is known, else its id, and `other` only for a task without an event.
QString VendorCloudModel::subjectOf(const QString &eventId, const QString &other) const {
    const Event *const event = services_.events.find(eventId);
    return event ? event->name : eventId.isEmpty() ? other : eventId;
}

// For people: the log has the whole error.
QString VendorCloudModel::reasonOf(const UploadTask &task) const {
    // The status goes before the pause reason, so a paused task with an HTTP error shows what the
    // server said. If nothing follows refusedError, the line reads like "HTTP 403".
    if (const int status = statusInError(task.error)) {
        const QString said = task.error.section(refusedError, 1); // by the server
        return text("upload_why_refused", {{"reason", said.isEmpty() ? "HTTP " + QString::number(status) : said}});
    }
    if (task.status == UploadStatus::Paused) // older releases didn't tell why where an event was deleted
        return text("upload_why_" + (task.pauseReason.isEmpty() ? pause_reason::eventDeleted : task.pauseReason));
    // Both errors are stored as a fixed beginning and then the path, so cutting off the beginning
    // leaves the path for the text.
    for (const auto &[beginning, key] :
         {std::pair(missingFileError, "upload_why_no_file"), std::pair(missingDiskError, "upload_why_no_disk")})
        if (task.error.startsWith(beginning)) return text(key, {{"path", task.error.mid(beginning.size())}});
    return text("upload_why_failed");
}

void VendorCloudModel::switchOn(bool on) {
    // Switching off passes an empty notice, so only a failed save is announced then.
    change([on](Settings &settings) { settings.vendorCloudEnabled = on; }, on ? text("settings_cloud_enabled") : "");
    // Started without waiting for the save above.
    if (on) async::detach(&services_.machine, services_.machine.heartbeat(), [](const Problem &) {});
}

void VendorCloudModel::switchLive(bool live) {
    change([live](Settings &settings) { settings.cloudLiveMode = live; },
           live ? text("settings_live_enabled") : text("settings_live_disabled"));
}

void VendorCloudModel::chooseKind(const QString &kind, bool chosen) {
    change([kind, chosen](Settings &settings) {
        // Removed first in either case, so a kind that is chosen twice is listed once.
        settings.vendorUploadKinds.removeAll(kind);
        if (chosen) settings.vendorUploadKinds << kind;
    });
}

void VendorCloudModel::change(std::function<void(Settings &)> edit, const QString &notice) {
    async::detach(this, changeNow(std::move(edit), notice), [](const Problem &) {});
}

// Both arguments are taken by value, since the coroutine may go on after change() has returned.
QCoro::Task<> VendorCloudModel::changeNow(std::function<void(Settings &)> edit, QString notice) {
    const QPointer self = this;
    auto saving = services_.config.change(edit);
    const bool isSaved = co_await saving;
    // The model may be deleted while the save is under way; the QPointer is null then, and no
    // member may be used.
    if (!self) co_return;
    emit changed(); // a refused change, too: the page shows what stands
    if (!isSaved)
        services_.notices.show(text("flow_save_failed"), NoticeService::Problem, 4s);
    else if (!notice.isEmpty())
        services_.notices.show(notice, NoticeService::Success, 2s);
}

void VendorCloudModel::retryStorage() {
    async::detach(&services_.uploads, services_.uploads.retryQueueStorage(), [](const Problem &) {});
}

void VendorCloudModel::openBrowser() {
    browser_ = std::make_unique<WorkspaceAlbumModel>(
        WorkspaceAlbumModel::Services{services_.api, services_.uploads, services_.locale, services_.notices});
    emit browserChanged();
}

void VendorCloudModel::closeBrowser() {
    if (!browser_) return;
    // Released before the signal, so browser() already gives null when the page reads it again,
    // while the object lives on until the event loop deletes it.
    WorkspaceAlbumModel *const closed = browser_.release();
    emit browserChanged();
    closed->deleteLater(); // after its dialog
}

void VendorCloudModel::testConnection() {
    // exchange() returns the old value, so a second press during a test ends here. Each way out
    // must clear the flag, or the button would stay dead: test() does so on success, the handler
    // below on an error.
    if (std::exchange(testing_, true)) return;
    emit changed();
    async::detach(this, test(), [this](const Problem &problem) {
        testing_ = false;
        emit changed();
        services_.notices.show(text("cloud_test_failed", {{"reason", problem.text()}}), NoticeService::Problem, 4s);
    });
}

QCoro::Task<> VendorCloudModel::test() {
    const QPointer self = this;
    const int count = co_await services_.templates.checkCloudConnection();
    if (!self) co_return;
    testing_ = false;
    emit changed();
    // A count of 0 is still a working connection and shows as a success, with a text of its own.
    services_.notices.show(count == 0 ? text("cloud_test_empty") : text("cloud_test_passed", {{"count", count}}),
                           NoticeService::Success, 4s);
}
