#include "events/whose_guests.h"

namespace {

const QString ending = QStringLiteral(" 活动");
constexpr qint64 longestBreak = 4 * 60 * 60; // of a party, in seconds: they go past midnight
constexpr qint64 busyBreak = 60 * 60;        // between guests who surely are of one party

} // namespace

QDate eveningOf(const QDateTime &time) { return time.addSecs(-longestBreak).date(); }

QString nameForDay(const QDate &day) { return day.toString("yyyy-MM-dd") + ending; }

std::optional<QDate> dayOf(const Event &event) {
    const QDate day = QDate::fromString(event.name.chopped(std::min(event.name.size(), ending.size())), "yyyy-MM-dd");
    return day.isValid() && event.name == nameForDay(day) ? std::optional(day) : std::nullopt;
}

QDateTime lastsUntil(const Event &event, const QDateTime &lastGuests) {
    return std::max(expectedEnd(event), lastGuests).addSecs(longestBreak);
}

WhoseGuests::WhoseGuests(const Booth &booth) : booth_(booth) {
    for (const Event &event : booth.events) {
        const bool isActive = event.id == booth.activeId && (!dayOf(event) || booth.isKnown(event));
        if (isActive) active_ = &event;
        if (claims(event)) claims_ << &event;
    }
}

const Event *WhoseGuests::event() const {
    if (isChosen()) return active_;
    QList<const Event *> events = nearest();
    const auto isOnlyPlannedLast = [&] { // in a store with several booths
        const bool isLater = scheduleTime(*active_) > booth_.now && distanceOf(*active_) > distanceOf(*events.first());
        return isLater && mayBeElsewhere(*active_);
    };
    if (events.contains(active_) && !isOnlyPlannedLast()) return active_;
    if (events.size() > 1) events.removeIf([](const Event *event) { return event->shotCount == 0; });
    return events.size() == 1 ? events.first() : nullptr;
}

bool WhoseGuests::isChosen() const {
    const QDateTime &chosen = booth_.chosenAt, &now = booth_.now;
    if (!active_ || !chosen.isValid() || eveningOf(chosen) != eveningOf(now)) return false;
    const QDateTime end = endOf(*active_);
    if (chosen < end && hasCome(*active_)) return now <= end;
    const QDateTime lately = hasCome(*active_) ? chosen : std::max(chosen, lastOf(*active_));
    // Under a wrong date, its guests are known by their coming. A few, and then none, were a trial.
    const auto isOnBeside = [&](const QDateTime &begin) {
        const bool isTrial = lately < begin && chosen.secsTo(lately) < std::min(busyBreak, lately.secsTo(now));
        return !hasCome(*active_) && isRecent(lately, busyBreak) && !isTrial;
    };
    const auto isNext = [&](const Event *other) { // halfway, or after an hour beside one that is on
        const QDateTime begin = scheduleTime(*other);
        if (mayBeElsewhere(*other) && isOnBeside(begin)) return false;
        if (begin > chosen) return now.secsTo(begin) < lately.secsTo(now);
        return !mayBeElsewhere(*other) && now <= endOf(*other) && !isRecent(lately, busyBreak);
    };
    return std::none_of(claims_.begin(), claims_.end(), isNext);
}

QList<const Event *> WhoseGuests::planned() const {
    Booth booth = booth_;
    booth.activeId.clear();
    booth.lastId.clear();
    return WhoseGuests(booth).nearest();
}

bool WhoseGuests::hasGuests(const Event &event) const { return isRecent(lastOf(event), busyBreak); }

bool WhoseGuests::isStillHere(const Event &event) const {
    const QDateTime last = lastOf(event), begin = scheduleTime(event);
    // Later, its last guests may have been those of the next one at this booth.
    if (const auto end = scheduleEnd(event)) return hasGuests(event) && end->secsTo(booth_.now) <= 2 * 60 * 60;
    const bool hadOneEvening = last.isValid() && begin.daysTo(last) <= 1; // a studio's goes on for months
    return isRecent(last, longestBreak) || (!dayOf(event) && begin.daysTo(booth_.now) > 7 && !hadOneEvening);
}

bool WhoseGuests::mayBeElsewhere(const Event &event) const { return booth_.isShared && event.shotCount == 0; }

bool WhoseGuests::claims(const Event &event) const {
    const bool isActive = &event == active_;
    if (!isOpen(event.status) || !hasCome(event)) return false;
    const QDateTime last = lastOf(event), &now = booth_.now;
    if (const auto day = dayOf(event)) {
        const auto isGuests = [&](const QDateTime &print) { // the day after, they are repeats
            return eveningOf(print) <= *day && isRecent(print, longestBreak);
        };
        const QList<QDateTime> &prints = booth_.printsElsewhere;
        const bool isOn = isRecent(last, longestBreak) || std::any_of(prints.begin(), prints.end(), isGuests);
        return isActive && (*day >= now.date() || isOn);
    }
    const bool isOver =
        scheduleEnd(event) ? lastsUntil(event, last) < now : !isActive && scheduleTime(event).date() < eveningOf(now);
    return !isOver && (isActive || booth_.isKnown(event));
}

bool WhoseGuests::hasCome(const Event &event) const {
    const QDateTime begin = scheduleTime(event);
    return begin <= booth_.now || begin.date() <= eveningOf(booth_.now);
}

// Also if the clock was set back since.
bool WhoseGuests::isRecent(const QDateTime &time, qint64 seconds) const {
    return time.isValid() && time.secsTo(booth_.now) <= seconds;
}

QDateTime WhoseGuests::lastOf(const Event &event) const {
    const bool isWrong = booth_.now.secsTo(booth_.lastGuests) > longestBreak; // the clock was
    return event.id == booth_.lastId && !isWrong ? booth_.lastGuests : QDateTime();
}

// Where nobody has given one, the day's own has no more than its guests, and others end when the next one begins here,
// unless the operator has chosen them since.
QDateTime WhoseGuests::endOf(const Event &event, const QDateTime &lastGuests) const {
    if (const auto end = scheduleEnd(event)) return *end;
    const QDateTime begin = scheduleTime(event);
    const QDateTime since = &event == active_ ? std::max(begin, booth_.chosenAt) : begin;
    QDateTime end = std::max(dayOf(event) ? begin : expectedEnd(event), lastGuests);
    for (const Event *other : claims_)
        if (!booth_.isShared && !dayOf(*other) && scheduleTime(*other) > since)
            end = std::min(end, scheduleTime(*other));
    return end;
}

qint64 WhoseGuests::distanceOf(const Event &event) const {
    const qint64 least = dayOf(event) ? 1 : 0; // what is planned comes before the day's own
    return std::max({least, booth_.now.secsTo(scheduleTime(event)), endOf(event, lastOf(event)).secsTo(booth_.now)});
}

// Neither of two at the same time does, until one of them has been over for an hour.
bool WhoseGuests::takesFrom(const Event &event, const Event &other) const {
    const QDateTime end = endOf(event, lastOf(event)), otherEnd = endOf(other, lastOf(other));
    const bool isOver = distanceOf(event) == 0 && otherEnd.secsTo(booth_.now) > busyBreak;
    const bool isApart = end <= scheduleTime(other) || otherEnd <= scheduleTime(event);
    if (!(isApart || isOver || dayOf(other)) || distanceOf(event) >= distanceOf(other)) return false;
    if (dayOf(other) && !mayBeElsewhere(event)) return true; // somebody had ended it by mistake
    return !booth_.isShared || (otherEnd <= booth_.now && !isStillHere(other));
}

// One that has given way takes from none.
QList<const Event *> WhoseGuests::nearest() const {
    QList<const Event *> claims = claims_, events;
    std::stable_sort(claims.begin(), claims.end(), [this](const Event *event, const Event *other) {
        return distanceOf(*event) < distanceOf(*other);
    });
    for (const Event *event : std::as_const(claims)) {
        const auto takes = [&](const Event *nearer) { return takesFrom(*nearer, *event); };
        if (std::none_of(events.begin(), events.end(), takes)) events << event;
    }
    return events;
}
