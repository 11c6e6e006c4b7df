/*
 * Saves, lists and deletes the finished prints of an event, trying the event's own print folder
 * before the booth's fallback. A save asks for numbers first, then a worker thread makes the
 * folder, settles the print's name and content, and writes sidecars before the picture. Those
 * sidecars carry the event, batch and number by which later listing and cleaning recognise a
 * print. Disk work runs in threads of its own, and the waiting for it is bounded, except for a
 * save to the fallback. Preferences, problems and signals are handled outside the worker, once it
 * has answered.
 */
#include "photos/composite_store.h"

#include "base/files.h"
#include "base/worker.h"
#include "photos/disk_patience.h"
#include "photos/outside_inbox.h"
#include "photos/photo_number_mark.h"

#include <QDir>
#include <QDirIterator>
#include <QScopeGuard>
#include <QUuid>

namespace {

void log(const QString &line) { qInfo().noquote() << line; }

// The dot and lower case are part of the match: ".jpg" passes, while "jpg", ".JPG" and ".jpeg" do
// not.
bool isCompositeExtension(const QString &extension) {
    return QStringList{".jpg", ".png", ".webp", ".heic", ".gif"}.contains(extension);
}

// makeRoot must come before mkpath: mkpath creates missing parents as well, and would build the
// whole path behind the mount point of a pulled disk.
void makeFolder(const PhotoRoot &shared, const QString &folder, const QString &eventId) {
    checkOutsideInbox(shared.path);
    makeRoot(shared);
    QDir().mkpath(folder + "/.photo-info");
    // The manifest carries the id with an empty name, and is written only if it is absent or
    // differs, which spares a write with each further print.
    if (readEventManifest(folder) != EventManifest{eventId, {}}) writeEventManifest(folder, {eventId, {}});
}

// Everything below `folder` except what lies in the subfolders of other events.
QStringList filesOfEvent(const QString &folder, const QString &eventId) {
    // The top level is read flat and each direct subfolder with everything below it, so that
    // another event's subfolder can be left out as a whole.
    QStringList found;
    const auto collect = [&](const QString &from, QDirIterator::IteratorFlag depth) {
        QDirIterator files(from, QDir::Files, depth);
        while (files.hasNext())
            found << files.next();
    };
    collect(folder, QDirIterator::NoIteratorFlags);
    QDirIterator below(folder, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (below.hasNext()) {
        const QString path = below.next();
        const auto event = readEventManifest(path);
        // A subfolder without a manifest counts as this event's; only one that names another event
        // is left out.
        if (!event || event->eventId == eventId) collect(path, QDirIterator::Subdirectories);
    }
    return found;
}

// The hash of the event id in the path settles it without reading anything. Elsewhere the photo's
// facts decide, and a file with no facts, or whose facts name no event, counts for whichever event
// is asked about.
bool isPrintOf(const QString &eventId, const QString &path) {
    const QString extension = path.mid(path.lastIndexOf('.')).toLower();
    if (!isPhotoExtension(extension) && extension != ".gif") return false;
    if (isAiFramesFolder(QFileInfo(path).path())) return false;
    if (path.contains("/" + sha256Hex(eventId) + "/")) return true;
    const auto info = readPhotoInfo(path); // from a release that kept all events side by side
    return !info || info->eventId.isEmpty() || info->eventId == eventId;
}

PhotoInfo describe(const NewComposite &composite, const PhotoNumbering::PrintNumbers &numbers) {
    PhotoInfo info;
    info.isEventComposite = true;
    info.eventId = composite.eventId;
    info.number = numbers.number;
    // A picture without a batch keeps this empty, even if it has a number.
    info.sourceNumber = composite.batch.isEmpty() ? QString() : numbers.sourceNumber;
    info.printNumber = numbers.print ? numbers.print->number : QString();
    info.templateId = composite.templateId;
    info.capturedAt = composite.capturedAt.value_or(QDateTime::currentMSecsSinceEpoch());
    info.batch = composite.batch;
    info.groupFolder = composite.folder;
    info.variant = composite.variant;
    info.identityKey = composite.identityKey;
    return info;
}

// What goes to the disk, and where.
struct Prepared {
    QString path;
    // An empty info means a print saved without its number; write then leaves no facts file for
    // it.
    QByteArray content, info;
    bool isSaved = false; // the same import lies there already
};

// Prefers the numbered name and falls back to one made from the batch when there is no number or
// the numbered path belongs to another print. It blocks, since it reads what already lies there.
Prepared prepare(const QString &folder, const NewComposite &composite, const PhotoNumbering::PrintNumbers &numbers) {
    // A picture without a batch gets a random id, so that two of them don't meet under one
    // unnumbered name.
    const BatchId batch = composite.batch.isEmpty() ? photoIdFor(QUuid::createUuid().toString()) : composite.batch;
    const QString unnumbered =
        folder + "/" + nameWithoutNumber(batch, PhotoKind::Composed, 1, composite.variant, composite.extension);
    if (numbers.number.isEmpty()) return {unnumbered, composite.content, {}};

    PhotoInfo info = describe(composite, numbers);
    const QString path =
        folder + "/" + PhotoName{numbers.number, 1, effectCode(composite.variant), composite.extension}.text();
    // An empty file doesn't count as a saved import. The template must match too, since the same
    // picture on another template is another print.
    if (QFileInfo(path).size() > 0) {
        const auto present = readPhotoInfo(path);
        const bool isSameImport = present && !info.identityKey.isEmpty() && present->identityKey == info.identityKey &&
                                  present->templateId == info.templateId;
        if (isSameImport) return {path, {}, {}, true};
    }
    // Decides whether a file already lying there may give way. If its facts name a batch, that
    // batch must be this one; otherwise the number embedded in the picture is compared, and a
    // picture without one is no obstacle.
    const bool isFree = choosePath(path, unnumbered, [&](const QString &present) {
                            const auto info = readPhotoInfo(present);
                            if (info && !info->batch.isEmpty()) return info->batch == composite.batch;
                            const auto owner = readPhotoNumber(readFile(present));
                            return !owner || !numbers.print || owner->id == numbers.print->id;
                        }) == path;
    // The info stays empty here, so that no facts claim a number whose name another print holds.
    if (!isFree) return {unnumbered, composite.content, {}};
    info.design = keepDesign(folder, composite.design);
    // Content that already carries a number is written unchanged, and so is everything that isn't
    // ".jpg".
    const bool needsMark = numbers.print && composite.extension == ".jpg" && !readPhotoNumber(composite.content);
    return {path, needsMark ? embedPhotoNumber(*numbers.print, composite.content) : composite.content, toJson(info)};
}

// Its facts come first, so that nobody finds a print without them, not even after a crash.
void write(const Prepared &print, const NewComposite &composite, QDeadlineTimer deadline) {
    if (!print.info.isEmpty()) replaceFile(photoInfoFile(print.path), print.info, deadline);
    // removeComposites finds prints by this reference alone, so a print without a batch is never
    // cleaned up with one.
    if (!composite.batch.isEmpty())
        GallerySidecars::writeGroupReference(print.path, {composite.folder, composite.batch});
    if (composite.isImported) GallerySidecars::markImported(print.path);
    if (composite.jobs) GallerySidecars::writePrintReference(print.path, *composite.jobs);

    // Two may write the same print at once.
    const QString incoming = print.path + "." + QUuid::createUuid().toString(QUuid::WithoutBraces) + ".part";
    // Clears the partial file if any step below throws.
    const auto removal = qScopeGuard([&] { QFile::remove(incoming); });
    writeSynced(incoming, print.content);
    // Asked after the slow synced write and just before the print appears under its name. By then
    // save may have turned to the fallback, and going on would leave the print in both places.
    if (deadline.hasExpired()) throw std::runtime_error("the print lies elsewhere by now");
    replacePicture(incoming, print.path, composite.frames);
}

// Starts from the ".groupdir" sidecars and returns the pictures it removed, also when the deadline
// cuts it short.
QStringList removeComposites(const QString &folder, const QString &eventId, const GroupReference &group,
                             const QStringList &keep, QDeadlineTimer deadline) {
    QStringList removed;
    QString number;
    try {
        const auto record = readBatchRecord(group.folder, group.batch);
        // With an older record, or none, the number stays empty and the sidecar of each print is
        // read instead.
        if (record && record->version() >= 3) number = record->text("compositeNumber");
    } catch (const std::exception &) { // then every print is looked at
    }
    for (const QString &sidecar : filesOfEvent(folder, eventId)) {
        if (!sidecar.endsWith(".groupdir")) continue;
        // Takes off the 9 characters of ".groupdir": "a.jpg.groupdir" becomes "a.jpg".
        const QString photo = sidecar.chopped(9);
        const auto name = PhotoName::parse(QFileInfo(photo).fileName());
        // A name that doesn't parse, such as an unnumbered one, isn't skipped but still compared
        // by its reference.
        if (name && !number.isEmpty() && name->number != number) continue; // spares reading thousands of them
        if (keep.contains(QDir::cleanPath(photo)) || GallerySidecars::readGroupReference(photo) != group) continue;
        if (deadline.hasExpired()) return removed; // it may be a newer one by now
        // The picture goes before its sidecar: if this is interrupted between the two, the next
        // cleaning still finds the rest.
        for (const char *ending : {"", ".groupdir"})
            QFile::remove(photo + ending);
        removeAiFrames(photo);
        log("[GalleryService] 🧹 已删除本批次旧合成图: " + photo);
        removed << photo;
    }
    return removed;
}

} // namespace

// Needs events_ to be loaded. An event whose folder is known but empty passes, and foldersOf then
// offers the fallback alone.
void CompositeStore::checkEvent(const QString &eventId) const {
    if (events_.isDeleted(eventId)) throw Problem("该活动已删除，停止保存");
    if (!events_.compositeFolderOf(eventId)) throw Problem("活动不存在或已删除");
}

// The order is the order of the attempts; save relies on the fallback being last.
QStringList CompositeStore::foldersOf(const QString &eventId) const {
    const QString own = events_.compositeFolderOf(eventId).value_or(QString());
    return own.isEmpty() ? QStringList{fallback_} : QStringList{own, fallback_};
}

QCoro::Task<QString> CompositeStore::save(NewComposite composite) {
    if (!isCompositeExtension(composite.extension)) throw Problem("不支持的成片格式");
    co_await events_.load();
    checkEvent(composite.eventId);
    auto numbering = numbersFor(composite);
    const PhotoNumbering::PrintNumbers numbers = co_await numbering;
    checkEvent(composite.eventId); // it may have been deleted meanwhile
    QString problem;
    for (const QString &shared : foldersOf(composite.eventId)) {
        const QString folder = shared + "/" + sha256Hex(composite.eventId); // two events may have the same one
        try {
            const std::chrono::milliseconds patience = 3 * folders_.diskPatience(); // as for photos
            const bool isLast = shared == fallback_;
            // One patience bounds both sides: whileDiskAnswers ends the waiting, and the deadline
            // makes the work that still goes on give up before the print appears. The fallback has
            // neither, as no folder is left to try after it.
            const QDeadlineTimer deadline = isLast ? QDeadlineTimer(QDeadlineTimer::Forever) : QDeadlineTimer(patience);
            auto saving = saveIn(folder, composite, numbers, deadline);
            if (!isLast) saving = whileDiskAnswers(std::move(saving), patience);
            const QString path = co_await saving;
            if (!problem.isEmpty()) problem = "成片正保存到备用文件夹 " + folder + "（" + problem + "）";
            // An empty problem, after success in the first folder, withdraws an earlier warning.
            folders_.setProblem(EventFolders::Prints, problem);
            co_return path;
        } catch (const std::exception &error) {
            problem = QString::fromUtf8(error.what());
            log("[EventService] ⚠️ 合成图无法保存到 " + folder + ": " + problem);
        }
    }
    throw Problem(("合成图保存失败：" + problem));
}

QCoro::Task<QString> CompositeStore::saveIn(QString folder, NewComposite composite,
                                            PhotoNumbering::PrintNumbers numbers, QDeadlineTimer deadline) {
    // The place is the parent, because the folder itself is the event's hashed subfolder. Its
    // remembered disk lets makeRoot refuse a pulled one.
    const PhotoRoot shared = folders_.placeOf(QFileInfo(folder).path());
    // Holds copies of everything it uses, since it may still run after save has given up on this
    // folder.
    const auto store = [=] {
        makeFolder(shared, folder, composite.eventId);
        const Prepared print = prepare(folder, composite, numbers);
        if (!print.isSaved) write(print, composite, deadline);
        return std::pair(print, mountPointOf(shared.path));
    };
    auto storing = async::inOwnThread(store);
    const auto [print, disk] = co_await storing;
    auto noting = folders_.notePlace(shared.path, disk);
    co_await noting;
    // An import that was already there is no new print, so no signal is sent.
    if (print.isSaved) co_return print.path;
    log("[EventService] 合成图已保存: " + print.path);
    emit compositeSaved(composite.eventId, print.path);
    co_return print.path;
}

// Without a number a print still has to be saved; only a wrong one is refused.
QCoro::Task<PhotoNumbering::PrintNumbers> CompositeStore::numbersFor(NewComposite composite) {
    try {
        if (!composite.batch.isEmpty()) {
            auto numbering =
                numbering_.numberOfPrint({composite.folder, composite.eventId, composite.batch}, composite.content);
            co_return co_await numbering;
        }
        auto numbering = numbering_.numberOfPicture(composite.content, composite.eventId, composite.identityKey);
        const PhotoNumber number = co_await numbering;
        PhotoNumbering::PrintNumbers numbers;
        numbers.number = number.number;
        numbers.print = number;
        co_return numbers;
    } catch (const PhotoNumberConflict &) {
        // Must be caught before the general handler, which would turn a conflict into a save
        // without a number.
        throw;
    } catch (const std::exception &error) {
        log(QStringLiteral("[EventService] 照片编号分配失败，使用兼容文件名: ") + error.what());
    }
    co_return PhotoNumbering::PrintNumbers();
}

QCoro::Task<> CompositeStore::removeBatchComposites(PhotoGroup group, QStringList keep) {
    // An empty batch names no group of prints, so nothing may be deleted for it.
    if (group.batch.isEmpty()) {
        log("[GalleryService] ⏭ 无批次号，跳过旧合成图清理（保护历史记录）");
        co_return;
    }
    // Paths are compared as text with cleaned ones, so "/a/./b.jpg" has to become "/a/b.jpg"
    // first.
    for (QString &path : keep)
        path = QDir::cleanPath(path);
    // The tasks are all started before the first is awaited, so the folders are cleaned side by
    // side.
    std::vector<QCoro::Task<>> removals; // a disk that hangs keeps only its own
    for (const QString &folder : foldersOf(group.event.eventId))
        removals.push_back(async::withTimeout(removeIn(folder, group, keep), folders_.diskPatience(), "磁盘没有响应"));
    for (auto &removing : removals) {
        try {
            co_await removing;
        } catch (const std::exception &error) {
            log(QStringLiteral("[GalleryService] ⚠️ 旧合成图清理失败: ") + error.what());
        }
    }
}

QCoro::Task<> CompositeStore::removeIn(QString folder, PhotoGroup group, QStringList keep) {
    const QString eventId = group.event.eventId;
    // The deadline starts here, close to the caller's timeout, so that a worker nobody waits for
    // stops deleting.
    const auto remove = [=, deadline = QDeadlineTimer(folders_.diskPatience())] {
        return removeComposites(folder, eventId, {group.folder, group.batch}, keep, deadline);
    };
    auto removing = async::inOwnThread(remove);
    const QStringList removed = co_await removing;
    for (const QString &path : removed)
        emit compositeRemoved(eventId, path);
}

// Searches the shared folders and not just the hashed subfolder, because older prints lie there
// side by side. A timeout drops that folder's prints; other errors reach the caller.
QCoro::Task<QStringList> CompositeStore::compositesOf(QString eventId) {
    std::vector<QCoro::Task<QStringList>> searches;
    for (const QString &folder : foldersOf(eventId)) {
        const auto search = [eventId, folder] {
            QStringList found = filesOfEvent(folder, eventId);
            // Filtered in the worker as well, since isPrintOf may read facts from the disk.
            found.removeIf([&](const QString &path) { return !isPrintOf(eventId, path); });
            return found;
        };
        searches.push_back(async::withTimeout(async::inOwnThread(search), 3 * folders_.diskPatience(), "磁盘没有响应"));
    }
    QStringList prints;
    for (auto &searching : searches) {
        try {
            const QStringList found = co_await searching;
            prints += found;
        } catch (const async::TimedOut &) {
        }
    }
    prints.sort();
    co_return prints;
}
