#pragma once

#include "core/navigator.h"
#include "events/event_of_today.h"

#include <QtQmlIntegration>

// The event that guests are served under, and the way to them.
class CurrentEventModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString name READ name NOTIFY changed) // empty: no event is going on
    Q_PROPERTY(QString date READ date NOTIFY changed)
    Q_PROPERTY(QString place READ place NOTIFY changed)

public:
    CurrentEventModel(EventService &events, EventOfToday &today, Navigator &navigator);

    QString name() const;
    QString date() const;
    QString place() const;

    Q_INVOKABLE void start(); // without any event the operator makes one
    Q_INVOKABLE void openEvents() { navigator_.openRoute("/events"); }

signals:
    void changed();

private:
    EventService &events_;
    EventOfToday &today_;
    Navigator &navigator_;
};
