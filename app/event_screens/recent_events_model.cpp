/*
 * Turns the service's events into the five latest rows with their ages, and leads from a row into
 * its session. Rows are built anew whenever events() is read, and both signals of EventService are
 * passed on as changed, so a shown age is as old as the last read. Going on activates the event
 * first and opens the page only after that.
 */
#include "event_screens/recent_events_model.h"

#include "core/still_here.h"

#include <QPointer>

// The day is filled in either way. ageKey stays empty for a date to come or one seven days old or
// more. Units are tried from the largest: 1500 minutes give 1500 / 1440 = 1 day, 90 give 1 hour.
void setAge(RecentEvent &row, const QDateTime &date, const QDateTime &now) {
    const qint64 minutes = date.secsTo(now) / 60;
    row.day = date.toString("yyyy.MM.dd");
    // The first test is needed because a date 30 seconds ahead divides to 0 minutes and would pass
    // as now.
    if (date > now || minutes >= 7 * 24 * 60) return;
    const std::tuple<const char *, qint64, qint64> units[] = {
        {"time_days_ago", 24 * 60, minutes}, {"time_hours_ago", 60, minutes}, {"time_minutes_ago", 1, minutes}};
    row.ageKey = "time_now";
    for (const auto &[key, length, age] : units)
        if (age >= length) {
            row.ageKey = key;
            row.age = age / length;
            return;
        }
}

RecentEventsModel::RecentEventsModel(const EventEditorModel::Services &services, Navigator &navigator)
    : services_(services), navigator_(navigator) {
    connect(&services_.events, &EventService::changed, this, &RecentEventsModel::changed);
    connect(&services_.events, &EventService::countsChanged, this, &RecentEventsModel::changed);
}

QList<RecentEvent> RecentEventsModel::events() const {
    QList<Event> latest = services_.events.events();
    std::stable_sort(latest.begin(), latest.end(), isLaterEvent);
    QList<RecentEvent> rows;
    for (const Event &event : latest.mid(0, 5)) {
        RecentEvent row{event.id, event.name, event.shotCount, event.printedCount};
        setAge(row, event.date, QDateTime::currentDateTime());
        rows << row;
    }
    return rows;
}

void RecentEventsModel::goOn(const QString &eventId) {
    if (std::exchange(isStarting_, true)) return; // a second tap would open a second page for guests
    // A failure frees isStarting_ here, a success in goOnNow; otherwise no further tap would do
    // anything.
    async::detach(this, goOnNow(eventId), [this](const Problem &problem) {
        isStarting_ = false;
        services_.notices.problem(services_.locale.text("event_not_started", {{"reason", problem.text()}}));
    });
}

QCoro::Task<> RecentEventsModel::goOnNow(QString eventId) {
    const QPointer<RecentEventsModel> self = this;
    const auto isHere = stillHere(navigator_);
    co_await services_.events.activate(eventId);
    if (!self) co_return;
    isStarting_ = false;
    // The operator may have gone to another page during the wait and must not be pulled away from
    // it.
    if (isHere()) navigator_.openRoute("/session-flow");
}
