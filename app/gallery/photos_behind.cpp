/*
 * Finds the photo files that a finished print was made from. A group, meaning a folder and a
 * batch, is taken from the print or from the reference beside it; an import must then be proven,
 * and a print with neither folder nor batch is matched to a session folder by time. With a batch,
 * the folders are searched for its photos, and if no original turns up, the chain of source
 * batches is followed back. The shots are built on that list, by pairing originals and retouched
 * photos through their place.
 */
#include "gallery/photos_behind.h"

#include "photos/event_folder.h"

#include <QDir>
#include <QRegularExpression>

namespace {

constexpr qint64 longestSession = 45 * 60 * 1000; // from its start to its print

const QList<PhotoKind> shownKinds{PhotoKind::Composed, PhotoKind::AiComposed, PhotoKind::Gif,
                                  PhotoKind::Original, PhotoKind::Beauty,     PhotoKind::AiStyle};

// The group's own folder wins if the batch's record is there. Otherwise the first event folder
// with that record is taken. If none has it, the old path comes back unchanged, so the result may
// be a folder that is gone.
QString folderNow(const GroupReference &group, const QStringList &folders) {
    const auto holdsBatch = [&](const QString &folder) { return QFile::exists(batchRecordFile(folder, group.batch)); };
    const auto found = std::find_if(folders.begin(), folders.end(), holdsBatch);
    return holdsBatch(group.folder) || found == folders.end() ? group.folder : *found;
}

std::optional<GroupReference> importOf(const GalleryItem &print, GroupReference group, const QStringList &folders) {
    const auto proven = importedCompositeBatch(print.path(), print.eventId, group.folder);
    // The proven batch may differ from the one in the group. That is accepted in one case: the
    // group's batch is the id derived from this event and this name, and it then gives way to the
    // proven one. With another mismatch there is no group.
    if (proven && group.batch != *proven) {
        if (group.batch != photoIdFor("legacy-import:" + print.eventId + ":" + print.name)) return {};
        group.batch = *proven;
    }
    // The folder has to be settled before the check, since isImportBatch() reads the record from
    // it.
    group.folder = folderNow(group, folders);
    return isImportBatch(group, proven) ? std::optional(group) : std::nullopt;
}

// The first releases gave each session a folder, named after its start, and told the print nothing about it.
QString sessionBefore(qint64 time, const QStringList &roots) {
    QString nearest;
    // One more than the limit, so that the strict comparison below still accepts a session of
    // exactly 45 minutes.
    qint64 shortest = longestSession + 1;
    // Returns whether the folder's name is a start time, not whether it was chosen. The loop below
    // goes one level deeper if it isn't.
    const auto look = [&](const QString &folder) {
        const auto start = batchTime(QFileInfo(folder).fileName());
        if (!start) return false;
        const qint64 since = time - start->toMSecsSinceEpoch();
        // For a print at 12:00, a folder from 11:10 is out with 50 minutes, 11:20 is taken with
        // 40, 11:50 replaces it with 10, and 12:05 is dropped because it began after the print.
        if (since >= 0 && since < shortest) {
            shortest = since;
            nearest = folder;
        }
        return true;
    };
    const auto below = [](const QString &folder) {
        QStringList paths;
        for (const QString &name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks))
            paths << folder + "/" + name;
        return paths;
    };
    for (const QString &root : roots)
        for (const QString &folder : below(root))
            if (!look(folder))
                for (const QString &session : below(folder))
                    look(session);
    return nearest;
}

// A print that was edited again has its originals in the batch of the first one.
QList<BatchId> sourcesOf(const QStringList &folders, BatchId batch) {
    QList<BatchId> sources;
    for (int edits = 0; edits < 100; ++edits) {
        BatchId source;
        for (const QString &folder : folders) {
            // A record that can't be read counts as one that names no source, so the next folder
            // gets its turn.
            try {
                if (const auto record = readBatchRecord(folder, batch)) source = record->text("sourceStamp");
            } catch (const std::exception &) {
            }
            if (isBatchId(source)) break;
        }
        // Ends the walk when records name each other in a circle. The nearest source comes first
        // in the list.
        if (!isBatchId(source) || sources.contains(source)) break;
        sources << source;
        batch = source;
    }
    return sources;
}

// From 1; 0 if nothing tells it, as in the first releases' folders of one session.
int placeOf(const FoundPhoto &photo) {
    if (const auto info = readPhotoInfo(photo.path)) return info->index;
    // Takes 3 from "x_original_3" and 12 from "x_beauty_12_b". Six digits fit an int, and without
    // a match the captured text is empty, which toInt() turns into 0.
    static const QRegularExpression inName("_(?:original|beauty)_(\\d{1,6})(?:_|$)");
    return inName.match(QFileInfo(photo.path).completeBaseName()).captured(1).toInt();
}

} // namespace

// An import stands in its batch's record, or else another guest's photos might be taken for its own.
bool isImportBatch(const GroupReference &group, const std::optional<BatchId> &proven) {
    // Unlike $, \z doesn't let a line break at the end pass.
    static const QRegularExpression form("\\Apho_[a-f0-9]{32}\\z");
    if (!form.match(group.batch).hasMatch()) return false;
    try {
        const auto record = readBatchRecord(group.folder, group.batch);
        if (!record || !record->json()["desktopArchive"].toBool()) return false;
        const QString source = record->text("source");
        // "composed" isn't enough by itself: the batch must also be the proven one. Without a
        // proven batch that comparison is false, which leaves "desktop" as the one source that
        // passes.
        return source == "desktop" || (source == "composed" && group.batch == proven);
    } catch (const std::exception &) {
        return false;
    }
}

// Takes the reference beside the print even if its folder is gone, since folderNow() then looks
// for the batch's record in the event's folders.
GroupReference groupBehind(const GalleryItem &print, const QStringList &roots) {
    GroupReference group =
        GallerySidecars::readGroupReference(print.path()).value_or(GroupReference{print.groupFolder, print.batch});
    group.folder = folderNow(group, findEventFolders(print.eventId, roots));
    return group;
}

// The order of the steps matters: imports are settled first, then a missing batch is looked up by
// the print's path, and the guess by time is left for prints that still have neither folder nor
// batch.
QList<FoundPhoto> photosBehind(const GalleryItem &print, const QStringList &roots) {
    QStringList folders = findEventFolders(print.eventId, roots);
    GroupReference group{print.groupFolder, print.batch};
    if (const auto beside = GallerySidecars::readGroupReference(print.path()); beside && QDir(beside->folder).exists())
        group = *beside;
    if (print.isImported) {
        const auto import = importOf(print, group, folders);
        if (!import) return {};
        group = *import;
    }
    if (group.batch.isEmpty()) group.batch = batchOfPhoto(print.path()).value_or(BatchId());
    if (group.folder.isEmpty() && group.batch.isEmpty()) group.folder = sessionBefore(print.time, roots);
    // Without a batch, the whole folder is taken as the group.
    if (group.batch.isEmpty()) return group.folder.isEmpty() ? QList<FoundPhoto>() : photosIn(group.folder, shownKinds);

    // The group's folder needn't be among the event's, so it is put in front. Listed twice, it
    // would be searched twice.
    if (!group.folder.isEmpty()) folders.prepend(group.folder);
    folders.removeDuplicates();
    QList<FoundPhoto> photos = photosOfBatch(folders, group.batch, shownKinds);
    const auto isOriginal = [](const FoundPhoto &photo) { return photo.kind == PhotoKind::Original; };
    // Source batches add their originals and nothing else, as their prints and retouched photos
    // belong to another edit.
    if (std::none_of(photos.begin(), photos.end(), isOriginal))
        for (const BatchId &source : sourcesOf(folders, group.batch))
            photos += photosOfBatch(folders, source, {PhotoKind::Original});
    const bool isSessionFolder = QFileInfo(group.folder).fileName() == group.batch; // whose photos don't name it
    return photos.isEmpty() && isSessionFolder ? photosIn(group.folder, shownKinds) : photos;
}

QList<Shot> shotsBehind(const GalleryItem &print, const QStringList &roots) {
    QMap<int, QFileInfo> originals, retouched; // the newest: a shot that was taken again may have gone elsewhere
    for (const FoundPhoto &photo : photosBehind(print, roots)) {
        if (photo.kind != PhotoKind::Original && photo.kind != PhotoKind::Beauty) continue;
        auto &files = photo.kind == PhotoKind::Original ? originals : retouched;
        // Worked out before files[] adds an entry. A photo without a place goes behind the last
        // one so far: with 1 and 2 known, it gets 3.
        const int place = placeOf(photo), next = files.isEmpty() ? 1 : files.lastKey() + 1;
        QFileInfo &known = files[place > 0 ? place : next];
        const QFileInfo file(photo.path);
        // A fresh entry has no file yet and takes the photo as it is; after that, the later
        // modification time wins.
        if (!known.isFile() || file.lastModified() > known.lastModified()) known = file;
    }
    if (originals.isEmpty()) return {};
    // Places are positive and distinct, so a first of 1 and a last equal to the count leave no
    // gap. Places 1, 2 and 4 are three with a last of 4, and this throws.
    if (originals.firstKey() != 1 || originals.lastKey() != originals.size()) throw Problem("本批照片槽位不完整");
    QList<Shot> shots;
    // A retouched photo without an original at its place is dropped. An original without a
    // retouched one gets an empty path, from the empty QFileInfo that value() returns.
    for (auto original = originals.begin(); original != originals.end(); ++original)
        shots << Shot{original->filePath(), retouched.value(original.key()).filePath()};
    return shots;
}
