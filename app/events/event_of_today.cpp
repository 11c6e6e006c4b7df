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

QCoro::Task<> EventOfToday::openForGuests() {
    const QFuture<bool> opening = async::Shared<bool>(open(Guest)).future();
    if (opening.isFinished()) co_return;
    QTimer patience;
    patience.start(1s);
    auto waiting = async::endsOrFires(opening, patience);
    co_await waiting;
}

QCoro::Task<bool> EventOfToday::open(Asker asker) {
    const std::optional<Event> event = co_await present(asker);
    if (!event) co_return plannedForNow().size() < 2;
    if (!isActive(event->id)) co_await events_.activate(event->id);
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
    const std::optional<Event> known = co_await present(Guest);
    if (known && isActive(known->id)) co_return EventManifest{known->id, known->name};
    if (known) {
        unsaved_ = {known->id, known->name};
    } else {
        unsaved_ = co_await newDay();
        const Event wish{.id = unsaved_->eventId, .name = unsaved_->eventName, .date = QDateTime::currentDateTime()};
        auto creating = events_.create(wish);
        co_await creating;
    }
    const EventManifest next = *unsaved_;
    co_await events_.activate(next.eventId);
    unsaved_.reset();
    co_await endEarlier();
    qWarning().noquote() << "[SessionFolder] ⚠️ 无激活事件 → 自动创建/激活「" + next.eventName +
                                "」(" + next.eventId + ")";
    co_return next;
}

// Nothing where the day's own has yet to be made, or the operator has to choose.
QCoro::Task<std::optional<Event>> EventOfToday::present(Asker asker) {
    co_await events_.load();
    const QList<Event> planned = plannedForNow();
    const bool isPlanned = asker == Operator ? !planned.isEmpty() : planned.size() == 1;
    const Event *const active = events_.activeEvent();
    if (active && (!dayOf(*active) || isOurs_(active->id))) {
        const Event event = *active;
        if (planned.contains(event)) co_return event;
        const bool isAhead = scheduleTime(event) > QDateTime::currentDateTime(); // it was only made today
        const bool givesWay = isPlanned && !events_.chosenAt().isValid() && (asker == Operator || isAhead);
        if (!givesWay) {
            auto asking = isOver(event, isPlanned);
            const bool isEventOver = co_await asking;
            if (!isActive(event.id)) co_return co_await present(asker); // somebody was quicker than the disk
            if (!isEventOver) co_return event;
        }
    }
    if (isPlanned) co_return planned.size() == 1 ? std::optional(planned.first()) : std::nullopt;
    const QString name = nameFor(QDate::currentDate());
    for (const Event &event : events_.events())
        if (event.name == name && isOpen(event.status) && isOurs_(event.id)) co_return event;
    co_return std::nullopt;
}

// Until a party's longest break after midnight it is still the evening before.
QList<Event> EventOfToday::plannedForNow() const {
    const QDateTime now = QDateTime::currentDateTime();
    const QDateTime earlier = now.addSecs(-longestBreak);
    QList<Event> planned;
    for (const Event &event : events_.events()) {
        const QDateTime start = scheduleTime(event);
        const std::optional<QDateTime> end = scheduleEnd(event);
        const bool isDue = start <= now || start.date() <= earlier.date();
        const bool isPast = end ? *end < earlier : start.date() < earlier.date();
        const bool isKnown = isOurs_(event.id) && !events_.isSetupPending(event.id); // else its time isn't, either
        if (isDue && !isPast && isOpen(event.status) && isKnown && !dayOf(event)) planned << event;
    }
    return planned;
}

// The booth may have been started anew since guests' photos went there.
QCoro::Task<EventManifest> EventOfToday::newDay() {
    const QString name = nameFor(QDate::currentDate());
    if (unsaved_ && unsaved_->eventName == name && !events_.find(unsaved_->eventId)) co_return EventManifest(*unsaved_);
    auto looking = folders_.eventsNamed(name);
    const QStringList ids = co_await looking;
    for (const QString &id : ids)
        if (!events_.find(id) && !events_.isDeleted(id) && isOurs_(id)) co_return EventManifest{id, name};
    co_return EventManifest{events_.freeId(), name};
}

bool EventOfToday::isActive(const QString &eventId) const {
    const Event *const active = events_.activeEvent();
    return active && active->id == eventId;
}

// An end counts at every booth, and a party that goes past midnight at another one must not end by this one's word. The
// day after, none has guests of it any more.
QCoro::Task<> EventOfToday::endEarlier() {
    const QDate last = QDate::currentDate().addDays(isShared_() ? -2 : -1);
    const QList<Event> events = events_.events();
    for (const Event &event : events) {
        const auto day = event.status == EventStatus::Ongoing ? dayOf(event) : std::nullopt;
        if (!day || *day > last || !isOurs_(event.id)) continue;
        auto asking = isOver(event, false);
        const bool isEventOver = co_await asking;
        if (!isEventOver || !events_.find(event.id)) continue;
        auto ending = events_.setStatus(event.id, EventStatus::Completed);
        co_await ending;
    }
}

// Also when the party goes on at another booth: its prints are known here, and its photos where both use one disk.
// An operator who goes on with an earlier day's event gives it another day; in the night it is still the evening's.
QCoro::Task<bool> EventOfToday::isOver(Event event, bool isOtherPlanned) {
    const auto day = dayOf(event);
    const QDateTime chosen = isActive(event.id) ? events_.chosenAt() : QDateTime();
    const QDate planned = scheduleEnd(event).value_or(scheduleTime(event)).date();
    const QDate lastDay = std::max(day.value_or(planned), chosen.addSecs(-longestBreak).date());
    const bool isMeant = chosen.isValid() || !isOtherPlanned;
    if (isMeant && (!day || lastDay >= QDate::currentDate())) co_return false;
    auto looking = folders_.batchTimesOf(event.id);
    const std::optional<QList<QDateTime>> photos = co_await looking;
    if (!photos) co_return false; // a disk doesn't answer
    const QDateTime end = endOfParty(lastDay, std::max(event.createdAt, chosen), *photos + prints_(event.id));
    co_return end.secsTo(QDateTime::currentDateTime()) > longestBreak;
}
