/*
 * Takes one photo from the disk to the storage, with the checks that may stop it. send() looks at
 * the file, brings the group's manifest if asked to, gets an address, waits for a place and
 * uploads. Since account, event and cloud can change during any await, check() is repeated with
 * the store noted at the start. At the end the file's time is read again to find out whether it
 * was rewritten meanwhile.
 */
#include "cloud/uploads/photo_sender.h"

#include "base/worker.h"

#include <QDir>

namespace {

constexpr qint64 longestWait = 30; // seconds from an address to its use

struct FileFacts {
    qint64 size, time;
};

FileFacts look(const QString &path) {
    const QFileInfo file(path);
    if (file.isFile()) return {file.size(), file.lastModified().toMSecsSinceEpoch()};
    // Goes two folders up from the file: for "/d/event/group/a.jpg" it asks for "/d/event". If
    // that is there the photo itself is missing, otherwise its disk is.
    const bool isDiskThere = QFileInfo::exists(QFileInfo(file.path()).path()); // with the folder of the event
    throw Problem((isDiskThere ? missingFileError : missingDiskError) + path, PhotoSender::noFile);
}

QCoro::Task<FileFacts> lookAt(QString path) {
    const auto work = [path] { return look(path); };
    auto looking = async::withTimeout(async::inOwnThread(work), std::chrono::seconds(30), "磁盘没有响应");
    co_return co_await looking;
}

} // namespace

QCoro::Task<qint64> fileTimeOf(QString path) {
    auto looking = lookAt(path);
    const FileFacts facts = co_await looking;
    co_return facts.time;
}

void PhotoSender::check(const UploadTask &task, const QString &store) const {
    using namespace pause_reason;
    if (events_.isDeleted(task.eventId)) throw Problem(eventDeletedError, eventDeleted);
    if (!events_.find(task.eventId)) throw Problem("历史活动未在当前活动列表，已暂停补传", eventMissing);
    // The first compares the task with the store noted by send(), the next that store with the one
    // signed in now. A switch during an await is thus noticed even if the task was right at the
    // start.
    if (task.storeId != store) throw Problem("该任务属于其他账号，请切回原账号后重试", accountChanged);
    if (api_.storeId() != store) throw Problem("账号或设备授权已切换，请恢复原账号后重试", accountChanged);
    if (!api_.isCloudReady()) throw Problem("厂商云已关闭", HttpClient::stopped);
}

QCoro::Task<PhotoSender::Sent> PhotoSender::send(UploadTask task, bool isFirst, std::function<void(double)> progress,
                                                 std::stop_token stop) {
    const QString store = api_.storeId();
    check(task, store);
    auto looking = lookAt(task.path);
    const FileFacts file = co_await looking;
    if (isFirst) {
        auto ensuring = manifests_.ensure(task.batch, task.path);
        co_await ensuring;
    }
    check(task, store);
    // Taken before the request, so the time that takes counts towards the address's age.
    const QDateTime prepared = QDateTime::currentDateTimeUtc();
    auto preparing = storage_.prepare(task.key, task.path, file.size);
    QUrl address = co_await preparing;
    const async::Places::Taken place = co_await places_.take();
    check(task, store);
    const auto tell = [progress, size = double(file.size)](qint64 sent) { progress(double(sent) / size); };
    // By the clock on the wall: it runs on while the computer sleeps.
    bool isOld = std::abs(prepared.secsTo(QDateTime::currentDateTimeUtc())) > longestWait;
    // Runs twice at most. If a fresh address turns out to be expired, isOld makes the second round
    // fetch another; an expiry after that is thrown, as is any other problem at once.
    for (bool isSent = false; !isSent;) {
        if (isOld) {
            auto preparingAnew = storage_.prepare(task.key, task.path, file.size);
            address = co_await preparingAnew;
        }
        auto sending = storage_.putFile(address, task.path, tell, stop);
        try {
            co_await sending;
            isSent = true;
        } catch (const Problem &problem) {
            if (isOld || problem.code() != ObjectStorage::expired) throw;
            isOld = true;
        }
    }
    auto again = lookAt(task.path);
    const FileFacts now = co_await again;
    co_return Sent{file.time, now.time != file.time};
}
