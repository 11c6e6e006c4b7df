#include "events/event_of_today.h"

using namespace std::chrono_literals;

static const QString lastGuestsKey = "events_last_guests";

QCoro::Task<EventManifest> EventOfToday::find() {
    return finding_.run([this] { return findNow(); });
}

QCoro::Task<> EventOfToday::renew() {
    co_await events_.load();
    if (!events_.activeEvent() && !guests().event()) co_return;
    auto finding = find();
    const EventManifest event = co_await finding;
    const Event *const found = events_.find(event.eventId);
    if (found && dayOf(*found)) remember(event); // it goes past midnight with them
}

QCoro::Task<> EventOfToday::follow() {
    co_await events_.load();
    const Event *const next = guests().event();
    if (next && next != events_.activeEvent()) co_await events_.activate(next->id);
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
    co_return activeId();
}

QCoro::Task<bool> EventOfToday::openForOperator() {
    co_await events_.load();
    const WhoseGuests present = guests();
    const QList<const Event *> planned = present.planned();
    const Event *const active = events_.activeEvent();
    const bool isMeant = planned.contains(active) && present.event() == active;
    if (planned.isEmpty() || isMeant || present.isChosen()) co_return true;
    if (planned.size() > 1 || (isShared_() && active && present.isStillHere(*active))) co_return false;
    co_await events_.activate(planned.first()->id);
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
    if (const Event *const event = guests().event()) co_return EventManifest{event->id, event->name};
    co_return co_await ownOfToday();
}

WhoseGuests EventOfToday::guests() const {
    const Event *const active = events_.activeEvent();
    const QStringList last = lastGuests();
    return WhoseGuests({.events = events_.events(),
                        .activeId = activeId(),
                        .chosenAt = events_.chosenAt(),
                        .lastId = last.value(0),
                        .lastGuests = QDateTime::fromString(last.value(1), Qt::ISODate),
                        .printsElsewhere = active && dayOf(*active) ? prints_(active->id) : QList<QDateTime>(),
                        .isShared = isShared_(),
                        .isKnown = [this](const Event &event) { // else its time isn't, either
                            return isOurs_(event.id) && !events_.isSetupPending(event.id);
                        }});
}

// Its folder lies here. One of that name without a folder is that of another party, at another booth of the store. And
// one that the list doesn't have got its photos while the disk of the list was full.
QCoro::Task<EventManifest> EventOfToday::ownOfToday() {
    const QString name = nameForDay(QDate::currentDate());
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
        if (!day || *day > last || !isOurs_(event.id) || !events_.find(event.id)) continue;
        auto ending = events_.setStatus(event.id, EventStatus::Completed);
        co_await ending;
    }
}

const Event *EventOfToday::shown() const {
    const Event *const active = events_.activeEvent();
    const WhoseGuests present = guests();
    const bool isPast = active && !dayOf(*active) && scheduleTime(*active) <= QDateTime::currentDateTime();
    return isPast || present.isActiveOn() || present.isChosen() ? active : nullptr;
}

bool EventOfToday::isSucceeded(const Event &event) const {
    const Event *const here = guests().event();
    const bool isNext = here && !dayOf(*here) && scheduleTime(*here) > scheduleTime(event);
    return isNext && expectedEnd(event) < QDateTime::currentDateTime();
}

const Event *EventOfToday::party() const {
    const WhoseGuests present = guests();
    const Event *const event = present.event();
    return event && !dayOf(*event) && present.hasGuests(*event) ? event : nullptr;
}

const Event *EventOfToday::staying() const {
    const WhoseGuests present = guests();
    const Event *const event = present.event();
    return event && (present.isChosen() || !present.mayBeElsewhere(*event)) ? event : nullptr;
}

QStringList EventOfToday::lastGuests() const {
    return lastGuests_.isEmpty() ? preferences_.readTextList(lastGuestsKey).value_or(QStringList()) : lastGuests_;
}

void EventOfToday::remember(const EventManifest &event) {
    lastGuests_ = {event.eventId, QDateTime::currentDateTime().toString(Qt::ISODate)};
    const auto save = [](PreferencesStore &preferences, QStringList last) -> QCoro::Task<> {
        co_await preferences.writeTextList(lastGuestsKey, last);
    };
    async::detach(&events_, save(preferences_, lastGuests_), [](const Problem &) {}); // it is known until the end
}
