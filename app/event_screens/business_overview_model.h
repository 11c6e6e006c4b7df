#pragma once

#include "core/navigator.h"
#include "event_screens/event_calendar.h"
#include "events/event_service.h"

#include <QtQml/qqmlregistration.h>

// The money of one month. Amounts are texts as the page shows them: stars while they are hidden.
struct MonthAccount {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(int count MEMBER count)
    Q_PROPERTY(QString contract MEMBER contract)
    Q_PROPERTY(QString received MEMBER received)
    Q_PROPERTY(QString pending MEMBER pending)
    Q_PROPERTY(QString change MEMBER change) // of what was received, against the month before
    Q_PROPERTY(bool isLess MEMBER isLess)

public:
    int count = 0;
    QString contract, received, pending, change;
    bool isLess = false;
    bool operator==(const MonthAccount &) const = default;
};

struct EventAccount {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString time MEMBER time)
    Q_PROPERTY(QString contract MEMBER contract)
    Q_PROPERTY(QString pending MEMBER pending)
    Q_PROPERTY(bool isPending MEMBER isPending)
    Q_PROPERTY(int equipment MEMBER equipment)

public:
    QString name, time, contract, pending;
    bool isPending = false;
    int equipment = 0;
    bool operator==(const EventAccount &) const = default;
};

// What BusinessOverviewPage shows: the events' money by month and year. Amounts are hidden until somebody asks for
// them, since guests stand around.
class BusinessOverviewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool yearView READ isYearView WRITE setYearView NOTIFY changed)
    Q_PROPERTY(int year READ year NOTIFY changed)
    Q_PROPERTY(int month READ month NOTIFY changed)
    Q_PROPERTY(bool showsAmounts READ showsAmounts WRITE showAmounts NOTIFY changed)
    Q_PROPERTY(MonthAccount sum MEMBER sum_ NOTIFY changed) // of the shown year or month
    Q_PROPERTY(QList<MonthAccount> months MEMBER months_ NOTIFY changed)
    Q_PROPERTY(QList<EventAccount> events MEMBER rows_ NOTIFY changed) // of the shown month

public:
    BusinessOverviewModel(EventService &events, Navigator &navigator);

    bool isYearView() const { return isYearView_; }
    void setYearView(bool yearView);
    int year() const { return year_; }
    static int month() { return QDate::currentDate().month(); } // always the present one
    bool showsAmounts() const { return showsAmounts_; }
    void showAmounts(bool show);
    Q_INVOKABLE void back() { navigator_.replaceRoute("/events"); }
    Q_INVOKABLE void step(int years);

signals:
    void changed();

private:
    void read();
    void update();
    QString text(double amount) const;
    MonthAccount accountOf(const EventCalendar::Month &month, double before) const;

    EventService &events_;
    Navigator &navigator_;
    EventCalendar calendar_;
    int year_ = QDate::currentDate().year();
    bool isYearView_ = true, showsAmounts_ = false;
    MonthAccount sum_;
    QList<MonthAccount> months_;
    QList<EventAccount> rows_;
};
