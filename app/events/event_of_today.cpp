#include "events/event_of_today.h"

namespace {

const QString ending = QStringLiteral(" 活动");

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
    if (events_.activeEvent()) co_await find();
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
    const Event *const active = events_.activeEvent();
    if (active && (!dayOf(*active) || isOurs_(active->id))) {
        const Event event = *active;
        auto asking = isOver(event);
        const bool isEventOver = co_await asking;
        if (!isEventOver) co_return EventManifest{event.id, event.name};
    }
    const QString name = nameFor(QDate::currentDate());
    QString id;
    for (const Event &event : events_.events())
        if (id.isEmpty() && event.name == name && isOurs_(event.id)) id = event.id;
    const bool isNew = id.isEmpty();
    if (isNew && unsaved_ && unsaved_->eventName == name) id = unsaved_->eventId; // guests' photos are there
    if (id.isEmpty()) id = QStringLiteral("evt-%1").arg(QDateTime::currentMSecsSinceEpoch());
    unsaved_ = {id, name};
    if (isNew) {
        const Event wish{.id = id, .name = name, .date = QDateTime::currentDateTime()};
        auto creating = events_.create(wish);
        co_await creating;
    }
    co_await events_.activate(id);
    unsaved_.reset();
    co_await endEarlier();
    qWarning().noquote() << "[SessionFolder] ⚠️ 无激活事件 → 自动创建/激活「" + name + "」(" + id +
                                ")";
    co_return EventManifest{id, name};
}

// An end counts at every booth, and a party that goes past midnight at another one must not end by this one's word. The
// day after, none has guests of it any more.
QCoro::Task<> EventOfToday::endEarlier() {
    const QDate last = QDate::currentDate().addDays(isShared_() ? -2 : -1);
    const QList<Event> events = events_.events();
    for (const Event &event : events) {
        const auto day = event.status == EventStatus::Ongoing ? dayOf(event) : std::nullopt;
        if (!day || *day > last || !isOurs_(event.id)) continue;
        auto asking = isOver(event);
        const bool isEventOver = co_await asking;
        if (!isEventOver || !events_.find(event.id)) continue;
        auto ending = events_.setStatus(event.id, EventStatus::Completed);
        co_await ending;
    }
}

// Also when the party goes on at another booth: its prints are known here, and its photos where both use one disk.
// An operator who goes on with an earlier day's event gives it another day; in the night it is still the evening's.
QCoro::Task<bool> EventOfToday::isOver(Event event) {
    const auto day = dayOf(event);
    const Event *const active = events_.activeEvent();
    const QDateTime chosen = active && active->id == event.id ? events_.chosenAt() : QDateTime();
    if (!day) co_return false;
    const QDate lastDay = std::max(*day, chosen.addSecs(-longestBreak).date());
    if (lastDay >= QDate::currentDate()) co_return false;
    auto looking = folders_.batchTimesOf(event.id);
    const std::optional<QList<QDateTime>> photos = co_await looking;
    if (!photos) co_return false; // a disk doesn't answer
    const QDateTime end = endOfParty(lastDay, std::max(event.createdAt, chosen), *photos + prints_(event.id));
    co_return end.secsTo(QDateTime::currentDateTime()) > longestBreak;
}
