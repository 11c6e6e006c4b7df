/*
 * Measures the disk under the photo folder and lets the operator choose another folder. Measuring
 * and checking run in threads of their own under a time limit, so the page goes on meanwhile. A
 * new folder is checked, saved and then measured; what fails on that way ends in the handler of
 * choose(), which picks the notice.
 */
#include "console_screens/storage_model.h"

#include "base/single_flight.h"
#include "base/worker.h"
#include "photos/outside_inbox.h"
#include "platform/system_open/system_open.h"

#include <QPointer>

StorageModel::StorageModel(const Services &services) : services_(services) {
    connect(&services_.config, &AppConfig::changed, this, &StorageModel::changed);
    measure();
}

double StorageModel::diskUsed() const {
    if (usage_.diskTotal < 1) return 0;
    // With 25 of 100 free this gives 0.75.
    return std::clamp(1 - double(usage_.diskFree) / double(usage_.diskTotal), 0.0, 1.0);
}

void StorageModel::measure() {
    measuring_ = true;
    emit changed();
    // Each measurement has a number. If turn 1 ends after turn 2 has begun, it finds another turn_
    // and leaves the flag and the result alone.
    const int turn = ++turn_;
    async::detach(this, measureNow(turn), [this, turn](const Problem &) {
        if (turn != turn_) return;
        measuring_ = false;
        problem_ = services_.locale.text("storage_silent", {{"folder", services_.folders.fallback()}});
        emit changed();
    });
}

QCoro::Task<> StorageModel::measureNow(int turn) {
    const QPointer self = this;
    const PhotoRoot root = services_.folders.mainRoot();
    // The root is taken by value, since the thread may still run when the time is up or this model
    // has gone. A disk that is away gives an empty result, not a failure.
    const auto look = [root] { return isAway(root) ? std::nullopt : std::optional(storage::measure(root.path)); };
    auto looking = async::withTimeout(async::inOwnThread(look), 3 * services_.folders.diskPatience());
    const std::optional<storage::Usage> usage = co_await looking;
    if (!self || turn != turn_) co_return;
    measuring_ = false;
    usage_ = usage.value_or(storage::Usage());
    problem_ = usage ? QString() : services_.locale.text("storage_away", {{"folder", services_.folders.fallback()}});
    emit changed();
}

void StorageModel::openFolder() {
    if (!problem_.isEmpty()) return; // it would be made where the disk belongs
    const auto open = [folder = folder()] { return system_open::openFolder(folder); };
    async::detach(this, discarded(async::inOwnThread(open)), [](const Problem &) {});
}

void StorageModel::choose(const QString &folder) {
    async::detach(this, chooseNow(folder), [this](const Problem &problem) {
        tell(problem.code() == "not_saved"   ? "flow_save_failed"
             : problem.code() == folderTaken ? "storage_taken"
                                             : "storage_not_writable",
             NoticeService::Problem);
    });
}

void StorageModel::restoreDefault() { choose(QString()); }

QCoro::Task<> StorageModel::chooseNow(QString folder) {
    const QPointer self = this;
    // An empty folder stands for the default and isn't checked. Another is checked before it is
    // saved, so one that can't be written to never gets into the settings.
    if (!folder.isEmpty()) {
        const auto check = [folder] { storage::checkWritable(folder); };
        auto checking = async::withTimeout(async::inOwnThread(check), services_.folders.diskPatience());
        co_await checking;
        if (!self) co_return;
    }
    auto saving = services_.folders.setMainRoot(folder);
    const bool saved = co_await saving;
    if (!self) co_return;
    // The code lets choose() tell a failed save from a folder that is refused.
    if (!saved) throw Problem("设置保存失败，请重试", "not_saved");
    measure();
    if (folder.isEmpty()) {
        tell("storage_default", NoticeService::Success);
        co_return;
    }
    const NoticeService::Action show{services_.locale.text("settings_open_folder"),
                                     [folder] { system_open::openFolder(folder); }};
    tell("storage_chosen", NoticeService::Success, show);
}

void StorageModel::tell(const QString &key, NoticeService::Tone tone, const NoticeService::Action &action) {
    services_.notices.show(services_.locale.text(key), tone, std::chrono::seconds(4), action);
}
