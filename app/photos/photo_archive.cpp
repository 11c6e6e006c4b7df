/*
 * Saves the photos of a batch below their event's folder and clears them again. Starting or
 * opening a group makes the batch's record, which also claims its id. save() queues by photo and
 * runs saveIn() through orInFallback(): the picture is written under a temporary name while
 * place() finds its number and path, and gets that path at the end. Where a folder fails or hangs,
 * the same work is done in the booth's own one. moved_ then remembers both folders, so that
 * clear() looks in each.
 */
#include "photos/photo_archive.h"

#include "base/json.h"
#include "base/worker.h"
#include "photos/disk_patience.h"
#include "photos/place_in_event.h"
#include "photos/shared_file.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>
#include <fcntl.h>
#include <unistd.h>

namespace {

void log(const QString &line) { qInfo().noquote() << "[PhotoArchive]" << line; }

// Batch, index and extension become parts of file names, so save() checks them before it builds a
// path. ".jpg" passes; "jpg" and ".tar.gz" don't. \z is stricter than $, which would let a line
// break at the end through.
void check(const PhotoGroup &group, const NewPhoto &photo) {
    static const QRegularExpression extension("\\A\\.[a-zA-Z0-9]+\\z");
    if (!isBatchId(group.batch)) throw Problem("照片批次无效");
    if (photo.index < 1) throw Problem("照片序号无效");
    if (!extension.match(photo.extension).hasMatch()) throw Problem("照片分类或格式无效");
}

// Takes the id by making its record, which names the photos' source from the first moment. False: there is one.
bool makeBatch(const PhotoGroup &group) {
    // This also gives false if the folder is there already, so the result says little. A real
    // failure shows when the file is opened.
    QDir(group.folder).mkdir(".batches");
    const QByteArray file = QFile::encodeName(batchRecordFile(group.folder, group.batch));
    // O_EXCL leaves it to the file system who comes first: of two that want the same id, even from
    // two processes, one makes the file and the other gets EEXIST.
    const int handle = ::open(file.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (handle < 0 && errno == EEXIST) return false;
    if (handle < 0) throw Problem(("无法写入 " + group.folder));
    const QByteArray record = json::compact(QJsonObject{{"numberSource", photoSourceKey(group.source)}});
    const bool isWritten = ::write(handle, record.constData(), record.size()) == record.size();
    ::close(handle);
    // A record cut short, as on a full disk, is removed again. Left there, it would hold the id
    // with text that can't be parsed.
    if (isWritten) return true;
    ::unlink(file.constData());
    throw Problem(("无法写入 " + group.folder));
}

PhotoInfo describe(const PhotoGroup &group, const NewPhoto &photo, const PhotoNumbering::Numbers &numbers) {
    PhotoInfo info;
    info.number = numbers.number;
    info.batch = group.batch;
    info.kind = photo.kind;
    info.index = photo.index;
    info.sourceNumber = numbers.sourceNumber;
    info.originalName = photo.originalName;
    info.variant = photo.variant;
    return info;
}

const QString incomingName = QStringLiteral(".incoming-"); // begins the name of a photo that is being written

// What crashes left behind. A photo that is still being written is younger, by the disk's clock, which may be another
// than the booth's: it has just written this batch's record.
void removeOldIncoming(const QString &folder, const BatchId &batch) {
    const QDateTime hourAgo = QFileInfo(batchRecordFile(folder, batch)).lastModified().addSecs(-3600);
    // The names begin with a dot, so they are found only with QDir::Hidden.
    for (const QFileInfo &file : QDir(folder).entryInfoList({incomingName + "*"}, QDir::Files | QDir::Hidden))
        if (file.lastModified() < hourAgo) QFile::remove(file.filePath());
}

} // namespace

// Chooses the photo's name and writes its record.
PhotoArchive::Target PhotoArchive::targetOf(const PhotoGroup &group, const NewPhoto &photo,
                                            const PhotoNumbering::Numbers &numbers) {
    const QString folder = group.folder + "/" + photoKindLabel(photo.kind);
    // mkdir() makes one level only. If the group's folder has gone with its disk, this fails, and
    // orInFallback() can take over, where mkpath() would build the path anew on whatever disk is
    // there now.
    if (!QDir(folder).exists() && !QDir(group.folder).mkdir(photoKindLabel(photo.kind)))
        throw Problem(("拍摄目录不可用：" + group.folder));
    // An empty file counts as absent, so it gets its picture instead of being kept.
    const auto isPresent = [](const QString &path) { return QFileInfo(path).size() > 0; };

    const QString plain =
        folder + "/" + nameWithoutNumber(group.batch, photo.kind, photo.index, photo.variant, photo.extension);
    // A photo that lies under its plain name stays there even if it has a number by now; otherwise
    // it would get a second file.
    if (numbers.number.isEmpty() || isPresent(plain)) return {plain, isPresent(plain)};

    const PhotoName name{numbers.number, photo.index, effectCode(photo.variant), photo.extension};
    // Another photo may have this name already. A file there counts as this one only if its record
    // names the same batch and index.
    const QString path = choosePath(folder + "/" + name.text(), plain, [&](const QString &present) {
        const auto info = readPhotoInfo(present);
        return info && info->batch == group.batch && info->index == photo.index;
    });
    // The plain path was found to be free above, so of the two cases that end here only the
    // numbered one has a photo, and comparing the paths tells them apart. Neither needs a new
    // record.
    if (path == plain || isPresent(path)) return {path, path != plain};
    QDir(folder).mkdir(".photo-info");
    replaceFile(photoInfoFile(path), toJson(describe(group, photo, numbers)));
    return {path, false};
}

// Works in the folder or, where that fails or hangs, in the booth's own one. So many bytes have to get there.
template <class Work>
auto PhotoArchive::orInFallback(EventManifest event, QString folder, Work work, qint64 bytes)
    -> decltype(work(folder, QDeadlineTimer())) {
    QString problem;
    constexpr qint64 eachSecond = 1'000'000; // of a slow stick
    // With the usual 10 seconds of patience, a photo of 8,000,000 bytes gets 3 * 10 + 8 = 38
    // seconds.
    const std::chrono::milliseconds patience = 3 * folders_.diskPatience() + std::chrono::seconds(bytes / eachSecond);
    try {
        // The work gets the same limit as a deadline. Giving up the wait doesn't end a thread that
        // hangs in the disk, so work that wakes up late must be able to see that its time is over.
        auto working = whileDiskAnswers(work(folder, QDeadlineTimer(patience)), patience);
        co_return co_await working;
    } catch (const std::exception &error) {
        // A catch block can't co_await, so the reason is kept and the second attempt begins after
        // it.
        problem = QString::fromUtf8(error.what());
    }
    auto finding = folders_.ensureFallback(event, problem);
    const QString fallback = co_await finding;
    // There is no third place: this attempt has no deadline, and its failure goes to the caller.
    auto working = work(fallback, QDeadlineTimer(QDeadlineTimer::Forever));
    co_return co_await working;
}

QCoro::Task<PhotoGroup> PhotoArchive::startGroup(EventManifest event) {
    auto finding = folders_.ensure(event);
    const QString found = co_await finding;
    // Each attempt goes through startIn(), so the id is claimed in the folder that the group gets
    // in the end.
    auto starting = orInFallback(event, found, [this, event](const QString &folder, QDeadlineTimer) {
        return startIn({event, folder, {}});
    });
    co_return co_await starting;
}

QCoro::Task<PhotoGroup> PhotoArchive::openGroup(EventManifest event, BatchId batch, PhotoSource source) {
    if (!isBatchId(batch)) throw Problem("照片批次无效");
    auto finding = folders_.ensure(event);
    const QString found = co_await finding;
    auto opening = orInFallback(event, found, [event, batch, source](const QString &folder, QDeadlineTimer) {
        return async::inOwnThread([group = PhotoGroup{event, folder, batch, source}] {
            // False is no failure here: the batch has a record already, and that stays as it is.
            makeBatch(group);
            return group;
        });
    });
    co_return co_await opening;
}

QCoro::Task<PhotoGroup> PhotoArchive::startIn(PhotoGroup group) {
    QDateTime time = QDateTime::currentDateTime();
    // Ids go by the second, so each start takes a later one than the last. With the last at
    // 12:00:30 and the clock at 12:00:05, 25 seconds behind, the next is 12:00:31. Beyond 60
    // seconds the old time is dropped, or new batches would go on following a wrong clock.
    const bool wasAhead = time.secsTo(lastBatch_) > 60; // the clock, which has been set right since
    if (lastBatch_.isValid() && !wasAhead) time = std::max(time, lastBatch_.addSecs(1));
    // Set before the wait below, so that a start in the meantime takes a later second.
    lastBatch_ = time;
    // Tries second after second until one is this booth's and has no record in the folder yet. It
    // runs in its own thread, so it works on copies and hands back the time that it reached.
    const auto reserve = [group, time, booths = storeBooths_()]() mutable {
        for (;; time = time.addSecs(1)) {
            group.batch = batchIdOf(time);
            // No other process of this booth gets it, either.
            if (isOwnSecond(group.batch, booths) && makeBatch(group)) break;
        }
        removeOldIncoming(group.folder, group.batch);
        return std::pair(group, time);
    };
    auto reserving = async::inOwnThread(reserve);
    const auto [started, reserved] = co_await reserving;
    // The loop may have gone beyond the time set above, and another start may have gone further
    // still; the later one counts.
    lastBatch_ = std::max(lastBatch_, reserved);
    co_return started;
}

QCoro::Task<SavedPhoto> PhotoArchive::save(PhotoGroup group, NewPhoto photo) {
    check(group, photo);
    const auto saveInFolder = [this, group, photo](const QString &folder, QDeadlineTimer deadline) {
        return saveIn({group.event, folder, group.batch, group.source}, photo, deadline);
    };
    // The folder isn't part of the key: two saves of the same photo wait for each other even if
    // one group has moved to the fallback, while different photos are saved side by side.
    const QString key =
        QStringList{group.batch, photoKindKey(photo.kind), QString::number(photo.index), photo.variant, photo.extension}
            .join('/');
    const qint64 bytes = photo.file.isEmpty() ? photo.content.size() : QFileInfo(photo.file).size();
    const auto inTurn = [this, group, saveInFolder, bytes] {
        return orInFallback(group.event, group.folder, saveInFolder, bytes);
    };
    auto saving = saving_.run(key, inTurn);
    const SavedPhoto saved = co_await saving;
    // The photo went to the fallback. Earlier ones of the batch may still lie in the first folder,
    // so both are noted, each once.
    if (saved.group.folder != group.folder)
        for (const QString &folder : {group.folder, saved.group.folder})
            if (!moved_.contains(group.batch, folder)) moved_.insert(group.batch, folder);
    // A photo that was kept as it was isn't announced again, but a replaced one is, though it
    // isn't new.
    const bool hasChanged = saved.isNew || photo.ifPresent == NewPhoto::Replace;
    if (hasChanged) announce(saved);
    co_return saved;
}

// The photo goes to the disk while its number is looked up and its record written: together they take little longer
// than the photo alone.
QCoro::Task<SavedPhoto> PhotoArchive::saveIn(PhotoGroup group, NewPhoto photo, QDeadlineTimer deadline) {
    const async::Shared<Target> placing(place(group, photo));
    QFuture<Target> placed = placing.future();
    // Here the place must be known first, so that a photo that is there already costs no writing.
    if (photo.ifPresent == NewPhoto::Keep) {
        const Target target = co_await placed;
        if (target.isPresent) co_return SavedPhoto{target.path, group, photo.kind, photo.index, false};
    }
    // The process id and the running number keep saves at the same time apart; the beginning lets
    // removeOldIncoming() find what a crash has left.
    const QString incoming = // no arg(): a folder's name may hold "%1"
        group.folder + "/" + incomingName + QString::number(::getpid()) + "-" + QString::number(++saves_);
    const auto write = [incoming, photo, placed, deadline] {
        const auto removal = qScopeGuard([&] { QFile::remove(incoming); }); // the other folder may need its room
        if (photo.file.isEmpty())
            writeSynced(incoming, photo.content);
        else
            shareFile(photo.file, incoming);
        const qint64 size = QFileInfo(incoming).size();
        // Blocks until place() is done. That is allowed in this thread, as place() goes on in
        // others.
        const Target target = placed.result();
        // Looked at last, right before the photo gets its name. After the deadline orInFallback()
        // has turned to the other folder, and the photo would end up in both.
        if (deadline.hasExpired()) throw std::runtime_error("the photo lies elsewhere by now");
        replacePicture(incoming, target.path, photo.frames);
        log(QStringLiteral("💾 %1 (%2B)").arg(target.path, QString::number(size)));
        return target;
    };
    auto writing = async::inOwnThread(write);
    const Target target = co_await writing;
    co_return SavedPhoto{target.path, group, photo.kind, photo.index, !target.isPresent};
}

// Its record comes first, so that no crash leaves a photo whose batch is unknown.
QCoro::Task<PhotoArchive::Target> PhotoArchive::place(PhotoGroup group, NewPhoto photo) {
    // Neither number nor name depends on the picture's bytes, so this copy doesn't hold them
    // during the waits.
    photo.content.clear();
    auto numbering = numbersFor(group, photo);
    const PhotoNumbering::Numbers numbers = co_await numbering;
    auto choosing = async::inOwnThread([=] { return targetOf(group, photo, numbers); });
    co_return co_await choosing;
}

// No numbers if there is trouble with them: the photo comes first.
QCoro::Task<PhotoNumbering::Numbers> PhotoArchive::numbersFor(PhotoGroup group, NewPhoto photo) {
    try {
        const PhotoPlace place{group.folder, group.event.eventId, group.batch, photo.index, group.source};
        auto numbering = numbering_.numberOf(place, photo.kind, photo.originalName);
        co_return co_await numbering;
    } catch (const std::exception &error) {
        log(QStringLiteral("照片编号分配失败，使用兼容文件名: ") + error.what());
    }
    // The empty number makes targetOf() take the plain name, without a record of its own.
    co_return PhotoNumbering::Numbers();
}

void PhotoArchive::announce(const SavedPhoto &photo) {
    emit photoSaved(photo);
    if (uploads_) uploads_->add(photo);
}

QCoro::Task<> PhotoArchive::addFacts(PhotoGroup group, QJsonObject facts) {
    const auto add = [this, group, facts](const QString &folder, QDeadlineTimer) {
        return numbering_.addFacts({folder, group.event.eventId, group.batch}, facts);
    };
    // This is no coroutine itself. orInFallback() takes its arguments by value, so nothing here
    // has to outlive the return.
    return orInFallback(group.event, group.folder, add);
}

QList<PhotoGroup> PhotoArchive::placesOf(const PhotoGroup &group) const {
    QStringList folders = moved_.values(group.batch) << group.folder;
    // The group's own folder is often among the moved ones, and clear() would otherwise work on it
    // twice at the same time.
    folders.removeDuplicates();
    QList<PhotoGroup> places;
    for (const QString &folder : std::as_const(folders))
        places << PhotoGroup{group.event, folder, group.batch, group.source};
    return places;
}

QCoro::Task<int> PhotoArchive::clearIn(PhotoGroup group, PhotoKind kind, QStringList keep) {
    // The deadline matches the wait in clear(). The timeout there ends the waiting, not this
    // thread, which has to stop removing by itself.
    const auto remove = [group, kind, keep, deadline = QDeadlineTimer(folders_.diskPatience())] {
        QStringList kept; // a folder may have two paths
        // A path that doesn't exist gives an empty text here, which matches no photo that was
        // found.
        for (const QString &path : keep)
            kept << QFileInfo(path).canonicalFilePath();
        QList<FoundPhoto> removed;
        for (const FoundPhoto &photo : photosOfBatch({group.folder}, group.batch, {kind})) {
            if (deadline.hasExpired()) break; // it may be a new one by now
            // What can't be removed is passed over like what is kept, so the uploads and the
            // listeners hear only of photos that are gone.
            if (kept.contains(QFileInfo(photo.path).canonicalFilePath()) || !QFile::remove(photo.path)) continue;
            QFile::remove(photoInfoFile(photo.path));
            removeAiFrames(photo.path);
            removed << photo;
        }
        return removed;
    };
    auto removing = async::inOwnThread(remove);
    const QList<FoundPhoto> removed = co_await removing;
    QStringList kept; // in the cloud, an earlier state on another disk is the same photo
    for (const QString &path : keep)
        kept << placeInEvent(path);
    for (const FoundPhoto &photo : removed) {
        if (uploads_ && !kept.contains(placeInEvent(photo.path))) uploads_->remove(group.batch, photo.path);
        emit photoRemoved(group, photo);
    }
    co_return int(removed.size());
}

QCoro::Task<int> PhotoArchive::clear(PhotoGroup group, PhotoKind kind, QStringList keep) {
    std::vector<QCoro::Task<int>> clearings;
    // All places are cleared at once, each with its own limit, so several disks that hang cost one
    // wait together.
    for (const PhotoGroup &place : placesOf(group))
        clearings.push_back(async::withTimeout(clearIn(place, kind, keep), folders_.diskPatience(), "磁盘没有响应"));
    int removed = 0;
    for (auto &clearing : clearings) {
        // A timeout leaves out that place alone, and its photos are missing from the sum. Any
        // other exception goes on to the caller.
        try {
            const int count = co_await clearing;
            removed += count;
        } catch (const async::TimedOut &error) {
            log(QStringLiteral("⚠️ 旧照片清理失败: ") + error.what());
        }
    }
    log(QStringLiteral("🧹 已清空本批次 %1/ %2（%3 个，保留历史批次）")
            .arg(photoKindLabel(kind), group.batch)
            .arg(removed));
    co_return removed;
}
