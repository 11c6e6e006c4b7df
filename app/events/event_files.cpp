#include "events/event_files.h"

#include "photos/photo_records.h"

#include <QDir>
#include <QDirIterator>

namespace {

constexpr int deepest = 8;

// What a writer is still busy with would be missed by it.
bool isUnfinished(const QString &name) { return name.endsWith(".part") || name.endsWith(".new"); }

void collect(const QString &folder, const QString &eventId, int depth, bool isInside, QStringList &found) {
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
        if (entry.isSymLink()) continue;
        if (entry.isDir()) {
            if (depth < deepest) below << entry.filePath();
            continue;
        }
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
