#pragma once

#include "events/event.h"

#include <QHash>
#include <QMap>

// All events by the day and the month in which they begin, sorted in one pass. An event that runs past midnight belongs
// to its first day only.
class EventCalendar {
public:
    struct Month {
        QList<qsizetype> events; // their places in the list
        double contract = 0;     // deposit and balance
        double pending = 0;      // still to be paid
        double received() const { return contract - pending; }
    };

    EventCalendar() = default;
    explicit EventCalendar(const QList<Event> &events);

    const Event &event(qsizetype place) const { return events_[place]; }
    qsizetype count() const { return events_.size(); }
    QList<qsizetype> on(QDate day) const { return days_.value(day); }
    Month month(int year, int month) const { return months_.value({year, month}); }
    Month year(int year) const;

private:
    QList<Event> events_;
    QHash<QDate, QList<qsizetype>> days_;
    QMap<std::pair<int, int>, Month> months_;
};

double contractAmount(const Event &event);
double pendingAmount(const Event &event);

// The cells of a month's page, whose weeks begin on Sunday: whole weeks, with an invalid date outside the month.
QList<QDate> monthPage(int year, int month);
