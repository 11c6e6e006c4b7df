/*
 * Saves an event's photos as files, grouped into batches, with a folder for each kind of photo
 * below the event's folder. A caller first gets a group from startGroup, which reserves the batch
 * id, and then hands that group to save, addFacts or clear. Saving asks PhotoNumbering for a
 * number, picks the file name in a worker, writes the info record, then the photo, and announces
 * it. If that fails, the whole attempt is repeated once in a fallback folder.
 */
#include "events/photo_archive.h"

#include "base/json.h"
#include "base/worker.h"

#include <QDir>
#include <QRegularExpression>
#include <fcntl.h>
#include <unistd.h>

namespace {

void log(const QString &line) { qInfo().noquote() << "[PhotoArchive]" << line; }

// Runs before anything touches the disk. The extension ends a file name, so it must be one dot
// with ASCII letters or digits: ".jpg" passes, "jpg" and ".jpg/x" don't. Unlike $, \z also refuses
// a trailing line break.
void check(const PhotoGroup &group, const NewPhoto &photo) {
    static const QRegularExpression extension("\\A\\.[a-zA-Z0-9]+\\z");
    if (!isBatchId(group.batch)) throw std::runtime_error("照片批次无效");
    if (photo.index < 1) throw std::runtime_error("照片序号无效");
    if (!extension.match(photo.extension).hasMatch()) throw std::runtime_error("照片分类或格式无效");
}

// The id is taken by making its record, so that no other process gets it in the same second.
QDateTime reserveBatch(const QString &folder, QDateTime time) {
    // Fails harmlessly if the folder exists; if it can't be made, the open below reports it.
    QDir(folder).mkdir(".batches");
    for (;; time = time.addSecs(1)) {
        const QByteArray file = QFile::encodeName(batchRecordFile(folder, batchIdOf(time)));
        const int handle = ::open(file.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        // Taken, so the next second is tried: with records for 12:00:05 and 12:00:06, a call for
        // 12:00:05 returns 12:00:07.
        if (handle < 0 && errno == EEXIST) continue;
        if (handle < 0) throw std::runtime_error(("无法写入 " + folder).toStdString());
        // The record starts as an empty JSON object, so that it can be parsed before it holds any
        // number. If even that can't be written, the file is removed again and the id stays free.
        const bool isWritten = ::write(handle, "{}", 2) == 2;
        ::close(handle);
        if (isWritten) return time;
        ::unlink(file.constData());
        throw std::runtime_error(("无法写入 " + folder).toStdString());
    }
}

// Where a photo will lie, and whether there is one already.
struct Target {
    QString path;
    std::optional<PhotoName> name; // with a number
    bool isPresent = false;
};

Target targetOf(const PhotoGroup &group, const NewPhoto &photo, const QString &number) {
    const QString folder = group.folder + "/" + photoKindLabel(photo.kind);
    // Makes one level only. If the event's folder itself has gone, this throws, and save turns to
    // the fallback folder.
    if (!QDir(folder).exists() && !QDir(group.folder).mkdir(photoKindLabel(photo.kind)))
        throw std::runtime_error(("拍摄目录不可用：" + group.folder).toStdString());
    // A missing file has size 0 too, so an empty leftover counts as absent and is written over.
    const auto isPresent = [](const QString &path) { return QFileInfo(path).size() > 0; };

    const QString plain =
        folder + "/" + nameWithoutNumber(group.batch, photo.kind, photo.index, photo.variant, photo.extension);
    // A photo that was once saved without a number is found again here, rather than saved a second
    // time under a numbered name.
    if (number.isEmpty() || isPresent(plain)) return {plain, {}, isPresent(plain)};

    const PhotoName name{number, photo.index, effectCode(photo.variant), photo.extension};
    const QString path = folder + "/" + name.text();
    if (!isPresent(path)) return {path, name, false};
    const auto info = readPhotoInfo(path);
    const bool isSame = info && info->batch == group.batch && info->index == photo.index;
    if (isSame) return {path, name, true};
    log("⚠️ 编号已被其他照片使用，改用兼容文件名: " +
        path); // numbers were lost, or somebody copied files here
    // Not present for certain: otherwise the check of the plain name above would have returned.
    return {plain, {}, false};
}

} // namespace

QCoro::Task<PhotoGroup> PhotoArchive::startGroup(EventManifest event) {
    auto finding = folders_.ensure(event);
    const QString folder = co_await finding;
    QDateTime time = QDateTime::currentDateTime();
    // Keeps batches of this process apart when two start within a second or the clock is set back:
    // after 12:00:05, the next one begins at 12:00:06 at the earliest.
    if (lastBatch_.isValid()) time = std::max(time, lastBatch_.addSecs(1));
    // Set before the wait, so that a call arriving while the worker reserves starts from a later
    // second.
    lastBatch_ = time;
    auto reserving = async::inWorker([folder, time] { return reserveBatch(folder, time); });
    const QDateTime reserved = co_await reserving;
    // The reserved time may be later than the one asked for, and another call may have moved
    // lastBatch_ on meanwhile; the later one counts.
    lastBatch_ = std::max(lastBatch_, reserved);
    co_return PhotoGroup{event, folder, batchIdOf(reserved)};
}

QCoro::Task<SavedPhoto> PhotoArchive::save(PhotoGroup group, NewPhoto photo) {
    // Outside the try: an invalid photo would be as invalid in the fallback folder.
    check(group, photo);
    QString problem;
    try {
        auto saving = saveIn(group, photo);
        co_return co_await saving;
    } catch (const std::exception &error) {
        // A handler can't co_await, so the message is carried out of it. A second failure, below,
        // reaches the caller.
        problem = QString::fromUtf8(error.what());
    }
    auto finding = folders_.ensureFallback(group.event, problem);
    group.folder = co_await finding;
    auto saving = saveIn(group, photo);
    co_return co_await saving;
}

QCoro::Task<SavedPhoto> PhotoArchive::saveIn(PhotoGroup group, NewPhoto photo) {
    auto numbering = numbersFor(group, photo);
    const PhotoNumbering::Numbers numbers = co_await numbering;
    auto choosing = async::inWorker([=] { return targetOf(group, photo, numbers.number); });
    const Target target = co_await choosing;
    const SavedPhoto saved{target.path, group, photo.kind, photo.index, !target.isPresent};
    // A kept photo is neither described nor announced again.
    if (target.isPresent && photo.ifPresent == NewPhoto::Keep) co_return saved;

    if (target.name) { // first, so that no crash leaves a photo whose batch is unknown
        PhotoInfo info;
        info.number = target.name->number;
        info.batch = group.batch;
        info.kind = photo.kind;
        info.index = photo.index;
        info.sourceNumber = numbers.sourceNumber;
        info.originalName = photo.originalName;
        info.variant = photo.variant;
        const QString file = photoInfoFile(target.path);
        QDir(QFileInfo(target.path).path()).mkdir(".photo-info");
        auto describing = writer_.write(file, toJson(info));
        co_await describing;
    }
    auto writing = writer_.write(target.path, photo.content);
    co_await writing;
    log(QStringLiteral("💾 %1 (%2B)").arg(target.path).arg(photo.content.size()));
    // Only after the write has ended, so that listeners and the upload find the whole file.
    announce(saved);
    co_return saved;
}

// No numbers if there is trouble with them: the photo comes first.
QCoro::Task<PhotoNumbering::Numbers> PhotoArchive::numbersFor(PhotoGroup group, NewPhoto photo) {
    try {
        const PhotoPlace place{group.folder, group.batch, photo.index};
        auto numbering = numbering_.numberOf(place, photo.kind, photo.originalName);
        // Awaited inside the try, or a failure of the task would pass this handler by.
        co_return co_await numbering;
    } catch (const std::exception &error) {
        log(QStringLiteral("照片编号分配失败，使用兼容文件名: ") + error.what());
    }
    co_return PhotoNumbering::Numbers();
}

void PhotoArchive::announce(const SavedPhoto &photo) {
    emit photoSaved(photo);
    const Settings &settings = config_.settings();
    if (uploads_ && settings.vendorCloudEnabled && settings.vendorUploadKinds.contains(photoKindKey(photo.kind)))
        uploads_->add(photo);
}

QCoro::Task<> PhotoArchive::addFacts(PhotoGroup group, QJsonObject facts) {
    return numbering_.addFacts(group.folder, group.batch, facts);
}

QCoro::Task<int> PhotoArchive::clear(PhotoGroup group, PhotoKind kind, QStringList keep) {
    for (QString &path : keep)
        path = QDir::cleanPath(path);
    // Paths are cleaned on both sides, so that "a//b.jpg" in keep protects "a/b.jpg".
    const auto remove = [group, kind, keep] {
        int removed = 0;
        for (const FoundPhoto &photo : photosOfBatch(group.folder, group.batch, {kind}))
            if (!keep.contains(QDir::cleanPath(photo.path)) && QFile::remove(photo.path)) {
                // The info goes only once its photo has gone; a photo that can't be removed keeps
                // it and isn't counted.
                QFile::remove(photoInfoFile(photo.path));
                ++removed;
            }
        return removed;
    };
    auto removing = async::inWorker(remove);
    const int removed = co_await removing;
    log(QStringLiteral("🧹 已清空本批次 %1/ %2（%3 个，保留历史批次）")
            .arg(photoKindLabel(kind), group.batch)
            .arg(removed));
    co_return removed;
}
