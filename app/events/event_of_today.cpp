#include "events/event_of_today.h"

using namespace std::chrono_literals;

namespace {

const QString ending = QStringLiteral(" 活动");
constexpr qint64 longestBreak = 4 * 60 * 60; // of a party, in seconds: they go past midnight
constexpr qint64 busyBreak = 60 * 60;        // between guests who surely are of one party
const QString lastGuestsKey = "events_last_guests";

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

// Also if the clock was set a little.
bool isRecent(const QDateTime &time, qint64 seconds) {
    return time.isValid() && std::abs(time.secsTo(QDateTime::currentDateTime())) <= seconds;
}

bool isOpenEnded(const Event &event) { return !dayOf(event) && !scheduleEnd(event) && hasCome(event); }

} // namespace

QCoro::Task<EventManifest> EventOfToday::find() {
    return finding_.run([this] { return findNow(); });
}

QCoro::Task<> EventOfToday::renew() {
    co_await events_.load();
    if (!events_.activeEvent() && plannedForNow().size() != 1) co_return;
    auto finding = find();
    const EventManifest event = co_await finding;
    const Event *const found = events_.find(event.eventId);
    if (found && dayOf(*found)) remember(event); // it goes past midnight with them
}

QCoro::Task<> EventOfToday::follow() {
    co_await events_.load();
    if (plannedForNow().isEmpty()) co_return;
    const QString before = activeId();
    const EventManifest next = co_await present();
    if (next.eventId != before && activeId() == before && events_.find(next.eventId))
        co_await events_.activate(next.eventId);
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
    const Event *const active = served();
    const auto isMeant = [this](const Event &event) { // one that had ended goes on for some guests only
        const bool hasEnded = expectedEnd(event) < QDateTime::currentDateTime();
        return isChosen(event) && (!hasEnded || isRecent(events_.chosenAt(), busyBreak));
    };
    if (planned.isEmpty() || (active && (isMeant(*active) || planned.contains(*active)))) co_return true;
    const bool hasGuests = active && (isStudios(*active) || isOverrun(*active));
    if (planned.size() > 1 || (hasGuests && isShared_())) co_return false;
    const QString id = planned.first().id;
    co_await events_.activate(id);
    co_return true;
}

QCoro::Task<EventManifest> EventOfToday::findForGuests() {
    try {
        auto finding = find();
        const EventManifest event = co_await finding;
        remember(event);
        co_return event;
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
    const Event *const found = served();
    const std::optional<Event> active = found ? std::optional(*found) : std::nullopt;
    const auto manifestOf = [](const Event &event) { return EventManifest{event.id, event.name}; };
    QList<Event> planned = plannedForNow();
    if (active && (isChosen(*active) || planned.contains(*active))) co_return manifestOf(*active);
    const auto isNext = [&](const Event &event) { return isNearer(event, *active); };
    const bool isOn = active && isPartyOn(*active) && std::none_of(planned.begin(), planned.end(), isNext);
    if (isOn) planned.removeIf([&](const Event &event) { return isNearer(*active, event); });
    if (active && planned.isEmpty() && (isOn || goesOn(*active))) co_return manifestOf(*active);
    if (isShared_() && !planned.isEmpty()) { // another booth may have come for them
        auto looking = withPhotosHere(planned);
        const QList<Event> served = co_await looking;
        const bool isStandIn = active && dayOf(*active) && !served.isEmpty(); // since somebody had ended that one
        if (active && !isStandIn && (isOn || isOverrun(*active) || isStudios(*active))) co_return manifestOf(*active);
        if (!served.isEmpty()) planned = served;
    }
    if (planned.size() == 1) co_return manifestOf(planned.first());
    co_return co_await ownOfToday();
}

bool EventOfToday::isChosen(const Event &event) const {
    const QDateTime &chosen = events_.chosenAt(), now = QDateTime::currentDateTime();
    const bool isTonights = chosen.isValid() && eveningOf(chosen) == eveningOf(now);
    if (event.id != activeId() || !isTonights || (dayOf(event) && !isOurs_(event.id))) return false;
    const QDateTime end = expectedEnd(event), since = std::max(chosen, scheduleTime(event));
    if (chosen >= end) return isTakenUpAgain();
    if (now > end) return false;
    if (isShared_() || scheduleEnd(event)) return true;
    const QList<Event> &events = events_.events();
    return std::none_of(events.begin(), events.end(), [&](const Event &other) { // which this booth has come for, too
        return isOpen(other.status) && !dayOf(other) && scheduleTime(other) > since && scheduleTime(other) <= now;
    });
}

// One that had ended goes on for some guests: until halfway to the next one, or for an hour beside one that is on.
bool EventOfToday::isTakenUpAgain() const {
    const QDateTime &chosen = events_.chosenAt(), now = QDateTime::currentDateTime();
    const QList<Event> planned = plannedForNow();
    const bool isOver = std::any_of(planned.begin(), planned.end(), [&](const Event &other) {
        const QDateTime begin = scheduleTime(other);
        if (begin > chosen) return now.secsTo(begin) < chosen.secsTo(now);
        return !isShared_() && now <= expectedEnd(other) && !isRecent(chosen, busyBreak);
    });
    return !isOver;
}

bool EventOfToday::goesOn(const Event &event) const {
    const std::optional<QDate> day = dayOf(event);
    return day ? *day >= QDate::currentDate() && isOurs_(event.id) : isOpenEnded(event);
}

// At another booth, too: its prints are known here. What is printed the day after are repeats.
bool EventOfToday::isPartyOn(const Event &event) const {
    const std::optional<QDate> day = dayOf(event);
    if (!day) return isRecent(lastGuestsOf(event), longestBreak);
    const QList<QDateTime> prints = prints_(event.id);
    const auto isOn = [&](const QDateTime &print) { return eveningOf(print) <= *day && isRecent(print, longestBreak); };
    return isOurs_(event.id) &&
           (isRecent(lastGuestsOf(event), longestBreak) || std::any_of(prints.begin(), prints.end(), isOn));
}

// It takes longer than planned. Later, its last guests may have been those of the next one at this booth.
bool EventOfToday::isOverrun(const Event &event) const {
    const std::optional<QDateTime> end = scheduleEnd(event);
    const bool isLate = end && end->secsTo(QDateTime::currentDateTime()) > 2 * 60 * 60;
    return isRecent(lastGuestsOf(event), end ? busyBreak : longestBreak) && !isLate;
}

// Which goes on for months, unlike a wedding whose end nobody has given.
bool EventOfToday::isStudios(const Event &event) const {
    const QDateTime begin = scheduleTime(event), last = lastGuestsOf(event);
    const bool hadOneEvening = last.isValid() && begin.daysTo(last) <= 1;
    return isOpenEnded(event) && begin.daysTo(QDateTime::currentDateTime()) > 7 && !hadOneEvening;
}

// One booth can serve both when they follow each other: halfway between them, the next one's guests are expected.
bool EventOfToday::isNearer(const Event &event, const Event &other) const {
    const auto endOf = [this](const Event &event, const Event &other) {
        const QDateTime last = lastGuestsOf(event), next = scheduleTime(other);
        if (const auto end = scheduleEnd(event)) return *end;
        const QDateTime usual = dayOf(event) && last.isValid() ? last : std::max(expectedEnd(event), last);
        return scheduleTime(event) < next && !dayOf(other) ? std::min(usual, next) : usual;
    };
    const QDateTime now = QDateTime::currentDateTime(), begin = scheduleTime(event), next = scheduleTime(other);
    const QDateTime end = endOf(event, other), otherEnd = endOf(other, event);
    const auto distance = [&now](const QDateTime &begin, const QDateTime &end) {
        return std::max({qint64(0), now.secsTo(begin), end.secsTo(now)});
    };
    return (end <= next || otherEnd <= begin) && distance(begin, end) < distance(next, otherEnd);
}

QList<Event> EventOfToday::plannedForNow() const {
    const QDateTime now = QDateTime::currentDateTime(), earlier = now.addSecs(-longestBreak);
    QList<Event> planned;
    for (const Event &event : events_.events()) {
        const std::optional<QDateTime> end = scheduleEnd(event);
        const bool isPast = end ? *end < earlier : scheduleTime(event).date() < earlier.date();
        const bool isKnown = isOurs_(event.id) && !events_.isSetupPending(event.id); // else its time isn't, either
        if (hasCome(event) && !isPast && isOpen(event.status) && isKnown && !dayOf(event)) planned << event;
    }
    const QList<Event> all = planned;
    planned.removeIf([&](const Event &event) {
        if (isShared_() && expectedEnd(event) > now) return false; // another booth may have come for one of them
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
        if (!day || *day > last || !isOurs_(event.id) || isPartyOn(event) || !events_.find(event.id)) continue;
        auto ending = events_.setStatus(event.id, EventStatus::Completed);
        co_await ending;
    }
}

QCoro::Task<QList<Event>> EventOfToday::withPhotosHere(QList<Event> events) {
    QList<Event> found;
    for (const Event &event : std::as_const(events)) {
        auto looking = folders_.batchTimesOf(event.id);
        const std::optional<QList<QDateTime>> photos = co_await looking;
        if (photos && !photos->isEmpty()) found << event;
    }
    co_return found;
}

// Mostly the active one. Who plans next month's event in the middle of a party makes that active.
const Event *EventOfToday::served() const {
    const Event *const active = events_.activeEvent(), *const last = events_.find(lastGuests().value(0));
    const bool isForLater = active && !hasCome(*active) && !isChosen(*active);
    return isForLater && last && isOpen(last->status) && isPartyOn(*last) ? last : active;
}

const Event *EventOfToday::shown() const {
    const Event *const event = served();
    if (!event || isChosen(*event)) return event;
    const bool isOver = dayOf(*event) && !goesOn(*event) && !isPartyOn(*event);
    return hasCome(*event) && !isOver ? event : nullptr;
}

const Event *EventOfToday::chosenForTonight(const EventService &events) {
    const Event *const active = events.activeEvent();
    const QDateTime &chosen = events.chosenAt(), now = QDateTime::currentDateTime();
    const bool isTonights = active && hasCome(*active) && chosen.isValid() && eveningOf(chosen) == eveningOf(now);
    return isTonights && now <= expectedEnd(*active) ? active : nullptr;
}

QStringList EventOfToday::lastGuests() const {
    return lastGuests_.isEmpty() ? preferences_.readTextList(lastGuestsKey).value_or(QStringList()) : lastGuests_;
}

QDateTime EventOfToday::lastGuestsOf(const Event &event) const {
    const QStringList last = lastGuests();
    return last.value(0) == event.id ? QDateTime::fromString(last.value(1), Qt::ISODate) : QDateTime();
}

void EventOfToday::remember(const EventManifest &event) {
    lastGuests_ = {event.eventId, QDateTime::currentDateTime().toString(Qt::ISODate)};
    const auto save = [](PreferencesStore &preferences, QStringList last) -> QCoro::Task<> {
        co_await preferences.writeTextList(lastGuestsKey, last);
    };
    async::detach(&events_, save(preferences_, lastGuests_), [](const Problem &) {}); // it is known until the end
}
