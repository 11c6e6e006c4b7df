/*
 * Moves the files of a deleted event into a bin, and back when the event is restored here or by
 * another booth. remove deletes the event, waits for its writers, searches the disks and moves
 * what it found; restore, followReturn and clearUp all bring files back through moveBack. The
 * records tell where each stored file came from, and are written before files move, so that a move
 * that broke off can be continued. busy_ admits one operation per event at a time. Disk work runs
 * in other threads, and afterwards the event's state is asked again, as it may have changed
 * meanwhile.
 */
#include "events/recycle_bin.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "events/event_files.h"
#include "events/event_paths.h"
#include "photos/gallery_sidecars.h"
#include "photos/photo_records.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>

namespace {

// 7.jpg: many files of an event have the same name.
QString storedName(qsizetype place, const QString &original) {
    const QString name = QFileInfo(original).fileName();
    // Only the last ending is kept: the file at place 7 named "a.jpg.printed" becomes "7.printed".
    // A leading dot isn't an ending, so ".hidden" becomes "7".
    const qsizetype dot = name.lastIndexOf('.');
    return QString::number(place) + (dot > 0 ? name.sliced(dot) : QString());
}

QList<FileMoveProblem> moveIntoBin(const QString &bin, const QString &eventId, const QStringList &files,
                                   qint64 reserve) {
    QList<FileMove> moves;
    try {
        const QList<RecycleRecord> records = readRecycleRecords(bin, eventId);
        if (records.isEmpty()) throw Problem("回收站里没有该活动的记录");
        // The first record is taken as the event's latest, the same order that records() relies
        // on.
        RecycleRecord record = records.first();
        record.movesFiles = true;
        for (const QString &file : files) {
            // The number of moves so far serves as the place, so names within a record are unique:
            // 0.jpg, 1.jpg, 2.json.
            const QString stored = record.folder + "/files/" + storedName(moves.size(), file);
            record.files << RecycledFile{file, stored};
            moves << FileMove{file, stored};
        }
        writeRecycleRecord(bin, record); // a restore must find them, whenever the move ends
    } catch (const std::exception &error) {
        // Nothing has moved yet if the record couldn't be read or written, so every file is
        // reported as still in its place.
        QList<FileMoveProblem> problems;
        for (const QString &file : files)
            problems << FileMoveProblem{file, Problem::of(error).text()};
        return problems;
    }
    return moveFiles(moves, reserve);
}

// What is known about photos, and may have been written anew since they went into the bin.
bool isRecord(const QString &file) {
    return file.endsWith(".json") || std::any_of(sidecarEndings.begin(), sidecarEndings.end(),
                                                 [&](const QString &ending) { return file.endsWith(ending); });
}

// All that either of them says. Where they differ, the one from the bin has the whole story.
QJsonObject joined(QJsonObject late, const QJsonObject &kept) {
    // Objects are joined key by key; any other value, arrays too, is taken whole from the bin.
    // {"a":1,"b":{"x":1}} with {"a":2,"b":{"y":3}} from the bin gives {"a":2,"b":{"x":1,"y":3}}.
    for (auto entry = kept.begin(); entry != kept.end(); ++entry) {
        const QJsonValue here = *entry, there = late[entry.key()];
        late[entry.key()] = here.isObject() && there.isObject() ? joined(there.toObject(), here.toObject()) : here;
    }
    return late;
}

// Makes one file out of the two at the original place. Two JSON objects are joined; counts are
// added, so 3 copies before and 2 since give 5, with unreadable text counting as 0. Otherwise the
// bin's version wins unless only the later one is a JSON object, which then stays.
void joinRecords(const RecycledFile &file) {
    const QByteArray kept = readFile(file.stored), late = readFile(file.original);
    const auto keptRecord = json::parseObject(kept), lateRecord = json::parseObject(late);
    if (keptRecord && lateRecord)
        replaceFile(file.original, json::compact(joined(*lateRecord, *keptRecord)));
    else if (file.original.endsWith(".printed")) // copies that were ordered before and since
        replaceFile(file.original, QByteArray::number(kept.trimmed().toLongLong() + late.trimmed().toLongLong()));
    else if (!lateRecord)
        replaceFile(file.original, kept);
    // Last, so that the bin keeps its version until the joined file is written.
    QFile::remove(file.stored);
}

// A move that broke off leaves a file at both places. But as many copies may have been ordered since as before.
bool isSameFile(const RecycledFile &file, qint64 deletedAt) {
    // A count written after the deletion is a new one even with equal content: 2 copies before and
    // 2 since must become 4. For a file that is the same, moveBack neither moves nor joins
    // anything.
    const bool isLaterCount =
        file.original.endsWith(".printed") && QFileInfo(file.original).lastModified().toMSecsSinceEpoch() > deletedAt;
    return !isLaterCount && haveSameContent(file.stored, file.original);
}

// What a return couldn't bring back. Waiting files are still in the bin, and their record must
// stay open for them; missing ones are only told.
struct Return {
    QStringList missing; // files that are nowhere any more
    QStringList waiting; // copies that were handed over on a disk: it has gone, with whoever got them
};

// A photo folder that has gone, and whose disk hasn't, came here from another computer or user, or to another disk.
void followMovedRoots(RecycleRecord &record, const QList<PhotoRoot> &roots) {
    QString fresh; // where the event's folder didn't come along
    for (const PhotoRoot &root : roots) {
        // An existing root needs no change, and one on an absent disk keeps its paths, as the disk
        // may come back.
        if (QFileInfo::exists(root.path) || isAway(root)) continue;
        for (RecycledFile &file : record.files) {
            if (!file.original.startsWith(root.path + "/")) continue;
            const QString inside = file.original.sliced(root.path.size() + 1);
            // The first part below the root is the event's folder: "/old/Party/x/a.jpg" below
            // "/old" is looked for in "Party" below the first root. It is used only if its
            // manifest names this event, for another event may have a folder of that name.
            QString folder = roots.first().path + "/" + inside.section('/', 0, 0);
            if (readEventManifest(folder).value_or(EventManifest()).eventId != record.event.id) {
                // Made at most once; the other files without a matching folder follow into the
                // same one.
                if (fresh.isEmpty())
                    fresh = ensureEventFolder({record.event.id, record.event.name}, {roots.first()}).path;
                folder = fresh;
            }
            // Changes only moveBack's own copy of the record; the stored one keeps the old paths.
            file.original = folder + "/" + inside.section('/', 1);
        }
    }
}

// `places`: the folders that events name, with their disks.
Return moveBack(RecycleRecord record, const QList<PhotoRoot> &roots, const QList<PhotoRoot> &places) {
    // Looks at everything before it moves or joins any file: a record with a problem, a conflict
    // or an absent disk that is needed throws while the bin is still complete.
    if (!record.problem.isEmpty()) throw Problem(record.problem);
    followMovedRoots(record, roots);
    QStringList missing, conflicts;
    QList<FileMove> moves;
    QList<RecycledFile> records;
    for (const RecycledFile &file : std::as_const(record.files)) {
        // Four cases: at neither place, the file is missing; only in the bin, it moves; only at
        // its original place, an earlier attempt brought it back and nothing is left to do; at
        // both, it is the same, a record to join, or a conflict. So a broken-off return can simply
        // be run again.
        const bool isStored = QFile::exists(file.stored), isBack = QFile::exists(file.original);
        if (!isStored && !isBack) missing << file.original;
        if (isStored && !isBack) moves << FileMove{file.stored, file.original};
        if (!isStored || !isBack || isSameFile(file, record.deletedAt)) continue;
        if (isRecord(file.original))
            records << file;
        else
            conflicts << file.original;
    }
    // Thrown after the loop, so that the message names all conflicts at once.
    if (!conflicts.isEmpty()) throw Problem("原位置已有不同文件，已保留两份，请先处理冲突：" + conflicts.join("、"));
    for (const PhotoRoot &root : roots) {
        const auto isBelow = [&](const QString &file) { return file.startsWith(root.path + "/"); };
        const bool isNeeded =
            std::any_of(moves.begin(), moves.end(), [&](const FileMove &move) { return isBelow(move.to); });
        // An absent disk matters only if one of these files belongs on it.
        const bool isAsked = isNeeded || std::any_of(missing.begin(), missing.end(), isBelow);
        if (!isAsked || !isAway(root)) continue;
        // The event's own photos must not come back in part, so an absent disk stops the whole
        // return here. The folders that events name, below, are treated more mildly.
        if (isNeeded) throw Problem(("原位置所在的磁盘未连接：" + root.path));
        missing.removeIf(isBelow); // they never left that disk
    }
    QStringList waiting;
    for (const PhotoRoot &place : places) {
        const auto isBelow = [&](const FileMove &move) { return move.to.startsWith(place.path + "/"); };
        if (std::none_of(moves.begin(), moves.end(), isBelow) || !isAway(place)) continue;
        // Files for an absent handover disk stay in the bin, and the rest goes back: of 10 files
        // with 3 for that disk, 7 move and 3 wait.
        for (const FileMove &move : std::as_const(moves))
            if (isBelow(move)) waiting << move.to;
        moves.removeIf(isBelow);
    }
    for (const RecycledFile &file : records)
        joinRecords(file);
    QList<FileMoveProblem> problems = moveFiles(moves);
    const QString handedOver = expandHome(record.event.negativeFolder);
    const bool isGone = !handedOver.isEmpty() && !QDir(handedOver).exists();
    // The folder for handed-over photos may have gone without its disk being reported away. Moves
    // that failed directly into it then count as waiting, not as problems. The problem names the
    // file in the bin, so its target is looked up in the moves.
    problems.removeIf([&](const FileMoveProblem &problem) {
        const auto move =
            std::find_if(moves.begin(), moves.end(), [&](const FileMove &move) { return move.from == problem.file; });
        const bool isWaiting = isGone && QFileInfo(move->to).path() == handedOver;
        if (isWaiting) waiting << move->to;
        return isWaiting;
    });
    // Files that did return stay where they are; the next attempt finds them there and goes on
    // with the others.
    if (!problems.isEmpty())
        throw Problem(QStringLiteral("%1 个文件未能移回，%2：%3")
                          .arg(problems.size())
                          .arg(problems.first().text, problems.first().file));
    return {missing, waiting};
}

bool isShot(const QString &file) {
    // The folder may bear the label or the key of the kind; both count as originals.
    const QString folder = QFileInfo(file).dir().dirName();
    return folder == photoKindLabel(PhotoKind::Original) || folder == photoKindKey(PhotoKind::Original);
}

// A link by name leads to the photo again when that is back.
QStringList negativesOf(const QSet<QString> &files, const QString &folder) {
    QStringList negatives;
    for (const QString &file : files)
        if (isShot(file)) negatives << companionsOf(file, {folder});
    negatives.removeIf([](const QString &file) { return QFileInfo(file).isSymLink(); });
    return negatives;
}

} // namespace

// Marks an event as busy for as long as the object lives. As a local of a coroutine it lasts
// across every co_await and is released on an exception too.
class RecycleBin::Busy {
public:
    Busy(QSet<QString> &busy, const QString &eventId) : busy_(busy), eventId_(eventId) {
        // Thrown before the mark is set: the destructor of an unfinished object doesn't run, so
        // the mark of the first holder stays.
        if (busy.contains(eventId)) throw Problem("活动正在处理，请稍等");
        busy << eventId;
    }
    ~Busy() { busy_.remove(eventId_); }
    Q_DISABLE_COPY(Busy)

private:
    QSet<QString> &busy_;
    const QString eventId_;
};

RecycleBin::RecycleBin(EventService &events, EventFolders &folders, const QString &dataFolder, qint64 reserve)
    : events_(events), folders_(folders), dataFolder_(dataFolder), bin_(recycleBinFolder(dataFolder)),
      reserve_(reserve) {
    connect(&events, &EventService::eventReturned, this, [this](const QString &eventId) {
        // restore and remove themselves cause or notice a return; a second move alongside would
        // only be refused by Busy.
        if (busy_.contains(eventId)) return; // whoever moves its files looks again
        // Nothing to do on failure here, since bringBack logs and emits it when files couldn't
        // return.
        async::detach(this, followReturn(eventId), [](const Problem &) {});
    });
}

QCoro::Task<RecycleBin::Deletion> RecycleBin::remove(QString eventId, bool movesFiles) {
    const Busy busy(busy_, eventId);
    co_await events_.load();
    const Event *const present = events_.find(eventId);
    if (!present) co_return Deletion();
    // A copy, because the pointer may not outlive the removal below.
    const Event event = *present;
    co_await events_.remove(eventId);
    // If the event has already returned, this goes on to the check further down, which brings back
    // what the bin holds.
    if (!movesFiles && events_.isDeleted(eventId)) co_return Deletion();

    const auto pause = std::chrono::milliseconds(200);
    // A photo written after the search would stay behind, so the search waits until no writer
    // reports this event. The pause doesn't block the thread.
    while (isWritten(eventId))
        co_await QCoro::sleepFor(pause);
    auto searching = filesOf(event);
    const Found found = co_await searching;
    Deletion deletion;
    // Asked again, as the search can take long and another booth may have restored the event by
    // now.
    if (movesFiles && events_.isDeleted(eventId)) {
        const auto move = [bin = bin_, eventId, files = found.files, reserve = reserve_] {
            return moveIntoBin(bin, eventId, files, reserve);
        };
        auto moving = async::inOwnThread(move);
        deletion.kept = co_await moving;
        deletion.isDiskAway = found.isDiskAway;
    }
    if (!events_.isDeleted(eventId)) {
        // Calls bringBack directly: followReturn would be refused, as this coroutine already holds
        // the event as busy.
        auto bringing = bringBack(eventId);
        const bool areBack = co_await bringing;
        co_return Deletion{.hasReturned = true, .isStranded = !areBack};
    }
    for (const FileMoveProblem &problem : std::as_const(deletion.kept))
        qWarning().noquote() << "[RecycleBin] 未能移入回收站:" << problem.file << problem.text;
    co_return deletion;
}

bool RecycleBin::isWritten(const QString &eventId) const {
    return std::any_of(writers_.begin(), writers_.end(), [&](const IsWriting &writes) { return writes(eventId); });
}

// One place doesn't wait for the others' disks.
QCoro::Task<RecycleBin::Found> RecycleBin::filesOf(Event event) {
    QList<PhotoRoot> places = folders_.knownRoots();
    for (const QString &folder :
         {expandHome(event.negativeFolder), compositeFolderOf(event), dataFolder_ + "/composites"})
        if (!folder.isEmpty()) places << folders_.placeOf(folder);
    std::vector<QCoro::Task<Found>> searches;
    for (const PhotoRoot &place : places) {
        const auto search = [place, id = event.id] { return Found{eventFilesBelow(place.path, id), isAway(place)}; };
        // Every search gets its own thread and a limit of three times the disks' patience, so one
        // stuck disk can't hold up the deletion for good.
        searches.push_back(async::withTimeout(async::inOwnThread(search), 3 * folders_.diskPatience()));
    }
    // Places may lie within one another, so a file can be found twice; the set keeps it once, or
    // it would be moved twice.
    QSet<QString> files;
    bool isDiskAway = false;
    for (auto &searching : searches) {
        // Stays as it is if the search times out: no files, and the disk counts as away.
        Found found{{}, true}; // a disk that doesn't answer
        try {
            found = co_await searching;
        } catch (const async::TimedOut &) {
        }
        files += QSet<QString>(found.files.begin(), found.files.end());
        isDiskAway = isDiskAway || found.isDiskAway;
    }
    Found all;
    // An absent disk is worth telling only if originals are lacking. With 40 shots, 40 originals
    // found give false, 38 give true. Counted before the handed-over copies are added, which could
    // hide a gap.
    all.isDiskAway = isDiskAway && std::count_if(files.begin(), files.end(), isShot) < event.shotCount;
    // Must follow the first search, as the copies are looked up by the originals it found. If the
    // disk doesn't answer in time, they are left out.
    if (!event.negativeFolder.isEmpty()) {
        const auto search = [folder = expandHome(event.negativeFolder), files] { return negativesOf(files, folder); };
        auto searching = async::withTimeout(async::inOwnThread(search), 3 * folders_.diskPatience());
        try {
            const QStringList negatives = co_await searching;
            files += QSet<QString>(negatives.begin(), negatives.end());
        } catch (const async::TimedOut &) {
        }
    }
    all.files = QStringList(files.begin(), files.end());
    // A set has no fixed order; sorted, the files get their places in the bin in the order of
    // their paths.
    all.files.sort();
    co_return all;
}

QCoro::Task<QList<RecycleRecord>> RecycleBin::records() {
    co_await events_.load();
    const auto read = [bin = bin_, deleted = events_.deletedEvents()] {
        QList<RecycleRecord> records = readRecycleRecords(bin);
        QSet<QString> listed;
        // Relies on the latest record of an event coming first. An event that was deleted twice
        // shows its latest record, and the older one only if that holds files. Records with a
        // problem always stay in the list, so that they can be seen.
        records.removeIf([&](const RecycleRecord &record) {
            const QString &id = record.event.id;
            const bool isLatest = !listed.contains(id);
            listed << id;
            const bool isWanted = (deleted.contains(id) && isLatest) || record.holdsFiles();
            return record.problem.isEmpty() && !isWanted;
        });
        return records;
    };
    auto reading = async::inWorker(read);
    co_return co_await reading;
}

// Brings back the files first and the event after them: if the move throws, the event stays
// deleted, its record stays open, and the restore can be repeated. Returns the files that didn't
// come back, whether missing or waiting.
QCoro::Task<QStringList> RecycleBin::restore(RecycleRecord record) {
    const QString eventId = record.event.id;
    const Busy busy(busy_, eventId);
    co_await events_.load();
    const bool isDeleted = events_.isDeleted(eventId);
    const auto move = [record, isDeleted, roots = folders_.knownRoots(), places = folders_.knownPlaces()] {
        if (!isDeleted && !record.holdsFiles()) throw Problem("活动已经恢复");
        return moveBack(record, roots, places);
    };
    auto moving = async::inOwnThread(move);
    const Return moved = co_await moving;
    if (events_.isDeleted(eventId)) { // another booth may have restored it meanwhile
        auto restoring = events_.restore(record.event);
        co_await restoring;
    }
    // Waiting files are still in the bin, and only an open record leads to them later.
    if (moved.waiting.isEmpty()) {
        auto closing = async::inWorker([record] { closeRecycleRecord(record); });
        co_await closing;
    }
    emit filesReturned(eventId);
    co_return moved.missing + moved.waiting;
}

// Another booth has restored the event.
QCoro::Task<> RecycleBin::followReturn(QString eventId) {
    const Busy busy(busy_, eventId);
    auto bringing = bringBack(eventId);
    co_await bringing;
}

// False: the operator hears of it, and the next start tries again.
QCoro::Task<bool> RecycleBin::bringBack(QString eventId) {
    const auto move = [bin = bin_, eventId, roots = folders_.knownRoots(), places = folders_.knownPlaces()] {
        // An event that was deleted several times can have several records. Each is closed once
        // nothing of it waits; if one throws, the ones closed before remain closed and the later
        // ones aren't tried.
        for (const RecycleRecord &record : readRecycleRecords(bin, eventId)) {
            if (moveBack(record, roots, places).waiting.isEmpty()) closeRecycleRecord(record);
        }
    };
    auto moving = async::inOwnThread(move);
    try {
        co_await moving;
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        qWarning().noquote() << "[RecycleBin] 活动" << eventId << "已恢复，但文件仍在回收站:" << problem.logged();
        emit filesStranded(eventId, problem.text());
        co_return false;
    }
    emit filesReturned(eventId);
    co_return true;
}

// Tries again for events that are present but still have files in the bin, such as those left
// waiting for a disk or stranded by a failure.
QCoro::Task<> RecycleBin::clearUp() {
    co_await events_.load();
    auto reading = async::inWorker([bin = bin_] {
        // A set, since an event with several records needs only one call: bringBack goes through
        // all of them.
        QSet<QString> events;
        for (const RecycleRecord &record : readRecycleRecords(bin))
            if (record.holdsFiles()) events << record.event.id;
        return events;
    });
    const QSet<QString> held = co_await reading;
    for (const QString &eventId : held) {
        // Files of an event that is still deleted belong in the bin. A busy event is skipped, or
        // Busy would throw and end the loop before the others had their turn.
        if (!events_.find(eventId) || busy_.contains(eventId)) continue;
        auto following = followReturn(eventId);
        co_await following;
    }
}
