/*
 * Finds photos on the disk that no upload task cares for and hands them to CloudUpload. A restored
 * queue or a change in the relevant settings starts a timer, whose end starts a search. The search
 * lists the album folders of the signed-in store, compares them with the tasks in the background,
 * and then adds what was missed group by group. For groups without tasks the storage is asked
 * first what it already has.
 */
#include "cloud/uploads/upload_backfill.h"

#include "base/background.h"
#include "cloud/album/album_index.h"

#include <QFileInfo>

namespace {

void log(const QString &line) { qInfo().noquote() << "[CloudUpload]" << line; }

bool goesUp(const QString &path) {
    static const QStringList endings{"jpg", "jpeg", "png", "gif", "webp"};
    return endings.contains(QFileInfo(path).suffix().toLower());
}

qint64 timeOf(const QString &path) { return QFileInfo(path).lastModified().toMSecsSinceEpoch(); }

// What is up goes up again only if its file is newer; at another path it is a copy. What isn't up goes up from where it
// lies now.
bool isCaredFor(const UploadTask &task, const QString &path) {
    const bool isItsFile = task.path == path;
    if (task.isGone) return false;
    // At its own path an unsent photo is left to its task, unless that failed because the file was
    // missing: it has been found now. At another path the task is enough as long as its own file
    // still exists.
    if (task.status != UploadStatus::Success)
        return isItsFile ? !task.error.startsWith(missingFileError) : QFile::exists(task.path);
    constexpr qint64 coarsest = 2000; // ms, as some file systems tell the time
    // A file 1500 ms newer than what was sent counts as the same, one 5000 ms newer goes up again.
    // An older file doesn't, nor one whose sent time is unknown (0).
    return !isItsFile || task.fileTime == 0 || timeOf(path) - task.fileTime <= coarsest;
}

using Groups = QMap<BatchId, QList<CloudUpload::Photo>>;

Groups findMissed(const QList<AlbumFolder> &folders, const QList<PhotoKind> &kinds, const QList<UploadTaskRef> &tasks) {
    QHash<QString, UploadTaskRef> byPath, byKey;
    for (const UploadTaskRef &task : tasks) {
        byPath.insert(task->path, task);
        byKey.insert(task->key, task);
    }
    Groups missed;
    for (const AlbumFolder &folder : folders) {
        const QString name = QFileInfo(folder.path).fileName();
        const BatchId own = isBatchFolderName(name) ? name : QString();
        for (const FoundPhoto &photo : photosIn(folder.path, kinds)) {
            if (!goesUp(photo.path)) continue;
            const UploadTaskRef task = byPath.value(photo.path); // or another event's, whose disk was mounted there
            if (task && task->eventId == folder.event.eventId && isCaredFor(*task, photo.path)) continue;
            // The group comes from the photo's path, or else from the folder if that is named like
            // one. Photos without a group are skipped, and so are those that name another group
            // than their folder does.
            const BatchId batch = batchOfPhoto(photo.path).value_or(own);
            if (batch.isEmpty() || (!own.isEmpty() && batch != own)) continue;
            const QString kind = photoKindKey(photo.kind);
            // The second look, by key, recognises a photo whose path has changed, so that a moved
            // or copied file isn't queued again while its task is in order.
            const UploadTaskRef known = byKey.value(uploadKey(batch, kind, photo.path));
            if (known && isCaredFor(*known, photo.path)) continue;
            missed[batch] << CloudUpload::Photo{batch, kind, photo.path, folder.event.eventId};
        }
    }
    return missed;
}

} // namespace

UploadBackfill::UploadBackfill(CloudUpload &uploads, EventFolders &folders, ObjectStorage &storage, VendorApi &api,
                               const AppConfig &config)
    : uploads_(uploads), folders_(folders), storage_(storage), api_(api), config_(config) {
    soon_.setSingleShot(true);
    // Each start() begins the second anew, so a burst of signals leads to one search after the
    // last of them.
    soon_.setInterval(1000);
    connect(&soon_, &QTimer::timeout, this, [this] {
        async::detach(this, run(),
                      [](const Problem &problem) { log("⚠️ 启动补传失败: " + problem.logged()); });
    });
    connect(&uploads, &CloudUpload::restored, this, &UploadBackfill::runSoon);
    connect(&config, &AppConfig::changed, this, [this] {
        const Reason now = reason();
        // Settings change for many reasons; only the switch, the chosen kinds and the store matter
        // here.
        if (std::exchange(reason_, now) != now) runSoon();
    });
}

UploadBackfill::Reason UploadBackfill::reason() const {
    const Settings &settings = config_.settings();
    return {settings.vendorCloudEnabled, settings.vendorUploadKinds, settings.vendorStoreId};
}

void UploadBackfill::runSoon() { soon_.start(); }

QCoro::Task<> UploadBackfill::run() {
    return searches_.run([this] { return search(); });
}

QCoro::Task<> UploadBackfill::search() {
    // Ends without ended(). Photos found before the queue is restored would be compared with an
    // incomplete list of tasks.
    if (!api_.isCloudReady() || !uploads_.isRestored()) co_return;
    QList<PhotoKind> kinds;
    for (PhotoKind kind : albumKinds)
        if (uploads_.isChosen(photoKindKey(kind))) kinds << kind;
    auto listing = folders_.album({});
    EventFolders::Album album = co_await listing;
    album.folders.removeIf([this](const AlbumFolder &folder) { return !uploads_.isOurs(folder.event.eventId); });
    // The lists are captured by value, so the background work keeps its own while uploads_ goes on
    // changing.
    const auto find = [folders = album.folders, kinds, tasks = uploads_.tasks()] {
        return findMissed(folders, kinds, tasks);
    };
    auto finding = async::inBackground(find);
    const Groups missed = co_await finding;
    log(QStringLiteral("🔍 本地发现 %1 个拍摄组，开始补传").arg(missed.size()));
    // The map is sorted by batch, so going backwards takes the highest first. The decrement comes
    // before the use because end() holds no group. Each group is awaited before the next, which
    // keeps the listings in the storage from running side by side.
    for (auto group = missed.end(); group != missed.begin();) { // guests of today wait for theirs
        auto adding = add(*--group);
        co_await adding;
    }
    emit ended();
}

// What the storage has needn't go up, unless the file is newer than what went there.
QCoro::Task<> UploadBackfill::add(QList<CloudUpload::Photo> group) {
    const BatchId batch = group.first().batch;
    // A group with tasks needs no listing: findMissed() has already weighed its photos against
    // them, and one that is up but newer on the disk must not be taken for done.
    const bool isKnown = !uploads_.tasksOf(batch).isEmpty();
    QSet<QString> keys;
    if (!isKnown) {
        auto listing = storage_.keys("events/" + batch + "/");
        try {
            keys = co_await listing;
        } catch (const Problem &problem) {
            // The keys stay empty, so every photo of the group is queued as not yet in the
            // storage: more to send, but none left behind.
            log("⚠️ 云端列表获取失败，本次跳过云端去重: " + problem.logged());
        }
    }
    for (CloudUpload::Photo &photo : group) {
        photo.isInStorage = keys.contains(uploadKey(batch, photo.kind, photo.path));
        uploads_.enqueueUpload(photo);
    }
}
