/*
 * Finds files that belong together: those of one event below a folder, and those that go with one
 * photo. The event search decides by manifests and, at the top, by file names; companionsOf()
 * derives paths from the photo's own and keeps those that exist. Nothing on the disk is changed.
 */
#include "events/event_files.h"

#include "photos/gallery_sidecars.h"
#include "photos/photo_records.h"

#include <QDir>
#include <QDirIterator>

namespace {

constexpr int deepest = 8;

// What a writer is still busy with would be missed by it.
bool isUnfinished(const QString &name) { return name.endsWith(".part") || name.endsWith(".new"); }

// As it was laid there: a link to the photo, or a copy on another disk. Comparing thousands of them whole would take
// minutes, and whoever edits one changes its size or its beginning.
bool isSamePhoto(const QString &photo, const QString &negative) {
    const QFileInfo file(photo), other(negative);
    if (!other.exists() || file.size() != other.size()) return false;
    const auto beginning = [](const QString &path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.read(1 << 16) : QByteArray();
    };
    return beginning(photo) == beginning(negative);
}

void collect(const QString &folder, const QString &eventId, int depth, bool isInside, QStringList &found) {
    // A manifest settles the whole branch. With this event's id the files below count, unless a
    // deeper manifest names another event; with another id, or if it can't be read, nothing below
    // is looked at.
    if (QFile::exists(folder + "/event.json")) {
        const auto manifest = readEventManifest(folder);
        if (!manifest || manifest->eventId != eventId) return;
        isInside = true;
    }
    QStringList below;
    QDirIterator entries(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot);
    while (entries.hasNext()) {
        entries.next();
        const QFileInfo entry = entries.fileInfo();
        const QString name = entry.fileName();
        // Links aren't followed, so the search can't run in circles or wander out of the folder.
        if (entry.isSymLink()) continue;
        if (entry.isDir()) {
            // The start has depth 0, so folders down to depth 8 are searched and deeper ones left
            // out.
            if (depth < deepest) below << entry.filePath();
            continue;
        }
        // Loose files at the top count by name. The closing underscore matters: for event 7,
        // neg_7_1.jpg matches and neg_71_1.jpg doesn't.
        const bool isNamed =
            depth == 0 && (name.startsWith("composite_" + eventId + "_") || name.startsWith("neg_" + eventId + "_"));
        if (entry.isFile() && (isInside || isNamed) && name != "event.json" && !isUnfinished(name))
            found << entry.filePath();
    }
    for (const QString &next : below)
        collect(next, eventId, depth + 1, isInside, found);
}

} // namespace

QStringList eventFilesBelow(const QString &folder, const QString &eventId) {
    QStringList found;
    if (QFileInfo(folder).isDir()) collect(QDir::cleanPath(folder), eventId, 0, false, found);
    found.sort();
    return found;
}

QString negativeOf(const QString &photo, const QString &folder) {
    const BatchId batch = batchOfPhoto(photo).value_or(BatchId());
    const auto index = batch.isEmpty() ? std::nullopt : originalIndexInBatch(photo, batch);
    // Without a batch or an index no name can be formed; companionsOf() skips the empty text.
    if (!index) return {};
    return folder + "/" + nameWithoutNumber(batch, PhotoKind::Original, *index, {}, "." + QFileInfo(photo).suffix());
}

// From /a/prints/x.jpg this gives /a/底片, a folder next to the photo's own.
QString negativesBeside(const QString &photo) { return QFileInfo(QFileInfo(photo).path()).path() + "/底片"; }

QStringList companionsOf(const QString &photo, const QStringList &negativeFolders) {
    const QFileInfo file(photo);
    QStringList found{photoInfoFile(photo)};
    for (const QString &ending : sidecarEndings)
        found << photo + ending;
    if (file.suffix() == "mp4") {
        // A video brings its cover: clip.mp4 leads to clip.jpg and the info of that.
        const QString cover = file.path() + "/" + file.completeBaseName() + ".jpg";
        found << cover << photoInfoFile(cover);
    }
    QStringList folders = negativeFolders + QStringList{negativesBeside(photo)};
    // The folder beside the photo may also be among the given ones, and its negative would be
    // listed twice.
    folders.removeDuplicates();
    for (const QString &folder : std::as_const(folders)) {
        const QString negative = negativeOf(photo, folder);
        if (!negative.isEmpty() && isSamePhoto(photo, negative)) found << negative;
    }
    found.removeIf([](const QString &companion) { return !QFile::exists(companion); });
    return found;
}
