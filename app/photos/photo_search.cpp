#include "photos/photo_search.h"

#include <QDir>
#include <QDirIterator>
#include <QMultiMap>
#include <QSet>

namespace {

QStringList foldersIn(const QString &folder) {
    QStringList found;
    QDirIterator folders(folder, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (folders.hasNext())
        found << folders.next();
    return found;
}

bool isOfKind(const QString &fileName, PhotoKind kind) {
    const QString extension = fileName.mid(fileName.lastIndexOf('.')).toLower();
    if (kind == PhotoKind::Videos) return extension == ".mp4";
    return isPhotoExtension(extension) || extension == ".gif";
}

QString directKindFolder(const QString &folder, PhotoKind kind) {
    for (const QString &name : {photoKindLabel(kind), photoKindKey(kind)})
        if (QFileInfo(folder + "/" + name).isDir()) return folder + "/" + name;
    return {};
}

bool holdsOriginals(const QString &folder) {
    return QFile::exists(folder + "/event.json") || !directKindFolder(folder, PhotoKind::Original).isEmpty();
}

bool looksLikeEventFolder(const QString &folder) {
    const QStringList below = foldersIn(folder);
    return holdsOriginals(folder) || std::any_of(below.begin(), below.end(), holdsOriginals);
}

// Names only: asking the disk about each of 20 000 files would take seconds.
QStringList namesIn(const QString &folder, PhotoKind kind) {
    QStringList found;
    QDirIterator files(folder, QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        if (isOfKind(path, kind)) found << path;
    }
    found.sort();
    return found;
}

void countIn(const QString &folder, int depth, const QString &root, QHash<QString, QSet<QString>> &shots) {
    const auto manifest = readEventManifest(folder);
    if (!manifest) {
        if (depth < 2)
            for (const QString &below : foldersIn(folder))
                countIn(below, depth + 1, root, shots);
        return;
    }
    QSet<QString> &photos = shots[manifest->eventId];
    const QString originals = directKindFolder(folder, PhotoKind::Original);
    if (originals.isEmpty()) return;
    for (const QString &photo : namesIn(originals, PhotoKind::Original))
        if (!photo.endsWith(".gif", Qt::CaseInsensitive))
            photos << photo.mid(root.size()); // a copy of a root holds the same photos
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

QList<FoundPhoto> photosOfBatch(const QString &folder, const BatchId &batch, const QList<PhotoKind> &kinds) {
    // The batch's record tells which names are worth a look at their own records.
    QSet<QString> numbers;
    std::optional<BatchRecord> record;
    try {
        record = readBatchRecord(folder, batch);
    } catch (const std::exception &) { // then every photo is looked at
    }
    if (record && record->version() == 4)
        for (const QString &index : record->json()["photoNumbers"].toObject().keys())
            numbers << record->sourceNumber(index.toInt());

    QMultiMap<std::pair<qsizetype, int>, FoundPhoto> inOrder; // by kind and place in the batch: numbers may jump
    for (const FoundPhoto &photo : photosIn(folder, kinds)) {
        const auto name = PhotoName::parse(QFileInfo(photo.path).fileName());
        if (name && !numbers.isEmpty() && !numbers.contains(name->number)) continue;
        if (batchOfPhoto(photo.path) != batch) continue;
        const auto info = readPhotoInfo(photo.path);
        const int index = info ? info->index : originalIndexInBatch(photo.path, batch).value_or(0);
        inOrder.insert({kinds.indexOf(photo.kind), index}, photo);
    }
    return inOrder.values();
}

QString originalOf(const QString &photo) {
    const auto info = readPhotoInfo(photo);
    const auto batch = batchOfPhoto(photo);
    const QString ownFolder = QFileInfo(QFileInfo(photo).path()).path();
    const QString folder = info && !info->groupFolder.isEmpty() ? info->groupFolder : ownFolder;
    if (!batch) {
        const QString sameName = directKindFolder(folder, PhotoKind::Original) + "/" + QFileInfo(photo).fileName();
        return QFileInfo(sameName).isFile() ? sameName : QString();
    }
    const int index = info && info->index > 0 ? info->index : 1;
    for (const FoundPhoto &original : photosOfBatch(folder, *batch, {PhotoKind::Original}))
        if (originalIndexInBatch(original.path, *batch) == index) return original.path;
    return {};
}

std::optional<EventManifest> eventOfFile(const QString &path) {
    QString folder = QFileInfo(path).absolutePath();
    for (int level = 0; level < 5 && folder != "/"; ++level, folder = QFileInfo(folder).path())
        if (const auto manifest = readEventManifest(folder)) return manifest;
    return {};
}

QList<AlbumFolder> albumFolders(const QStringList &roots, const QList<PhotoKind> &kinds) {
    QList<AlbumFolder> found;
    for (const QString &root : roots)
        for (const QString &path : foldersIn(root)) {
            const auto session = batchTime(QFileInfo(path).fileName());
            if (!session && !looksLikeEventFolder(path)) continue;
            const EventManifest event = readEventManifest(path).value_or(EventManifest());
            found << AlbumFolder{path, session.value_or(QFileInfo(path).lastModified()),
                                 int(photosIn(path, kinds).size()), event};
        }
    std::stable_sort(found.begin(), found.end(), [](const auto &a, const auto &b) { return a.date > b.date; });
    return found;
}

QHash<QString, qint64> countShots(const QStringList &roots) {
    QHash<QString, QSet<QString>> shots;
    for (const QString &root : roots)
        for (const QString &folder : foldersIn(root))
            countIn(folder, 0, root, shots);
    QHash<QString, qint64> counts;
    for (auto event = shots.begin(); event != shots.end(); ++event)
        counts[event.key()] = event->size();
    return counts;
}
