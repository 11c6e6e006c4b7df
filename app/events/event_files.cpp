#include "events/event_files.h"

#include "photos/photo_records.h"

#include <QDir>
#include <QDirIterator>
#include <QSet>
#include <sys/stat.h>

namespace {

constexpr int deepest = 8;

// What a writer is still busy with would be missed by it.
bool isUnfinished(const QString &name) { return name.endsWith(".part") || name.endsWith(".new"); }

using FileId = std::pair<quint64, quint64>;

// Nothing for a file that has one name only.
std::optional<FileId> linkedFile(const QString &path) {
    struct stat facts;
    if (::lstat(QFile::encodeName(path), &facts) != 0 || !S_ISREG(facts.st_mode) || facts.st_nlink < 2) return {};
    return FileId(facts.st_dev, facts.st_ino);
}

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

QStringList linksIn(const QString &folder, const QSet<QString> &files) {
    QSet<FileId> linked;
    for (const QString &file : files)
        if (const auto id = linkedFile(file)) linked << *id;
    QStringList found;
    if (linked.isEmpty()) return found;
    QDirIterator entries(QDir::cleanPath(folder), QDir::Files | QDir::Hidden | QDir::NoSymLinks);
    while (entries.hasNext()) {
        const QString path = entries.next();
        const auto id = linkedFile(path);
        if (id && linked.contains(*id) && !isUnfinished(path)) found << path;
    }
    return found;
}
