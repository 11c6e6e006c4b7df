/*
 * Keeps the booth's list of events in memory and in the settings. An edit runs through change()
 * and changeNow() on a copy of `state_`: deleted events go to the recycle bin, the copy is
 * written, and then it replaces `state_` and the signals go out. So an edit that throws or a write
 * that fails leaves the list as it was. Counts of photos and prints go straight into `state_`
 * instead, and a timer writes them later. Edits that other booths must hear of get a new time and
 * a note of what those booths knew before.
 */
#include "events/event_service.h"

#include "base/json.h"
#include "base/worker.h"
#include "events/event_marks.h"
#include "events/event_paths.h"
#include "events/recycle_record.h"
#include "photos/photo_names.h"
#include "platform/app_paths/app_paths.h"

#include <QFileInfo>
#include <QRandomGenerator>

using namespace std::chrono_literals;

namespace {

// The booth's saved settings lie under these names. With another name load() would start without
// what was stored under the old one.
const QString eventsKey = "kio_events", activeKey = "kio_active_event", startedKey = "kio_active_event_chosen",
              deletedKey = "kio_deleted_events", pendingKey = "pho_activity_setup_pending",
              changedKey = "kio_changed_events";

void log(const QString &line) { qInfo().noquote() << "[EventService]" << line; }

// Examples that an earlier release put into every list.
bool isSeed(const Event &event) { return event.id == "evt-001" || event.id == "evt-002" || event.id == "evt-003"; }

// The same for all events that other booths have made.
QString markOfBooth(const QList<Event> &events) {
    for (const Event &event : events)
        if (!event.folderMark.isEmpty()) return event.folderMark;
    // Three digits of base 36, from "_100" to "_ZZZ", as the upper bound is excluded.
    return "_" + QString::number(QRandomGenerator::global()->bounded(36 * 36, 36 * 36 * 36), 36).toUpper();
}

void stamp(Event &event) { event.updatedAt = nextStamp(event, QDateTime::currentMSecsSinceEpoch()); }

} // namespace

EventService::EventService(PreferencesStore &preferences, QString dataFolder)
    : preferences_(preferences), dataFolder_(std::move(dataFolder)) {
    // The timer runs once, ten seconds after the first count that isn't saved yet, and setCount()
    // starts it again when needed.
    countsTimer_.setSingleShot(true);
    countsTimer_.setInterval(10s);
    connect(&countsTimer_, &QTimer::timeout, this, [this] {
        async::detach(this, writeCounts(), [](const Problem &problem) { log("计数保存失败: " + problem.logged()); });
    });
}

QCoro::Task<> EventService::load() {
    return loading_.run([this] { return loadNow(); });
}

// Builds the state aside and puts it into `state_` in one step, after the worker is done. Paths
// corrected on the way are not saved here; the next write takes them along.
QCoro::Task<> EventService::loadNow() {
    co_await preferences_.load();
    State state;
    state.activeEventId = preferences_.readText(activeKey).value_or(QString());
    state.startedAt = QDateTime::fromString(preferences_.readText(startedKey).value_or(QString()), Qt::ISODateWithMs);
    state.deleted = deletedFromLines(preferences_.readTextList(deletedKey).value_or(QStringList()));
    state.changed = changedFromLines(preferences_.readTextList(changedKey).value_or(QStringList()));
    state.setupPending = preferences_.readTextList(pendingKey).value_or(QStringList());

    const QStringList records = preferences_.readTextList(eventsKey).value_or(QStringList());
    // The worker gets copies of all it needs, since it runs beside the thread that owns this
    // object.
    const auto read = [state, records, dataFolder = dataFolder_]() mutable {
        for (const QString &record : records) {
            const auto object = json::parseObject(record.toUtf8());
            // A record that can't be parsed or has no id is kept word for word, and
            // toPreferences() writes it back with the others.
            if (auto event = object ? eventFromJson(*object) : std::nullopt; event && !event->id.isEmpty())
                state.events << *event;
            else
                state.unreadable << record;
        }
        state.events.removeIf(isSeed);
        for (Event &event : state.events)
            if (followMovedFolders(event, dataFolder)) log("迁移事件「" + event.name + "」→ " + event.negativeFolder);
        return state;
    };
    auto reading = async::inWorker(read);
    state_ = co_await reading;

    if (!problem().isEmpty()) log("⚠️ " + problem());
    // An active id whose event isn't in the list would point to nothing, so it is dropped, in
    // memory until the next write.
    const bool isActiveKnown = state_.activeEventId.isEmpty() || activeEvent();
    if (!isActiveKnown) state_.activeEventId.clear();
    log(QStringLiteral("load() 完成，共 %1 个事件").arg(state_.events.size()));
    emit changed();
    emit activeEventChanged();
}

// Tells the gravest trouble first and no more than one: changes that can't be saved, then a
// damaged settings file, then single records that can't be read.
QString EventService::problem() const {
    if (!preferences_.problem().isEmpty())
        return "设置无法保存：" + preferences_.problem() + "。本次的修改在退出后丢失，请联系技术支持";
    if (!preferences_.damagedFile().isEmpty()) return "设置和活动列表已损坏，已恢复默认；原文件已保留，请联系技术支持";
    const qsizetype count = state_.unreadable.size();
    return count == 0 ? QString() : QStringLiteral("%1 条活动记录已损坏，无法显示，内容原样保留").arg(count);
}

const Event *EventService::find(const QString &eventId) const {
    for (const Event &event : state_.events)
        if (event.id == eventId) return &event;
    return nullptr;
}

// Starts from the current time and counts up while an event has that id: if evt-1723690000000 is
// taken, it gives evt-1723690000001.
QString EventService::freeId() const {
    QString id;
    for (qint64 time = QDateTime::currentMSecsSinceEpoch(); id.isEmpty() || find(id); ++time)
        id = QStringLiteral("evt-%1").arg(time);
    return id;
}

// Nothing means that the event is unknown; an empty path means that it is known but has no folder.
std::optional<QString> EventService::compositeFolderOf(const QString &eventId) const {
    const Event *const event = find(eventId);
    return event ? std::optional(::compositeFolderOf(*event)) : std::nullopt;
}

QStringList EventService::compositeFolders() const {
    QStringList folders;
    for (const Event &event : state_.events)
        if (const QString folder = ::compositeFolderOf(event); !folder.isEmpty()) folders << folder;
    return folders;
}

QString EventService::folderMarkOf(const QString &eventId) const {
    const Event *const event = find(eventId);
    return event ? event->folderMark : QString();
}

// The prints are compared too, because an event may keep its negatives elsewhere and still have
// its prints where this folder's would go.
static bool isUsedByOthers(const QString &negativeFolder, const Event &event, const QList<Event> &others) {
    const QString prints = compositeFolderOf({.negativeFolder = negativeFolder});
    return std::any_of(others.begin(), others.end(), [&](const Event &other) {
        return other.id != event.id && (other.negativeFolder == negativeFolder || other.compositeFolder == prints);
    });
}

// Where the event has none. Two weddings of one name don't share them: whoever hands over one's photos, or deletes
// them, would take the other's too. What lies there already may be a deleted event's.
void EventService::giveFolders(Event &event, const QList<Event> &others) const {
    if (event.negativeFolder.isEmpty()) {
        const QString folder = defaultNegativeFolder(dataFolder_, event.name);
        const QString prints = ::compositeFolderOf({.negativeFolder = folder});
        // Either sign shows that the event has used the folder before, so that finding it on the
        // disk doesn't count against it.
        const bool isOwn =
            event.compositeFolder == prints || QFileInfo::exists(prints + "/" + sha256Hex(event.id)); // its prints
        const bool isTaken =
            isUsedByOthers(folder, event, others) || (!isOwn && QFileInfo::exists(QFileInfo(folder).path()));
        // A second "Wedding" gets "Wedding_evt_1723690000000", the hyphen of its id being replaced
        // like other signs. The name is cut to 20 characters first, so that the later cut of the
        // whole leaves room for the id.
        event.negativeFolder =
            isTaken ? defaultNegativeFolder(dataFolder_, event.name.left(20) + "_" + event.id) : folder;
    }
    // Comes last, because the path for the prints is derived from the folder for the negatives
    // chosen above.
    if (event.compositeFolder.isEmpty()) event.compositeFolder = ::compositeFolderOf(event);
}

// An event that was deleted before its first photo left no trace in its folders: another one may have them now.
void EventService::giveFoldersBack(Event &event, const QList<Event> &others) const {
    // A folder outside the data folder was chosen by somebody and stays, even if another event
    // uses it too.
    const bool isUsual = event.negativeFolder.startsWith(dataFolder_ + "/");
    if (isUsual && event.shotCount == 0 && isUsedByOthers(event.negativeFolder, event, others)) {
        event.negativeFolder.clear();
        event.compositeFolder.clear();
    }
    giveFolders(event, others);
}

// Fills in what the wish leaves open and returns the event as it was saved. Status and counts
// start afresh whatever the wish says. `created` is filled by the edit through a reference, which
// holds because this coroutine waits for the change to end.
QCoro::Task<Event> EventService::create(Event wish) {
    Event created;
    const auto add = [this, wish, &created](State &state) {
        Event event = wish;
        const QDateTime now = QDateTime::currentDateTime();
        if (event.id.isEmpty()) event.id = freeId();
        event.createdAt = now;
        stamp(event);
        // A typed start gives the date if there is none; without either it is now.
        if (!event.date.isValid()) event.date = event.start.value_or(now);
        event.status = EventStatus::Upcoming;
        event.shotCount = event.printedCount = 0;
        giveFolders(event, state.events);
        // The first template is the active one unless another was chosen; with no templates it
        // stays empty.
        if (event.activeTemplateId.isEmpty()) event.activeTemplateId = event.templateIds.value(0);
        state.events.prepend(event);
        created = event;
    };
    auto adding = change(add);
    co_await adding;
    log("事件已创建: " + created.name + " (" + created.id + ")");
    co_return created;
}

// Runs the caller's function on the event and then puts back what it must not decide: the id and
// the time of change. Folders that it has emptied are given anew. Throws if the event isn't in the
// list.
QCoro::Task<> EventService::edit(QString eventId, std::function<void(Event &)> applyEdit) {
    const auto apply = [this, eventId, applyEdit](State &state) {
        Event &event = getForChange(state, eventId);
        const auto before = event.updatedAt;
        applyEdit(event);
        event.id = eventId;
        giveFolders(event, state.events);
        // The new time must be later than the event's last one, not than something that the
        // caller's function has written there.
        event.updatedAt = before;
        stamp(event);
        // An adopted event waits for its setup at this booth; the first edit counts as that.
        state.setupPending.removeAll(eventId);
    };
    return change(apply);
}

// Makes the event the active one and starts it, also if it was ended before. The event that was
// active until now keeps its status; whoever wants it ended calls setStatus().
QCoro::Task<> EventService::activate(QString eventId) {
    const auto start = [eventId](State &state) {
        Event &event = getForChange(state, eventId);
        event.status = EventStatus::Ongoing;
        stamp(event);
        // The same time as the change itself, so that lastStatus() can tell which booth started or
        // ended the event last.
        event.statusAt = event.updatedAt;
        state.activeEventId = eventId;
        state.startedAt = QDateTime::currentDateTime();
    };
    return change(start);
}

QCoro::Task<> EventService::setStatus(QString eventId, EventStatus status) {
    const auto set = [eventId, status](State &state) {
        // Leaves the copy untouched, so changeNow() finds no difference: nothing is written, and
        // the event gets no new time.
        if (get(state, eventId).status == status) return;
        Event &event = getForChange(state, eventId);
        event.status = status;
        stamp(event);
        event.statusAt = event.updatedAt;
        // An event that has ended can't stay the active one. The other way round, setting it to
        // ongoing doesn't make it active; activate() does that.
        if (state.activeEventId == eventId && status != EventStatus::Ongoing) state.activeEventId.clear();
    };
    return change(set);
}

// Records that the negatives have moved. Folders are this booth's own matter, so the event gets no
// new time and no note for the others. `from` is compared with the expanded path and must be
// expanded too.
QCoro::Task<> EventService::moveNegatives(QString eventId, QString from, QString to) {
    const auto move = [eventId, from, to](State &state) {
        Event &event = get(state, eventId);
        if (expandHome(event.negativeFolder) != from) return; // the operator has chosen another one meanwhile
        // Written down before the negatives change: an empty path for the prints is derived from
        // theirs and would move along, away from the prints that exist.
        event.compositeFolder = ::compositeFolderOf(event);
        event.negativeFolder = to;
    };
    return change(move);
}

QCoro::Task<> EventService::remove(QString eventId) {
    const auto remove = [eventId](State &state) {
        Event event = get(state, eventId);
        // The stamp gives the deletion a time after the event's last change, even if the clock is
        // behind: changed at 500 and deleted at 400 makes 501. With an earlier time the event
        // would outlive its deletion in mergeEvents().
        stamp(event);
        state.events.removeIf([&](const Event &other) { return other.id == eventId; });
        state.deleted[eventId] = *event.updatedAt;
        state.changed.remove(eventId);
        if (state.activeEventId == eventId) state.activeEventId.clear();
    };
    auto removing = change(remove);
    co_await removing;
    // Sent for a deletion asked for at this booth, once it is saved. changeNow() sends
    // eventDeleted for those that came by a merge as well.
    emit deletedHere(eventId);
}

QCoro::Task<> EventService::restore(Event event) {
    const auto restore = [this, event](State &state) {
        // The mark of the deletion is what allows a return. If it has gone, somebody else was
        // quicker, and a second copy of the event must not get into the list.
        if (!state.deleted.contains(event.id)) throw Problem("活动已经恢复");
        state.events.prepend(event);
        // The time is counted on from the deletion: a mark of 900 gives at least 901, which is
        // what makes the return win on booths that have the mark.
        state.events.first().updatedAt = state.deleted.take(event.id);
        stamp(state.events.first());
        giveFoldersBack(state.events.first(), state.events);
    };
    return change(restore);
}

// Takes in an event that this booth lacks. It gets no new time, as nothing about it has changed,
// and one that was deleted here stays deleted.
QCoro::Task<> EventService::adopt(Event event) {
    bool isNew = false;
    const auto add = [this, event, &isNew](State &state) {
        isNew = !find(event.id) && !state.deleted.contains(event.id);
        if (!isNew) return;
        state.events.prepend(event);
        giveFolders(state.events.first(), state.events);
        state.setupPending << event.id;
    };
    auto adding = change(add);
    co_await adding;
    if (isNew) log("已恢复云端活动 " + event.id + "，等待本机摄影师修图与打印配置");
}

// Joins the other booths' list with this one. The result says whether there is news: events or
// deletions that differ from before, or an event that lives on although the others have deleted
// it. A change in the notes of what they know is none.
QCoro::Task<bool> EventService::merge(SharedEvents others) {
    bool isNews = false;
    auto reading = readDeleted(others);
    const QList<Event> returning = co_await reading;
    const auto merge = [this, others, returning, &isNews](State &state) {
        const EventList own{state.events, state.deleted, state.changed};
        EventList all = own;
        // It may have been restored while the bin was read; then the list has it already. The mark
        // stays for now: mergeEvents() weighs it against their word and removes one of the two.
        for (const Event &event : returning)
            if (state.deleted.contains(event.id)) all.events << event;
        const EventList merged = mergeEvents(all, others);
        isNews = merged.events != own.events || merged.deleted != own.deleted ||
                 std::any_of(merged.events.begin(), merged.events.end(), [&](const Event &event) {
                     return others.deleted.contains(event.id); // they must hear that it lives
                 });
        if (merged == own) return;
        state.events = merged.events;
        state.deleted = merged.deleted;
        state.changed = merged.changed;
        for (Event &event : state.events) {
            // find() still looks into the list from before the merge, so it knows neither new
            // events nor returning ones. Both need folders that no other event has taken.
            if (!find(event.id)) giveFoldersBack(event, state.events);
            // One that was deleted here before is left out, so its mark doesn't change. The first
            // new event may draw a mark at random; the next ones find it in the list and take the
            // same.
            if (!find(event.id) && !own.deleted.contains(event.id)) event.folderMark = markOfBooth(state.events);
            const bool isRunning = event.id == state.activeEventId && event.status == EventStatus::Upcoming;
            if (!isRunning) continue; // somebody has edited it who hadn't heard of its start
            // Noted before the status is set back, so that a later merge can tell this booth's
            // start from what the others know, which is an upcoming event.
            state.changed[event.id] = knownElsewhere(event);
            event.status = EventStatus::Ongoing;
            // The time of the real start, not of this merge. Otherwise an end that was said
            // between the two would lose against a start that is older.
            event.statusAt = find(event.id)->statusAt;
            stamp(event);
        }
        std::stable_sort(state.events.begin(), state.events.end(), isLaterEvent);
        const auto active = std::find_if(state.events.begin(), state.events.end(),
                                         [&](const Event &event) { return event.id == state.activeEventId; });
        // The active event may have been deleted or ended elsewhere. Then none is active.
        if (active == state.events.end() || active->status != EventStatus::Ongoing) state.activeEventId.clear();
    };
    auto merging = change(merge);
    co_await merging;
    co_return isNews;
}

// Call it with the events just as they were told to the others. Each becomes what they know; if
// the event here is still the same, there is nothing left to tell and its note goes.
QCoro::Task<> EventService::noteTold(QList<Event> events) {
    const auto note = [this, events](State &state) {
        for (const Event &event : events) {
            const auto known = state.changed.find(event.id);
            if (known == state.changed.end()) continue;
            *known = knownElsewhere(event);
            const Event *const present = find(event.id); // it may have changed while they were told
            if (present && *known == knownElsewhere(*present)) state.changed.erase(known);
        }
    };
    return change(note);
}

// Events that were deleted here and are newer there: the bin knows their folders and welcome texts.
QCoro::Task<QList<Event>> EventService::readDeleted(SharedEvents others) {
    co_await load();
    QStringList ids;
    for (const QJsonObject &event : others.events) {
        const QString id = event["eventId"].toString();
        // JSON keeps numbers as doubles, which hold milliseconds since the epoch exactly. An event
        // no newer than its deletion needs no look into the bin, since mergeEvents() would drop it
        // again.
        if (state_.deleted.contains(id) && event["updatedAt"].toDouble() > double(state_.deleted[id])) ids << id;
    }
    if (ids.isEmpty()) co_return {};
    const auto read = [ids, bin = recycleBinFolder(dataFolder_)] {
        QList<Event> events;
        for (const QString &id : ids) {
            const QList<RecycleRecord> records = readRecycleRecords(bin, id);
            if (!records.isEmpty()) events << records.first().event;
        }
        return events;
    };
    auto reading = async::inWorker(read);
    co_return co_await reading;
}

// For edits that other booths must hear of; get() is for the rest. Call it before anything in the
// event changes, or the note would hold the new content.
Event &EventService::getForChange(State &state, const QString &eventId) {
    Event &event = get(state, eventId);
    // An older note stays: told at 100, then edited at 200 and at 300, the others still know the
    // event as of 100.
    if (!state.changed.contains(eventId)) state.changed[eventId] = knownElsewhere(event);
    return event;
}

Event &EventService::get(State &state, const QString &eventId) {
    for (Event &event : state.events)
        if (event.id == eventId) return event;
    throw Problem("活动不存在或已删除");
}

// Waits for load(), since an edit of the empty state from before would write it over the saved
// list. Edits and counts both go through `changes_`: if one began while another was being written,
// its older copy would undo the other's work.
QCoro::Task<> EventService::change(std::function<void(State &)> edit) {
    co_await load();
    auto changing = changes_.run([this, edit] { return changeNow(edit); });
    co_await changing;
}

QCoro::Task<> EventService::changeNow(std::function<void(State &)> edit) {
    State state = state_;
    edit(state);
    // Counts in `state_` win over those in the copy, so an edit can't change them for an event
    // that is already in the list.
    keepCounts(state.events);
    if (state == state_) co_return;
    auto keeping = keepDeleted(state);
    co_await keeping;
    auto writing = write(state);
    co_await writing;
    keepCounts(state.events); // photos were taken meanwhile
    const State before = std::exchange(state_, state);
    // The old state with the new notes: if that is all that differs, no page has to draw anything
    // anew.
    State known = before;
    known.changed = state.changed;
    if (state == known) co_return; // others have heard, which changes nothing here
    emit changed();
    if (state.activeEventId != before.activeEventId) emit activeEventChanged();
    // These compare the old list with the new marks and the new list with the old marks, so they
    // also find what a merge has deleted or brought back.
    for (const Event &event : before.events)
        if (state.deleted.contains(event.id)) emit eventDeleted(event.id);
    for (const Event &event : state.events)
        if (before.deleted.contains(event.id)) emit eventReturned(event.id);
}

// No event leaves the list, here or by another booth's word, before the recycle bin has its record.
QCoro::Task<> EventService::keepDeleted(State next) {
    QList<RecycleRecord> records;
    // `state_` still has the events that `next` has lost, with their folders, counts and welcome
    // texts.
    for (const Event &event : state_.events)
        if (next.deleted.contains(event.id)) records << RecycleRecord{event, false, next.deleted[event.id]};
    if (records.isEmpty()) co_return;
    const auto keep = [records, bin = recycleBinFolder(dataFolder_)]() mutable {
        for (RecycleRecord &record : records)
            writeRecycleRecord(bin, record);
    };
    auto keeping = async::inWorker(keep);
    co_await keeping;
}

QCoro::Task<> EventService::write(State state) {
    auto saving = preferences_.writeAll(toPreferences(state));
    const bool isSaved = co_await saving;
    if (!isSaved) throw Problem("活动保存失败，请检查磁盘空间");
}

PreferencesStore::Changes EventService::toPreferences(const State &state) {
    QStringList records;
    for (const Event &event : state.events)
        records << QString::fromUtf8(json::compact(toJson(event)));
    PreferencesStore::Changes changes{{eventsKey, records + state.unreadable},
                                      {pendingKey, state.setupPending},
                                      {deletedKey, toLines(state.deleted)},
                                      {changedKey, toLines(state.changed)}};
    changes[activeKey] = state.activeEventId.isEmpty() ? std::nullopt : std::optional<Preference>(state.activeEventId);
    changes[startedKey] = state.startedAt.toString(Qt::ISODateWithMs);
    return changes;
}

// An unknown id counts nothing, as when the event was deleted before its photo came.
void EventService::countShot(const QString &eventId) {
    if (const Event *event = find(eventId)) setCount(eventId, &Event::shotCount, event->shotCount + 1);
}

void EventService::setShotCounts(const QHash<QString, qint64> &counts) {
    for (auto count = counts.begin(); count != counts.end(); ++count)
        setCount(count.key(), &Event::shotCount, *count);
}

void EventService::setPrintedCount(const QString &eventId, qint64 count) {
    setCount(eventId, &Event::printedCount, count);
}

QCoro::Task<> EventService::saveCounts() {
    // A timer that isn't running has no count waiting, so nothing is written.
    if (!countsTimer_.isActive()) co_return;
    countsTimer_.stop();
    co_await writeCounts();
}

QCoro::Task<> EventService::writeCounts() {
    // Reads `state_` when its turn comes, not when it was called, and so writes the newest counts
    // with the whole list.
    return changes_.run([this] { return write(state_); });
}

// Changes `state_` at once without a new time for the event, since counts aren't shared with other
// booths. A count that is the same causes neither a write nor a signal.
void EventService::setCount(const QString &eventId, qint64 Event::*counter, qint64 count) {
    for (Event &event : state_.events) {
        if (event.id != eventId || event.*counter == count) continue;
        event.*counter = count;
        // A running timer isn't started again. Otherwise a photo every few seconds would put off
        // the saving for the whole party.
        if (!countsTimer_.isActive()) countsTimer_.start();
        emit countsChanged(eventId);
    }
}

// Carries the latest counts into a copy of the list that was made earlier. If a photo raises a
// count from 7 to 8 while the copy with 7 is being written, the copy gets 8 before it replaces
// `state_`. Events that `state_` doesn't have, such as restored ones, keep their own counts.
void EventService::keepCounts(QList<Event> &events) const {
    QHash<QString, const Event *> present; // a booth has thousands after years
    for (const Event &event : state_.events)
        present.insert(event.id, &event);
    for (Event &event : events)
        if (const Event *counted = present.value(event.id)) {
            event.shotCount = counted->shotCount;
            event.printedCount = counted->printedCount;
        }
}
