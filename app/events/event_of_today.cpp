#include "events/event_of_today.h"

QDate boothDay(const QDateTime &time) { return time.date().addDays(time.time().hour() < 6 ? -1 : 0); }

static bool isToday(const QDateTime &time) { return boothDay(time) == boothDay(); }

static QString nameOf(const QDate &day) { return day.toString("yyyy-MM-dd") + " 活动"; }

// Whoever gives it another name has made it an event of their own.
static bool isDaysOwn(const Event &event) { return event.name == nameOf(boothDay(event.date)); }

// One without an end goes on until somebody ends it.
static bool isOver(const Event &event) {
    const std::optional<QDateTime> end = isDaysOwn(event) ? event.date : scheduleEnd(event);
    return end && boothDay(*end) < boothDay();
}

const Event *EventOfToday::current() const {
    const Event *const active = events_.activeEvent();
    return active && isOurs_(active->id) ? active : nullptr;
}

const Event *EventOfToday::event() const {
    const Event *const current = this->current();
    if (current && isToday(events_.startedAt())) return current;
    const bool goesOn = current && !isOver(*current);
    if (goesOn && isShared_() && scheduleTime(*current).daysTo(events_.startedAt()) > 7) return current; // a studio's

    QList<const Event *> planned;
    for (const Event &event : events_.events())
        if (isPlannedForToday(event)) planned << &event;
    if (planned.isEmpty()) return goesOn ? current : nullptr;
    if (isShared_() && planned.size() > 1) return nullptr; // nobody can know for which this booth has come
    // Without a start it may have been yesterday's: see take().
    const auto order = [](const Event *event) {
        return std::tuple(event->shotCount > 0, !event->start, scheduleTime(*event));
    };
    return *std::ranges::min_element(planned, {}, order);
}

bool EventOfToday::isOn(const QString &eventId) const {
    const Event *const present = event();
    return present && present->id == eventId;
}

const Event *EventOfToday::eventOfCards() const {
    const Event *const present = event();
    return present ? present : current();
}

// While an event waits for its setup here, its time isn't known.
bool EventOfToday::isPlannedForToday(const Event &event) const {
    return isOpen(event.status) && isToday(scheduleTime(event)) && !isDaysOwn(event) && isOurs_(event.id) &&
           !events_.isSetupPending(event.id);
}

QCoro::Task<> EventOfToday::follow() {
    co_await events_.load();
    const Event *const next = event();
    if (!next || next == events_.activeEvent()) co_return;
    try {
        co_await events_.activate(next->id);
    } catch (const std::exception &) { // a full disk stops nobody; the next photo tries it again
    }
}

QCoro::Task<> EventOfToday::take(QString newEvent, bool isDayGiven) {
    const Event *const event = events_.find(newEvent), *const party = this->event();
    if (event && !isToday(scheduleTime(*event))) {
        const bool isPartyOn = party && party->start && isToday(*party->start);
        if (isDayGiven || isPartyOn) co_return;
        // It keeps the date that the page has shown, but its guests come now. Without a start it doesn't count as
        // tomorrow's party, which would hold up the next event that is made at the venue.
        auto editing = events_.edit(newEvent, [](Event &event) { event.start.reset(); });
        co_await editing;
    }
    co_await events_.activate(newEvent);
}

QCoro::Task<EventManifest> EventOfToday::find() {
    return finding_.run([this] { return findNow(); });
}

QCoro::Task<EventManifest> EventOfToday::findNow() {
    co_await events_.load();
    EventManifest next;
    if (!event()) next = co_await ownOfToday();
    if (const Event *const present = event()) next = {present->id, present->name}; // somebody was quicker than the disk
    const Event *const active = events_.activeEvent();
    if (active && active->id == next.eventId && isToday(events_.startedAt())) co_return next;
    unsaved_ = next;
    if (!events_.find(next.eventId)) {
        const Event wish{.id = next.eventId, .name = next.eventName, .date = QDateTime::currentDateTime()};
        auto creating = events_.create(wish);
        co_await creating;
    }
    co_await events_.activate(next.eventId);
    co_await endEarlierOwn();
    unsaved_.reset();
    qWarning().noquote() << "[SessionFolder] ⚠️ 无激活事件 → 自动创建/激活「" + next.eventName +
                                "」(" + next.eventId + ")";
    co_return next;
}

QCoro::Task<> EventOfToday::endEarlierOwn() {
    const QList<Event> events = events_.events();
    for (const Event &event : events)
        if (event.status == EventStatus::Ongoing && isDaysOwn(event) && isOver(event) && isOurs_(event.id))
            co_await events_.setStatus(event.id, EventStatus::Completed);
}

// Its folder lies here. One of that name without a folder is that of another party, at another booth of the store. And
// one that the list doesn't have got its photos while the disk of the list was full.
QCoro::Task<EventManifest> EventOfToday::ownOfToday() {
    const QString name = nameOf(boothDay());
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
