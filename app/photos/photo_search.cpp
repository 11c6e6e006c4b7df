/*
 * Finds photos by walking the folders of events, and keeps nothing between calls. photosIn() is
 * the base: it has kindFolderIn() find the folder of a kind and lists the names in it.
 * photosOfBatch() narrows that list with the batch's record and then with each photo's own, while
 * albumFolders() joins it with the manifest and the batches. shotsBelow() descends by itself until
 * it meets a manifest. The listings leave out symbolic links, so that a linked folder isn't
 * counted twice.
 */
#include "photos/photo_search.h"

#include "photos/event_folder.h"

#include <QDir>
#include <QDirIterator>
#include <QMultiMap>
#include <QSet>

namespace {

// One level deep and in the order of the disk, which is not sorted. Hidden folders such as
// .batches don't appear, since the filter doesn't ask for them.
QStringList foldersIn(const QString &folder) {
    QStringList found;
    QDirIterator folders(folder, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (folders.hasNext())
        if (const QString next = folders.next(); !next.endsWith("/" + inboxName)) found << next;
    return found;
}

// The extension keeps its dot and loses its case: "D0001.JPG" gives ".jpg". A GIF passes for each
// kind but videos, so addShots() has to sort it out again.
bool isOfKind(const QString &fileName, PhotoKind kind) {
    const QString extension = fileName.mid(fileName.lastIndexOf('.')).toLower();
    if (kind == PhotoKind::Videos) return extension == ".mp4";
    return isPhotoExtension(extension) || extension == ".gif";
}

// The label goes before the key. Where a folder has both, the one named by the key isn't looked
// at.
QString directKindFolder(const QString &folder, PhotoKind kind) {
    for (const QString &name : {photoKindLabel(kind), photoKindKey(kind)})
        if (const QFileInfo found(folder + "/" + name); found.isDir() && !found.isSymLink()) return found.filePath();
    return {};
}

bool holdsOriginals(const QString &folder) {
    return QFile::exists(folder + "/event.json") || !directKindFolder(folder, PhotoKind::Original).isEmpty();
}

// Looks as deep as kindFolderIn() does: at the folder itself and one level below.
bool looksLikeEventFolder(const QString &folder) {
    const QStringList below = foldersIn(folder);
    return holdsOriginals(folder) || std::any_of(below.begin(), below.end(), holdsOriginals);
}

// Names only: asking the disk about each of 20 000 files would take seconds.
QStringList namesIn(const QString &folder, PhotoKind kind) {
    QStringList found;
    QDirIterator files(folder, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        if (isOfKind(path, kind)) found << path;
    }
    // The iterator promises no order. Sorting by the whole path makes the result the same each
    // time.
    found.sort();
    return found;
}

// The batch's record tells which names are worth a look at their own records. Empty: all of them are.
QSet<QString> numbersOfBatch(const QString &folder, const BatchId &batch) {
    QSet<QString> numbers;
    try {
        const auto record = readBatchRecord(folder, batch);
        // A partial record lacks some numbers, and filtering by it would hide their photos. The
        // empty set lets photosOfBatch() look at each photo instead, which is slower but complete.
        // The same happens when reading the record throws.
        if (!record || record->version() != 4 || record->isPartial()) return {};
        for (const QString &index : record->json()["photoNumbers"].toObject().keys())
            numbers << record->sourceNumber(index.toInt());
    } catch (const std::exception &) {
    }
    return numbers;
}

// By their records and, from the time before these, by the photos' names.
QStringList batchesIn(const QString &folder, const QList<FoundPhoto> &photos) {
    QSet<BatchId> batches;
    // The five characters cut off are ".json". What is left must be a valid batch, so other JSON
    // files in there do no harm.
    for (const QString &record : QDir(folder + "/.batches").entryList({"*.json"}, QDir::Files | QDir::Hidden))
        if (const BatchId batch = record.chopped(5); isBatchId(batch)) batches << batch;
    for (const FoundPhoto &photo : photos)
        if (const QString name = photo.path.mid(photo.path.lastIndexOf('/') + 1); name.contains('_'))
            if (const auto batch = batchInFileName(name)) batches << *batch;
    return batches.values();
}

// Goes down until a folder has a manifest and never below that one. shotsBelow() begins with depth
// 0 for the folders in the root, so a manifest is found at most three levels below the root.
void addShots(const QString &folder, int depth, QHash<QString, QSet<QString>> &shots) {
    const auto manifest = readEventManifest(folder);
    if (!manifest) {
        if (depth < 2)
            for (const QString &below : foldersIn(folder))
                addShots(below, depth + 1, shots);
        return;
    }
    // This makes an entry even if no originals follow, so an event without photos is known with an
    // empty set. Several folders of one event share the set, and a path they have in common counts
    // once.
    QSet<QString> &photos = shots[manifest->eventId];
    const QString originals = directKindFolder(folder, PhotoKind::Original);
    if (originals.isEmpty()) return;
    // Cuts before the slash of the event folder's name: for /r/A, the photo /r/A/x/D0001.jpg
    // becomes /A/x/D0001.jpg.
    for (const QString &photo : namesIn(originals, PhotoKind::Original))
        if (!photo.endsWith(".gif", Qt::CaseInsensitive)) photos << photo.mid(folder.lastIndexOf('/'));
}

} // namespace

QString kindFolderIn(const QString &folder, PhotoKind kind) {
    if (const QString direct = directKindFolder(folder, kind); !direct.isEmpty()) return direct;
    for (const QString &below : foldersIn(folder))
        if (const QString found = directKindFolder(below, kind); !found.isEmpty()) return found;
    return {};
}

QList<FoundPhoto> photosIn(const QString &folder, const QList<PhotoKind> &kinds) {
    QList<FoundPhoto> found;
    for (PhotoKind kind : kinds)
        if (const QString kindFolder = kindFolderIn(folder, kind); !kindFolder.isEmpty())
            for (const QString &path : namesIn(kindFolder, kind))
                found << FoundPhoto{path, kind};
    return found;
}

// Goes from cheap to dear: the names are compared with the batch's numbers first, and only photos
// that pass have their own records read.
QList<FoundPhoto> photosOfBatch(const QStringList &folders, const BatchId &batch, const QList<PhotoKind> &kinds) {
    // With three originals and one video asked for in that order, the keys are (0,1), (0,2), (0,3)
    // and (1,1). A multimap, because copies in two folders have the same key and both must stay.
    QMultiMap<std::pair<qsizetype, int>, FoundPhoto> inOrder; // by kind and place in the batch: numbers may jump
    for (const QString &folder : folders) {
        const QSet<QString> numbers = numbersOfBatch(folder, batch);
        for (const FoundPhoto &photo : photosIn(folder, kinds)) {
            const auto name = PhotoName::parse(QFileInfo(photo.path).fileName());
            // A name that can't be parsed isn't ruled out here; its record may still tell the
            // batch.
            if (name && !numbers.isEmpty() && !numbers.contains(name->number)) continue;
            if (batchOfPhoto(photo.path) != batch) continue;
            const auto info = readPhotoInfo(photo.path);
            // Without a record the place comes from the name. If that fails too, 0 puts the photo
            // ahead of its kind's first.
            const int index = info ? info->index : originalIndexInBatch(photo.path, batch).value_or(0);
            inOrder.insert({kinds.indexOf(photo.kind), index}, photo);
        }
    }
    return inOrder.values();
}

std::optional<EventManifest> eventOfFile(const QString &path) {
    QString folder = QFileInfo(path).absolutePath();
    // Five folders at most, beginning with the one that holds the file.
    for (int level = 0; level < 5 && folder != "/"; ++level, folder = QFileInfo(folder).path())
        if (const auto manifest = readEventManifest(folder)) return manifest;
    return {};
}

QList<AlbumFolder> albumFolders(const QString &root, const QList<PhotoKind> &kinds) {
    QList<AlbumFolder> found;
    for (const QString &path : foldersIn(root)) {
        // A folder named by a time is taken as a session without a look inside. Others must look
        // like an event's, which keeps unrelated folders out of the album.
        const auto session = batchTime(QFileInfo(path).fileName());
        if (!session && !looksLikeEventFolder(path)) continue;
        AlbumFolder folder{path, session.value_or(QFileInfo(path).lastModified())};
        folder.event = readEventManifest(path).value_or(EventManifest());
        folder.photos = photosIn(path, kinds);
        // Batches known just by the photos' names are found only among the kinds that were asked
        // for.
        folder.batches = batchesIn(path, folder.photos);
        found << folder;
    }
    return found;
}

QHash<QString, QSet<QString>> shotsBelow(const QString &root) {
    QHash<QString, QSet<QString>> shots;
    for (const QString &folder : foldersIn(root))
        addShots(folder, 0, shots);
    return shots;
}
