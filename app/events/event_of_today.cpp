#include "events/event_of_today.h"

using namespace std::chrono_literals;

namespace {

const QString ending = QStringLiteral(" 活动");
constexpr qint64 longestBreak = 4 * 60 * 60; // of a party, in seconds: they go past midnight

QString nameFor(const QDate &day) { return day.toString("yyyy-MM-dd") + ending; }

// Of an event that the booth made. Whoever gives it another name has made it an event of their own.
std::optional<QDate> dayOf(const Event &event) {
    const QDate day = QDate::fromString(event.name.chopped(std::min(event.name.size(), ending.size())), "yyyy-MM-dd");
    return day.isValid() && event.name == nameFor(day) ? std::optional(day) : std::nullopt;
}

// In the night it is still the evening before.
QDate eveningOf(const QDateTime &time) { return time.addSecs(-longestBreak).date(); }

bool hasCome(const Event &event) {
    const QDateTime now = QDateTime::currentDateTime(), start = scheduleTime(event);
    return start <= now || start.date() <= eveningOf(now);
}

// As a studio's, which goes on for months.
bool isOpenEnded(const Event &event) { return !dayOf(event) && !scheduleEnd(event) && hasCome(event); }

QDateTime expectedEnd(const Event &event) {
    return scheduleEnd(event).value_or(scheduleTime(event).addSecs(longestBreak));
}

// One booth can serve both when they follow each other: halfway between them, the next one's guests are expected.
bool isNearer(const Event &event, const Event &other) {
    const auto distance = [now = QDateTime::currentDateTime()](const Event &event) {
        return std::max({qint64(0), now.secsTo(scheduleTime(event)), expectedEnd(event).secsTo(now)});
    };
    const bool doFollow = expectedEnd(event) <= scheduleTime(other) || expectedEnd(other) <= scheduleTime(event);
    return doFollow && distance(event) < distance(other);
}

// What comes to an event after a long break is no party: somebody imports the last one's photos, or retouches them.
QDateTime endOfParty(const QDate &lastDay, const QDateTime &begin, QList<QDateTime> photos) {
    std::sort(photos.begin(), photos.end());
    QDateTime end = begin;
    for (const QDateTime &time : photos)
        if (time.date() <= lastDay || end.secsTo(time) <= longestBreak) end = std::max(end, time);
    return end;
}

} // namespace

QCoro::Task<EventManifest> EventOfToday::find() {
    return finding_.run([this] { return findNow(); });
}

QCoro::Task<> EventOfToday::renew() {
    co_await events_.load();
    if (events_.activeEvent() || plannedForNow().size() == 1) co_await find();
}

QCoro::Task<QString> EventOfToday::lookUp() {
    co_await events_.load();
    if (events_.events().isEmpty()) co_return QString(); // the page opens at once
    const QFuture<EventManifest> looking = async::Shared<EventManifest>(present()).future();
    if (!looking.isFinished()) {
        QTimer patience;
        patience.start(1s);
        auto waiting = async::endsOrFires(looking, patience);
        co_await waiting;
    }
    if (looking.isFinished() && looking.resultCount() > 0) co_return looking.result().eventId;
    const QList<Event> planned = plannedForNow(); // a disk that sleeps has had no guests for long
    if (planned.size() == 1) co_return planned.first().id;
    const Event *const active = events_.activeEvent();
    co_return active ? active->id : QString();
}

QCoro::Task<bool> EventOfToday::openForOperator() {
    co_await events_.load();
    const QList<Event> planned = plannedForNow();
    const Event *const active = events_.activeEvent();
    if (planned.isEmpty() || (active && (isChosen(*active) || planned.contains(*active)))) co_return true;
    if (planned.size() > 1 || (active && isOpenEnded(*active) && isShared_())) co_return false;
    const QString id = planned.first().id;
    co_await events_.activate(id);
    co_return true;
}

QCoro::Task<EventManifest> EventOfToday::findForGuests() {
    try {
        auto finding = find();
        co_return co_await finding;
    } catch (const std::exception &error) {
        if (!unsaved_) throw;
        qWarning().noquote() << "[SessionFolder] ⚠️ 活动无法保存，照片先存入其文件夹:"
                             << error.what();
    }
    co_return EventManifest(*unsaved_);
}

QCoro::Task<EventManifest> EventOfToday::findNow() {
    co_await events_.load();
    const QString before = activeId();
    const EventManifest next = co_await present();
    if (activeId() != before) co_return co_await findNow(); // somebody was quicker than the disk
    if (next.eventId == before) co_return next;
    unsaved_ = next;
    if (!events_.find(next.eventId)) {
        const Event wish{.id = next.eventId, .name = next.eventName, .date = QDateTime::currentDateTime()};
        auto creating = events_.create(wish);
        co_await creating;
    }
    co_await events_.activate(next.eventId);
    unsaved_.reset();
    co_await endEarlier();
    qWarning().noquote() << "[SessionFolder] ⚠️ 无激活事件 → 自动创建/激活「" + next.eventName +
                                "」(" + next.eventId + ")";
    co_return next;
}

QCoro::Task<EventManifest> EventOfToday::present() {
    co_await events_.load();
    if (const Event *const active = events_.activeEvent()) {
        const Event event = *active;
        auto asking = goesOn(event);
        const bool isOn = co_await asking;
        if (isOn) co_return EventManifest{event.id, event.name};
    }
    const QList<Event> planned = plannedForNow();
    if (planned.size() == 1) co_return EventManifest{planned.first().id, planned.first().name};
    co_return co_await ownOfToday();
}

QCoro::Task<bool> EventOfToday::goesOn(Event event) {
    const std::optional<QDate> day = dayOf(event);
    const QList<Event> planned = plannedForNow();
    if (isChosen(event) || planned.contains(event)) co_return true;
    const bool isForLater = !day && !hasCome(event); // the operator has only made it today
    if (isForLater || (day && !isOurs_(event.id))) co_return false;
    const bool isForNow = !day || *day >= QDate::currentDate();
    if (isForNow && (planned.isEmpty() || (isOpenEnded(event) && isShared_()))) co_return true;
    auto asking = isPartyOn(event);
    co_return co_await asking;
}

// A day's own he chooses for that day, and one with an end until that has passed.
bool EventOfToday::isChosen(const Event &event) const {
    const QDateTime &chosen = events_.chosenAt();
    if (event.id != activeId() || !chosen.isValid()) return false;
    const std::optional<QDateTime> end = scheduleEnd(event);
    if (end && chosen < *end && end->secsTo(QDateTime::currentDateTime()) > longestBreak) return false;
    return !dayOf(event) || (eveningOf(chosen) >= QDate::currentDate() && isOurs_(event.id));
}

QList<Event> EventOfToday::plannedForNow() const {
    const QDateTime earlier = QDateTime::currentDateTime().addSecs(-longestBreak);
    QList<Event> planned;
    for (const Event &event : events_.events()) {
        const std::optional<QDateTime> end = scheduleEnd(event);
        const bool isPast = end ? *end < earlier : scheduleTime(event).date() < earlier.date();
        const bool isKnown = isOurs_(event.id) && !events_.isSetupPending(event.id); // else its time isn't, either
        if (hasCome(event) && !isPast && isOpen(event.status) && isKnown && !dayOf(event)) planned << event;
    }
    if (isShared_()) return planned; // another booth may have come for one of them
    const QList<Event> all = planned;
    planned.removeIf([&](const Event &event) {
        return std::any_of(all.begin(), all.end(), [&](const Event &other) { return isNearer(other, event); });
    });
    return planned;
}

// Its folder lies here. One of that name without a folder is that of another party, at another booth of the store. And
// one that the list doesn't have got its photos while the disk of the list was full.
QCoro::Task<EventManifest> EventOfToday::ownOfToday() {
    const QString name = nameFor(QDate::currentDate());
    auto looking = folders_.eventsNamed(name);
    QStringList ids = co_await looking;
    if (unsaved_ && unsaved_->eventName == name) ids << unsaved_->eventId;
    for (const QString &id : std::as_const(ids)) {
        const Event *const event = events_.find(id);
        const bool isFree = event ? event->name == name && isOpen(event->status) : !events_.isDeleted(id);
        if (isFree && isOurs_(id)) co_return EventManifest{id, name};
    }
    co_return EventManifest{events_.freeId(), name};
}

QString EventOfToday::activeId() const {
    const Event *const active = events_.activeEvent();
    return active ? active->id : QString();
}

// An end counts at every booth, and a party that goes past midnight at another one must not end by this one's word. The
// day after, none has guests of it any more.
QCoro::Task<> EventOfToday::endEarlier() {
    const QDate last = QDate::currentDate().addDays(isShared_() ? -2 : -1);
    const QList<Event> events = events_.events();
    for (const Event &event : events) {
        const auto day = event.status == EventStatus::Ongoing ? dayOf(event) : std::nullopt;
        if (!day || *day > last || !isOurs_(event.id)) continue;
        auto asking = isPartyOn(event);
        const bool isOn = co_await asking;
        if (isOn || !events_.find(event.id)) continue;
        auto ending = events_.setStatus(event.id, EventStatus::Completed);
        co_await ending;
    }
}

// Also when the party goes on at another booth: its prints are known here, and its photos where both use one disk.
QCoro::Task<bool> EventOfToday::isPartyOn(Event event) {
    const QDateTime chosen = event.id == activeId() ? events_.chosenAt() : QDateTime();
    const QDate planned =
        isOpenEnded(event) ? QDate::currentDate() : scheduleEnd(event).value_or(scheduleTime(event)).date();
    const QDate lastDay = std::max(dayOf(event).value_or(planned), eveningOf(chosen));
    auto looking = folders_.batchTimesOf(event.id);
    const std::optional<QList<QDateTime>> photos = co_await looking;
    if (!photos) co_return true; // a disk doesn't answer
    const QDateTime end = endOfParty(lastDay, std::max(event.createdAt, chosen), *photos + prints_(event.id));
    co_return end.secsTo(QDateTime::currentDateTime()) <= longestBreak;
}
