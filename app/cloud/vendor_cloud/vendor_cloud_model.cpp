#include "cloud/vendor_cloud/vendor_cloud_model.h"

#include <QPointer>

using namespace std::chrono_literals;

VendorCloudModel::VendorCloudModel(const Services &services) : services_(services) {
    connect(&services_.config, &AppConfig::changed, this, &VendorCloudModel::changed);
    connect(&services_.uploads, &CloudUpload::changed, this, &VendorCloudModel::explain);
    explain();
}

// The first three reasons: a page of them helps nobody.
void VendorCloudModel::explain() {
    reasons_.clear();
    hasMendable_ = false;
    const int mostReasons = 3, longest = 180;
    int left = paused();
    for (const UploadTaskRef &task : services_.uploads.tasks()) {
        if (left == 0 || (hasMendable_ && reasons_.size() == mostReasons)) break;
        if (task->status != UploadStatus::Paused) continue;
        --left;
        hasMendable_ |= task->pauseReason != pause_reason::eventDeleted;
        if (task->error.isEmpty() || reasons_.size() == mostReasons) continue;
        const Event *const event = services_.events.find(task->eventId);
        const QString subject = event ? event->name : task->eventId.isEmpty() ? task->batch : task->eventId;
        const QString reason = subject + "：" + task->error;
        const QString line = reason.size() > longest ? reason.first(longest) + "…" : reason;
        if (!reasons_.contains(line)) reasons_ << line;
    }
    emit queueChanged();
}

void VendorCloudModel::switchOn(bool on) {
    change([on](Settings &settings) { settings.vendorCloudEnabled = on; }, on ? text("settings_cloud_enabled") : "");
    if (on) async::detach(&services_.machine, services_.machine.heartbeat(), [](const Problem &) {});
}

void VendorCloudModel::switchLive(bool live) {
    change([live](Settings &settings) { settings.cloudLiveMode = live; },
           live ? text("settings_live_enabled") : text("settings_live_disabled"));
}

void VendorCloudModel::chooseKind(const QString &kind, bool chosen) {
    change([kind, chosen](Settings &settings) {
        settings.vendorUploadKinds.removeAll(kind);
        if (chosen) settings.vendorUploadKinds << kind;
    });
}

void VendorCloudModel::change(std::function<void(Settings &)> edit, const QString &notice) {
    async::detach(this, changeNow(std::move(edit), notice), [](const Problem &) {});
}

QCoro::Task<> VendorCloudModel::changeNow(std::function<void(Settings &)> edit, QString notice) {
    const QPointer self = this;
    auto saving = services_.config.change(edit);
    const bool isSaved = co_await saving;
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
        WorkspaceAlbumModel::Services{services_.api, services_.locale, services_.notices});
    emit browserChanged();
}

void VendorCloudModel::closeBrowser() {
    if (!browser_) return;
    WorkspaceAlbumModel *const closed = browser_.release();
    emit browserChanged();
    closed->deleteLater(); // after its dialog
}

void VendorCloudModel::testConnection() {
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
    services_.notices.show(count == 0 ? text("cloud_test_empty") : text("cloud_test_passed", {{"count", count}}),
                           NoticeService::Success, 4s);
}
