/*
 * Retries failed uploads once the storage or a photo's disk answers again. Nothing runs until the
 * queue reports that it is restored; then look() runs at once and every 30 seconds. If one of its
 * steps throws, the rest of that round is dropped and logged, and the next tick starts over.
 */
#include "cloud/uploads/upload_watch.h"

using namespace std::chrono_literals;

static void log(const QString &line) { qInfo().noquote() << "[CloudUpload]" << line; }

UploadWatch::UploadWatch(CloudUpload &uploads, ObjectStorage &storage, const VendorApi &api)
    : uploads_(uploads), storage_(storage), api_(api) {
    const auto startLook = [this] {
        async::detach(this, look(), [](const Problem &problem) { log("⚠️ " + problem.logged()); });
    };
    connect(&everyHalfMinute_, &QTimer::timeout, this, startLook);
    connect(&uploads, &CloudUpload::restored, this, [this, startLook] {
        everyHalfMinute_.start(30s);
        startLook();
    });
}

QCoro::Task<> UploadWatch::look() {
    co_await uploads_.retryQueueStorage(); // its disk may be back, too
    co_await retryWhatIsBack();
    co_await uploads_.fold();
}

QCoro::Task<> UploadWatch::retryWhatIsBack() {
    const int failed = uploads_.count(UploadStatus::Failed);
    if (!api_.isCloudReady() || failed + uploads_.count(UploadStatus::Pending) == 0) co_return;
    QString onMissingDisk;
    int others = 0;
    for (const UploadTaskRef &task : uploads_.tasks()) {
        if (task->status != UploadStatus::Failed) continue;
        const bool isOnMissingDisk = task->error.startsWith(missingDiskError);
        if (isOnMissingDisk) onMissingDisk = task->path;
        // Counts what the net alone may mend: "HTTP 503" is one, but a refusal such as "HTTP 403"
        // or a missing file is not.
        others +=
            !isOnMissingDisk && !isRefusal(statusInError(task->error)) && !task->error.startsWith(missingFileError);
    }
    bool isDiskBack = false, isReachable = false;
    if (!onMissingDisk.isEmpty()) {
        auto looking = fileTimeOf(onMissingDisk);
        try {
            // The time itself isn't needed: that it can be read shows that the disk is back, and a
            // throw leaves the flag false.
            co_await looking;
            isDiskBack = true;
        } catch (const std::exception &) {
        }
    }
    // The storage is asked only if the answer matters, so a quiet queue sends no request every
    // half minute.
    if (others > 0 || uploads_.isResting()) isReachable = co_await storage_.isReachable();
    if (!isReachable && !isDiskBack) co_return;
    if (failed > 0) log(QStringLiteral("🌐 网络可用，自动重试 %1 个失败任务").arg(others));
    // The same split as in the loop above: disk errors wait for the disk, other failures for the
    // net, and refusals and missing files stay failed.
    uploads_.retry([=](const UploadTask &task) {
        if (task.status != UploadStatus::Failed || isRefusal(statusInError(task.error))) return false;
        if (task.error.startsWith(missingDiskError)) return isDiskBack;
        return isReachable && !task.error.startsWith(missingFileError);
    });
}
