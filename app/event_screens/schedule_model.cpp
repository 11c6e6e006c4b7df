/*
 * Prepares the calendar page from the service's events. A change of the events goes through
 * read(), which rebuilds calendar_ and then calls update(); moving to another month or year needs
 * update() alone. That fills days_ for the shown month and months_ for its whole year, whichever
 * view is on, and emits changed. Entries carry event ids, by which details() looks the event up
 * afresh in the service.
 */
#include "event_screens/schedule_model.h"

namespace {

QDate firstOfThisMonth() {
    const QDate today = QDate::currentDate();
    return {today.year(), today.month(), 1};
}

QString wholeYuan(double amount) { return "¥" + QString::number(amount, 'f', 0); }

// Tells a missing amount, "-", from one of zero, "¥0".
QString wholeYuan(std::optional<double> amount) { return amount ? wholeYuan(*amount) : QStringLiteral("-"); }

} // namespace

ScheduleModel::ScheduleModel(EventService &events, Navigator &navigator)
    : events_(events), navigator_(navigator), shown_(firstOfThisMonth()) {
    connect(&events_, &EventService::changed, this, &ScheduleModel::read);
    async::detach(this, events_.load(), [](const Problem &) {}); // the list of events tells
    read();
}

void ScheduleModel::read() {
    calendar_ = EventCalendar(events_.events());
    update();
}

void ScheduleModel::update() {
    const QDate today = QDate::currentDate();
    days_.clear();
    months_.clear();
    for (const QDate &date : monthPage(year(), month())) {
        // monthPage gives invalid dates for cells outside the month; they become day 0 and never
        // equal today.
        ScheduleDay day{date.isValid() ? date.day() : 0, date == today};
        for (qsizetype place : calendar_.on(date))
            day.events << entryOf(place);
        days_ << day;
    }
    for (int number = 1; number <= 12; ++number) {
        const QList<qsizetype> events = calendar_.month(year(), number).events;
        // The count covers all events of the month, though only three are named. isCurrent can
        // hold only while this year is shown.
        ScheduleMonth month{int(events.size()), {}, firstOfThisMonth() == QDate(year(), number, 1)};
        for (qsizetype place : events.mid(0, 3))
            month.names << calendar_.event(place).name;
        months_ << month;
    }
    emit changed();
}

ScheduleEntry ScheduleModel::entryOf(qsizetype place) const {
    const Event &event = calendar_.event(place);
    ScheduleEntry entry;
    entry.event = event.id;
    entry.name = event.name;
    // begin stays empty without a start, while time then shows what scheduleTime gives. An end
    // adds its part: "10:00" becomes "10:00 ~ 18:00".
    entry.begin = event.start ? event.start->toString("HH:mm") : QString();
    entry.time = scheduleTime(event).toString("HH:mm") + (event.end ? event.end->toString(" ~ HH:mm") : QString());
    entry.place = event.location;
    if (contractAmount(event) > 0) entry.amount = wholeYuan(contractAmount(event));
    return entry;
}

void ScheduleModel::setYearView(bool yearView) {
    // Nothing is rebuilt, since update() has filled the lists of both views.
    isYearView_ = yearView;
    emit changed();
}

void ScheduleModel::step(int by) {
    // shown_ is the first of a month, so no step gets clipped; from January 31 one month on would
    // be February 28, and the day would be lost for good.
    shown_ = isYearView_ ? shown_.addYears(by) : shown_.addMonths(by);
    update();
}

void ScheduleModel::showToday() {
    shown_ = firstOfThisMonth();
    update();
}

void ScheduleModel::showMonth(int month) {
    // Expects 1 to 12 and keeps the shown year; choosing a month also leaves the year view.
    shown_ = {year(), month, 1};
    isYearView_ = false;
    update();
}

// An invalid QVariant tells the page that the event has gone since its entry was made.
QVariant ScheduleModel::details(const QString &eventId) const {
    const Event *const present = events_.find(eventId);
    if (!present) return {};
    const Event &event = *present;
    const QString time = "yyyy-MM-dd HH:mm";
    ScheduleDetails details{event.name, event.subtitle};
    // Empty values get no line. The counts of shots and prints are never empty, so they show even
    // as "0".
    const auto add = [&details](const char *icon, const char *key, const QString &value) {
        if (!value.isEmpty()) details.facts << ScheduleFact{icon, key, value};
    };
    add("clock-start", "schedule_begin", scheduleTime(event).toString(time));
    add("clock-end", "schedule_end", event.end ? event.end->toString(time) : QString());
    add("map-marker", "schedule_place", event.location);
    // A fact without an icon is the line between groups. It is added even when a group beside it
    // turned out empty.
    details.facts << ScheduleFact();
    add("camera", "schedule_shots", QString::number(event.shotCount));
    add("printer", "schedule_prints", QString::number(event.printedCount));
    details.facts << ScheduleFact();
    add("briefcase", "schedule_equipment", event.equipmentList.join("、"));
    add("wrench", "schedule_equipment_note", event.equipmentNote);
    add("note-text", "schedule_note", event.note);
    details.facts << ScheduleFact();
    details.deposit = wholeYuan(event.depositAmount);
    details.balance = wholeYuan(event.finalPaymentAmount);
    // pendingAmount() decides whether something is still open; zero or less shows as "-".
    details.pending = pendingAmount(event) > 0 ? wholeYuan(event.pendingAmount) : QStringLiteral("-");
    details.amountNote = event.amountNote;
    return QVariant::fromValue(details);
}
