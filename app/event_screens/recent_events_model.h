#pragma once

#include "core/navigator.h"
#include "event_screens/event_editing.h"

// A row of the workbench's table. The time is a text's key with a number, or a date.
struct RecentEvent {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(qint64 shots MEMBER shots)
    Q_PROPERTY(qint64 prints MEMBER prints)
    Q_PROPERTY(QString ageKey MEMBER ageKey)
    Q_PROPERTY(qint64 age MEMBER age)
    Q_PROPERTY(QString day MEMBER day)

public:
    QString id, name;
    qint64 shots = 0, prints = 0;
    QString ageKey;
    qint64 age = 0;
    QString day;
};

// How long ago an event was, for `RecentEvent`.
void setAge(RecentEvent &row, const QDateTime &date, const QDateTime &now);

// The workbench's events: the latest ones to go on with, and a new one.
class RecentEventsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<RecentEvent> events READ events NOTIFY changed)
    Q_PROPERTY(EventEditing *editing READ editing CONSTANT)

public:
    RecentEventsModel(const EventEditorModel::Services &services, Navigator &navigator);

    QList<RecentEvent> events() const;
    EventEditing *editing() { return &editing_; }
    Q_INVOKABLE void showAll() { navigator_.openRoute("/events"); }
    Q_INVOKABLE void goOn(const QString &eventId); // with its guests' photos
    Q_INVOKABLE void createEvent() { editing_.open(nullptr); }

signals:
    void changed();

private:
    QCoro::Task<> goOnNow(QString eventId);

    const EventEditorModel::Services services_;
    Navigator &navigator_;
    EventEditing editing_{services_};
    bool isStarting_ = false;
};
