/*
 * Sorts events into days and months by their scheduleTime() and adds up their money, so that later
 * questions are mere lookups; a day or month without events gives an empty result. It also lays
 * out the cells of a month's page.
 */
#include "event_screens/event_calendar.h"

double contractAmount(const Event &event) {
    return event.depositAmount.value_or(0) + event.finalPaymentAmount.value_or(0);
}

double pendingAmount(const Event &event) { return event.pendingAmount.value_or(0); }

EventCalendar::EventCalendar(const QList<Event> &events) : events_(events) {
    for (qsizetype place = 0; place < events_.size(); ++place) {
        const Event &event = events_[place];
        const QDate day = scheduleTime(event).date();
        // Places rather than copies: they index events_, whose order must therefore stay as it is.
        days_[day] << place;
        Month &month = months_[{day.year(), day.month()}];
        month.events << place;
        month.contract += contractAmount(event);
        month.pending += pendingAmount(event);
    }
}

EventCalendar::Month EventCalendar::year(int year) const {
    Month sum;
    for (int number = 1; number <= 12; ++number) {
        const Month month = this->month(year, number);
        sum.events += month.events;
        sum.contract += month.contract;
        sum.pending += month.pending;
    }
    return sum;
}

QList<QDate> monthPage(int year, int month) {
    const QDate first(year, month, 1);
    // dayOfWeek() counts Monday as 1 and Sunday as 7, so % 7 gives the number of cells before the
    // 1st. A month of 31 days that begins on a Saturday has 6 of them and needs (6 + 31 + 6) / 7 *
    // 7 = 42 cells.
    const int before = first.dayOfWeek() % 7;
    const int cells = (before + first.daysInMonth() + 6) / 7 * 7;
    QList<QDate> page;
    for (int cell = 0; cell < cells; ++cell)
        page << QDate(year, month, cell - before + 1); // invalid outside
    return page;
}
