/*
 * Keeps each deleted event as a folder in the bin, with a manifest in JSON, and reads these back.
 * The manifest's name is the state: while a folder has manifest.json its event counts as deleted,
 * and closing a record renames that file, so that later readings skip the folder. The first
 * writing gives a record its folder; a later one with that folder replaces the manifest. When all
 * are listed, a manifest that doesn't parse still gives a record, with `problem` set.
 */
#include "events/recycle_record.h"

#include "base/files.h"
#include "base/json.h"
#include "base/problem.h"
#include "events/event_paths.h"
#include "events/file_moves.h"

#include <QDir>
#include <QDirIterator>
#include <QUrl>

namespace {

const QString manifest = QStringLiteral("/manifest.json");

// An event's id may be anything, so it is written as in an address.
QString beginningOf(const QString &eventId) {
    // Slashes are encoded, so an id can't reach into another folder: "a/b" gives "a%2Fb-". Dashes
    // stay as they are, which is why this beginning alone doesn't prove whose folder it is.
    return QString::fromLatin1(QUrl::toPercentEncoding(eventId, "!*'()")) + "-";
}

// The bin may have come from another computer or user since: its records still hold what they held.
QString placeInBin(const QString &stored, const QString &folder) {
    // For the folder /new/bin/a-17, a stored /old/bin/a-17/x.jpg becomes /new/bin/a-17/x.jpg. A
    // path without that folder's name stays as it is, and read() then checks whether it lies
    // inside.
    const QString name = "/" + QFileInfo(folder).fileName() + "/";
    const qsizetype at = stored.lastIndexOf(name);
    return at < 0 ? stored : folder + "/" + stored.sliced(at + name.size());
}

RecycleRecord read(const QString &folder, const QString &dataFolder) {
    RecycleRecord record;
    record.folder = folder;
    const auto object = json::parseObject(readFile(folder + manifest));
    const auto event = object ? eventFromJson(json::object(*object, u"event")) : std::nullopt;
    record.deletedAt = object ? json::integer(*object, u"deletedAt") : 0;
    if (!event || event->id.isEmpty()) {
        record.problem = "回收站记录已损坏";
        return record;
    }
    record.event = *event;
    followMovedFolders(record.event, dataFolder);
    record.movesFiles = json::flag(*object, u"recycle");
    for (const QJsonValue &entry : json::array(*object, u"files")) {
        const RecycledFile file{followMovedData(json::text(entry.toObject(), u"original"), dataFolder),
                                placeInBin(json::text(entry.toObject(), u"stored"), folder)};
        // cleanPath() resolves "..", and the slash keeps a-170 from passing as inside a-17. The
        // file is listed even so; a bad path shows only in `problem`.
        const bool isInside = QDir::cleanPath(file.stored).startsWith(folder + "/");
        if (!isInside || !QDir::isAbsolutePath(file.original)) record.problem = "回收站文件路径无效";
        record.files << file;
    }
    return record;
}

} // namespace

bool RecycleRecord::holdsFiles() const {
    return std::any_of(files.begin(), files.end(), [](const RecycledFile &file) { return QFile::exists(file.stored); });
}

QString recycleBinFolder(const QString &dataFolder) { return dataFolder + "/event_recycle_bin"; }

void writeRecycleRecord(const QString &bin, RecycleRecord &record) {
    if (record.folder.isEmpty()) {
        using namespace std::chrono;
        const auto now = duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
        record.folder = bin + "/" + beginningOf(record.event.id) + QString::number(now);
        if (QFile::exists(record.folder + manifest)) throw Problem("该活动已有删除记录，请先恢复或检查回收站");
        makeFolderSynced(record.folder);
    }
    QJsonArray files;
    for (const RecycledFile &file : record.files)
        files << QJsonObject{{"original", file.original}, {"stored", file.stored}};
    replaceFile(record.folder + manifest, json::compact(QJsonObject{{"event", toJson(record.event)},
                                                                    {"recycle", record.movesFiles},
                                                                    {"deletedAt", record.deletedAt},
                                                                    {"files", files}}));
}

QList<RecycleRecord> readRecycleRecords(const QString &bin, const QString &eventId) {
    QList<RecycleRecord> records;
    QDirIterator folders(bin, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks | QDir::Hidden);
    while (folders.hasNext()) {
        const QString folder = QDir::cleanPath(folders.next());
        const bool isWanted = eventId.isEmpty() || folders.fileName().startsWith(beginningOf(eventId));
        if (!isWanted || !QFile::exists(folder + manifest)) continue;
        const RecycleRecord record = read(folder, QFileInfo(bin).path());
        // The id "evt" looks for "evt-", which also fits the folder evt-1-17 of the id "evt-1", so
        // the id in the manifest decides. A record whose event can't be read has no id and turns
        // up only when all are asked for.
        if (eventId.isEmpty() || record.event.id == eventId) records << record;
    }
    std::stable_sort(records.begin(), records.end(),
                     [](const RecycleRecord &a, const RecycleRecord &b) { return a.deletedAt > b.deletedAt; });
    return records;
}

void closeRecycleRecord(const RecycleRecord &record) {
    moveSynced(record.folder + manifest, record.folder + manifest + ".restored");
}
