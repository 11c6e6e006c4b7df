/*
 * Files a finished print together with its original photos under an event, and mends the records
 * of earlier imports. An import opens a group in the archive, numbers the print, saves the
 * originals and a copy of the print there, and saves the print itself as a composite last, so a
 * failure on the way leaves no composite. File work runs in threads; as an event may be deleted
 * during the waits, it is checked again between the steps. The repair decides for each imported
 * print whether it needs nothing, a new link to its group, or a copy in the group as well.
 */
#include "gallery/import_archive.h"

#include "base/files.h"
#include "base/worker.h"
#include "gallery/photos_behind.h"
#include "photos/gallery_sidecars.h"
#include "photos/photo_number_mark.h"
#include "photos/shared_file.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

#include <QDir>
#include <deque>

namespace {

void log(const QString &line) { qInfo().noquote() << "[Gallery]" << line; }

struct PrintFile {
    QByteArray content;
    QString extension;
};

// Prints are kept as they are, unless their format is one that no album shows.
PrintFile printFile(const QByteArray &photo) {
    const QString extension = photoExtension(photo);
    // These go through byte for byte. Another format is decoded and written as a JPEG of quality
    // 95, and the extension returned is that of the new content.
    if (QStringList{".jpg", ".png", ".webp", ".gif"}.contains(extension)) return {photo, extension};
    return {compressJpeg(decodePhoto(photo), 95), ".jpg"};
}

QByteArray readChosen(const QString &path, const PhotoMarks &marks) {
    const QByteArray photo = readPhoto(path);
    // A path can lead to another photo once a card has been changed. The check uses the very bytes
    // that are returned, so the file can't change between check and use; a path without a mark
    // passes unchecked.
    if (const auto mark = marks.find(path); mark != marks.end() && *mark != markOf(photo))
        throw Problem("所选照片已变成另一张，可能换过存储卡，请重新选择：" + QFileInfo(path).fileName());
    return photo;
}

// Its copy beside the photos, for older releases. The print has its mark by now.
void markCopy(const QString &path) {
    try {
        GallerySidecars::markImported(path);
    } catch (const std::exception &error) {
        log(QStringLiteral("⚠️ 写 imported sidecar 失败: ") + error.what());
    }
}

// The print is whole without them.
void keepFrames(const QString &print, AiFrames frames) {
    if (frames.isEmpty()) return;
    try {
        const QString folder = aiFramesFolder(print);
        QDir().mkpath(folder);
        int number = 0;
        // Numbered by place in the list: three frames become 0.jpg, 1.jpg and 2.jpg. Each gets its
        // new path here, which is why the frames come by value.
        for (AiFrame &frame : frames) {
            frame.path = folder + "/" + QString::number(number++) + ".jpg";
            replaceFile(frame.path, frame.picture);
        }
        // After the pictures, so that the list names files that are there.
        writeAiFrames(print, frames);
    } catch (const std::exception &error) {
        log(QStringLiteral("⚠️ AI 画框保存失败: ") + error.what());
    }
}

using Savings = std::deque<async::Shared<SavedPhoto>>;

QFuture<SavedPhoto> takeFirst(Savings &savings) {
    // Taken before the entry goes, so that the caller can still wait for it.
    QFuture<SavedPhoto> first = savings.front().future();
    savings.pop_front();
    return first;
}

QJsonObject factsOf(const QDateTime &time) {
    return {{"source", "desktop"}, {"createdAt", time.toString(Qt::ISODateWithMs)}, {"desktopArchive", true}};
}

} // namespace

// Covers the first markedSize bytes, or the whole of a smaller photo, as first() must not be asked
// for more than there is.
size_t markOf(const QByteArray &photo) { return qHash(photo.first(std::min(photo.size(), markedSize))); }

void ImportArchive::checkEvent(const QString &eventId) const {
    if (!events_.find(eventId)) throw Problem("活动不存在或已删除");
}

// Returns the path of the composite. A problem before that ends the import with an exception;
// trouble with the marker or the frames afterwards is merely logged.
QCoro::Task<QString> ImportArchive::store(Import import) {
    if (import.originals.isEmpty()) throw Problem("导入原图不能为空");
    checkEvent(import.eventId);
    // Relies on the check just above: find() gives nothing for an unknown event.
    const EventManifest event{import.eventId, events_.find(import.eventId)->name};
    const QDateTime now = QDateTime::currentDateTime();
    const BatchId batch = batchOf(event.eventId, import.key);
    const auto read = [path = import.print, marks = import.marks, isComposed = !import.templateId.isEmpty()] {
        const QByteArray photo = readChosen(path, marks);
        // Without a template the chosen photo itself is the print, and a number left on it would
        // stand beside the new one. A composed print keeps its content.
        return printFile(isComposed ? photo : withoutPhotoNumber(photo)); // which may be an earlier print
    };
    auto reading = async::inOwnThread(read);
    const PrintFile print = co_await reading;

    auto opening = archive_.openGroup(event, batch, PhotoSource::Composed);
    const PhotoGroup group = co_await opening;
    // Before the photos have theirs: the number of a composed print stands on it already.
    auto numbering = numbering_.numberOfPrint({group.folder, import.eventId, batch, 1, group.source}, print.content);
    co_await numbering;
    auto describing = archive_.addFacts(group, factsOf(now));
    co_await describing;
    Savings savings; // a few at once: a disk syncs them in little more time than one
    // Counts from 1, as the archive's index does, hence the -1 for the list.
    for (int index = 1; index <= import.originals.size(); ++index) {
        const QString path = import.originals[index - 1];
        auto loading = async::inOwnThread([path, marks = import.marks] { return readChosen(path, marks); });
        NewPhoto photo;
        photo.content = co_await loading;
        photo.index = index;
        photo.extension = photoExtension(photo.content);
        photo.originalName = QFileInfo(path).fileName();
        checkEvent(import.eventId); // the operator may have deleted it meanwhile
        savings.emplace_back(archive_.save(group, photo));
        // Waits for the oldest, so at most 3 are under way while the next is read. With 6
        // originals, the fourth waits for the first, the fifth for the second and the sixth for
        // the third; the last three are awaited below.
        if (savings.size() == 4) co_await takeFirst(savings);
    }
    checkEvent(import.eventId);
    NewPhoto copy;
    copy.content = print.content;
    copy.kind = PhotoKind::Composed;
    copy.extension = print.extension;
    // Starts while the last originals are still being saved, and is awaited after them.
    const async::Shared<SavedPhoto> copying(archive_.save(group, copy));
    while (!savings.empty())
        co_await takeFirst(savings);
    const SavedPhoto copied = co_await copying.future();
    checkEvent(import.eventId);

    // Has the same content, folder and batch as the copy in the group, which ties the two
    // together.
    const NewComposite composite{.content = print.content,
                                 .eventId = import.eventId,
                                 .templateId = import.templateId,
                                 .design = import.design,
                                 .folder = group.folder,
                                 .batch = batch,
                                 .extension = print.extension,
                                 .identityKey = import.key,
                                 .isImported = true,
                                 .capturedAt = now.toMSecsSinceEpoch()};
    auto saving = composites_.save(composite);
    const QString path = co_await saving;
    // Frames belong to a print made from a template; a photo taken as it is has none to keep.
    const AiFrames frames = import.templateId.isEmpty() ? AiFrames() : import.frames;
    auto marking = async::inOwnThread([path, copy = copied.path, frames] {
        markCopy(copy);
        keepFrames(path, frames);
    });
    co_await marking;
    log("[导入] 已写入拍摄记录: " + path);
    co_return path;
}

// Returns how many prints were linked or stored. One print or one silent disk doesn't hold up the
// others: it is logged and left for the next call.
QCoro::Task<int> ImportArchive::repair() {
    co_await events_.load();
    int repaired = 0;
    // A copy, because events may come and go during the waits in the loop.
    const QList<Event> events = events_.events();
    for (const Event &event : events) {
        auto listing = composites_.compositesOf(event.id);
        const QStringList all = co_await listing;
        const auto choose = [all] {
            QStringList imports = all;
            // The .imported file beside a print tells an import from the booth's own composites.
            imports.removeIf([](const QString &path) { return !QFile::exists(path + ".imported"); });
            return imports;
        };
        auto choosing = async::inOwnThread(choose);
        const QStringList imports = co_await choosing;
        // Asked after the waits, since the event may have been deleted in the meantime.
        if (imports.isEmpty() || events_.isDeleted(event.id)) continue;
        const EventManifest manifest{event.id, event.name};
        const auto find = [id = event.id, roots = folders_.roots()] { return findEventFolders(id, roots); };
        QStringList folders;
        try {
            auto finding = async::withTimeout(async::inOwnThread(find), 3 * folders_.diskPatience());
            folders = co_await finding;
        } catch (const async::TimedOut &) {
            log("有磁盘没有响应，导入记录待下次补传: " + event.name);
            continue;
        }
        for (const QString &print : imports) {
            try {
                auto repairing = repairOne(manifest, folders, print);
                repaired += co_await repairing;
            } catch (const std::exception &error) {
                log("导入记录待下次补传: " + print + ": " + error.what());
            }
        }
    }
    co_return repaired;
}

// Gives true if something was written. The decision is made in a thread, as it reads many small
// files; storing, if needed, follows outside it.
QCoro::Task<bool> ImportArchive::repairOne(EventManifest event, QStringList folders, QString print) {
    enum Work { Nothing, Link, Store };
    struct Plan {
        Work work = Nothing;
        BatchId batch;
        QByteArray content;
    };
    const auto decide = [event, folders, print]() -> Plan {
        const auto group = GallerySidecars::readGroupReference(print);
        const auto isIts = [&](const QString &folder) {
            return (group && group->folder == folder) || importedCompositeBatch(print, event.eventId, folder);
        };
        const auto own = std::find_if(folders.begin(), folders.end(), isIts);
        // The folder that the link or the print's own evidence points to, else the first one
        // found. With no folders this is empty.
        const QString folder = own == folders.end() ? folders.value(0) : *own;
        const BatchId old = photoIdFor("legacy-import:" + event.eventId + ":" + QFileInfo(print).fileName());
        const auto proven = importedCompositeBatch(print, event.eventId, folder);
        const QByteArray link = readFile(print + ".groupdir").trimmed();
        // Stays empty when the link leads to another folder than the one chosen, though `link`
        // still shows that there is one.
        const BatchId linked = group && group->folder == folder ? group->batch : BatchId();
        BatchId batch = old;
        if (proven) {
            // Proof of a batch may replace a missing link or one to the old id made from the file
            // name. A link to some third batch contradicts it, and then nothing is touched.
            const bool isKnown = link.isEmpty() || linked == *proven || linked == old;
            if (!isKnown || !isImportBatch({folder, *proven}, proven)) {
                log("导入记录关联冲突，保留原记录待核对");
                return {};
            }
            batch = *proven;
        } else if (!linked.isEmpty() && isImportBatch({folder, linked}, {})) {
            // Without proof, a link is believed if its batch is an import. If it isn't, and its id
            // holds no time either, the link stays as it is; in the remaining cases the old id
            // serves.
            batch = linked;
        } else if (!link.isEmpty() && !batchTime(linked)) {
            log("旧导入记录无法确认归属，保留原关联");
            return {};
        }
        // Kept before the link is overwritten, and once: a later repair finds the file and leaves
        // the first link in it.
        if (!link.isEmpty() && linked != batch && !QFile::exists(print + ".groupdir.before-repair"))
            QFile::copy(print + ".groupdir", print + ".groupdir.before-repair");
        const bool isImport = isImportBatch({folder, batch}, proven);
        if (isImport && linked == batch) return {}; // if its copy is gone, somebody has deleted it
        const bool hasCopy = isImport && !photosOfBatch({folder}, batch, {PhotoKind::Composed}).isEmpty();
        // A batch that already holds a composed photo needs the link alone. Otherwise the print is
        // read here, still in the thread, to be stored as the copy.
        if (!hasCopy) return {Store, batch, readPhoto(print)};
        GallerySidecars::writeGroupReference(print, {folder, batch});
        return {Link, batch, {}};
    };
    auto deciding = async::inOwnThread(decide);
    const Plan plan = co_await deciding;
    // Nothing gives false and Link gives true, its reference having been written in the thread.
    if (plan.work != Store) co_return plan.work == Link;

    auto opening = archive_.openGroup(event, plan.batch, PhotoSource::Composed);
    const PhotoGroup group = co_await opening;
    // The time of the print's file stands in for that of the import, so an old import doesn't
    // appear as one of today.
    auto describing = archive_.addFacts(group, factsOf(QFileInfo(print).lastModified()));
    co_await describing;
    NewPhoto copy;
    copy.content = plan.content;
    copy.kind = PhotoKind::Composed;
    copy.extension = "." + QFileInfo(print).suffix().toLower();
    auto saving = archive_.save(group, copy);
    co_await saving;
    // The link comes after the copy. Once an import is linked to its batch, the next repair takes
    // it as done and would not store a missing copy.
    auto linking = async::inOwnThread([print, group] {
        GallerySidecars::writeGroupReference(print, {group.folder, group.batch});
    });
    co_await linking;
    co_return true;
}
