#pragma once

#include "core/navigator.h"
#include "event_screens/event_calendar.h"
#include "events/event_service.h"

#include <QtQml/qqmlregistration.h>

// An event in a day's cell or list.
struct ScheduleEntry {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString event MEMBER event) // its id: places change while a dialog is open
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString begin MEMBER begin) // "10:00"; empty if only its day is known
    Q_PROPERTY(QString time MEMBER time)   // "10:00 ~ 18:00"
    Q_PROPERTY(QString place MEMBER place)
    Q_PROPERTY(QString amount MEMBER amount) // "¥700"; empty for none

public:
    QString event, name, begin, time, place, amount;
    bool operator==(const ScheduleEntry &) const = default;
};

struct ScheduleDay {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(int day MEMBER day) // 0: outside the month
    Q_PROPERTY(bool isToday MEMBER isToday)
    Q_PROPERTY(QList<ScheduleEntry> events MEMBER events)

public:
    int day = 0;
    bool isToday = false;
    QList<ScheduleEntry> events;
    bool operator==(const ScheduleDay &) const = default;
};

struct ScheduleMonth {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(int count MEMBER count)
    Q_PROPERTY(QStringList names MEMBER names) // of the first three events
    Q_PROPERTY(bool isCurrent MEMBER isCurrent)

public:
    int count = 0;
    QStringList names;
    bool isCurrent = false;
    bool operator==(const ScheduleMonth &) const = default;
};

// One line of an event's details.
struct ScheduleFact {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString icon MEMBER icon) // empty: a line between two groups
    Q_PROPERTY(QString key MEMBER key)
    Q_PROPERTY(QString value MEMBER value)

public:
    QString icon, key, value;
    bool operator==(const ScheduleFact &) const = default;
};

struct ScheduleDetails {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString subtitle MEMBER subtitle)
    Q_PROPERTY(QList<ScheduleFact> facts MEMBER facts)
    Q_PROPERTY(QString deposit MEMBER deposit)
    Q_PROPERTY(QString balance MEMBER balance)
    Q_PROPERTY(QString pending MEMBER pending)
    Q_PROPERTY(QString amountNote MEMBER amountNote)

public:
    QString name, subtitle;
    QList<ScheduleFact> facts;
    QString deposit, balance, pending, amountNote;
    bool operator==(const ScheduleDetails &) const = default;
};

// What SchedulePage shows: the events of a month by their days, or those of a year by their months.
class ScheduleModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int total READ total NOTIFY changed)
    Q_PROPERTY(int year READ year NOTIFY changed)
    Q_PROPERTY(int month READ month NOTIFY changed)
    Q_PROPERTY(bool yearView READ isYearView WRITE setYearView NOTIFY changed)
    Q_PROPERTY(QList<ScheduleDay> days MEMBER days_ NOTIFY changed)       // whole weeks from Sunday
    Q_PROPERTY(QList<ScheduleMonth> months MEMBER months_ NOTIFY changed) // of the year

public:
    ScheduleModel(EventService &events, Navigator &navigator);

    int total() const { return int(calendar_.count()); }
    int year() const { return shown_.year(); }
    int month() const { return shown_.month(); }
    bool isYearView() const { return isYearView_; }
    void setYearView(bool yearView);

    Q_INVOKABLE void back() { navigator_.replaceRoute("/events"); }
    Q_INVOKABLE void step(int by); // months, or years in their view
    Q_INVOKABLE void showToday();
    Q_INVOKABLE void showMonth(int month);
    Q_INVOKABLE QVariant details(const QString &eventId) const; // ScheduleDetails; nothing if the event has gone

signals:
    void changed();

private:
    void read();
    void update();
    ScheduleEntry entryOf(qsizetype place) const;

    EventService &events_;
    Navigator &navigator_;
    EventCalendar calendar_;
    QDate shown_; // the first of a month
    bool isYearView_ = false;
    QList<ScheduleDay> days_;
    QList<ScheduleMonth> months_;
};
