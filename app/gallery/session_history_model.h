/*
 * Lets QML list the events with their sums of shots. Rows and sums come from one copy of the event
 * list, which update() renews when a service reports a change, and a single signal covers all the
 * properties.
 */
#pragma once

#include "core/navigator.h"
#include "events/event_service.h"
#include "templates/template_service.h"

#include <QAbstractListModel>
#include <QtQml/qqmlregistration.h>

// What SessionHistoryPage shows: each event with its photos and prints, and their sums.
class SessionHistoryModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int count READ count NOTIFY changed)
    Q_PROPERTY(bool loading MEMBER isLoading_ NOTIFY changed)
    Q_PROPERTY(QList<qint64> shots READ shots NOTIFY changed) // all, running, completed, cancelled

public:
    SessionHistoryModel(EventService &events, TemplateService &templates, Navigator &navigator);

    int count() const { return int(rows_.size()); }
    // Added up anew on each call; the first number is the sum of the other three.
    QList<qint64> shots() const;

    Q_INVOKABLE void open(const QString &route) { navigator_.replaceRoute(route); }

    int rowCount(const QModelIndex & = {}) const override { return count(); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();

private:
    QCoro::Task<> load();
    void update();

    // Held by reference, so all three must outlive the model.
    EventService &events_;
    TemplateService &templates_;
    Navigator &navigator_;
    QList<Event> rows_;
    // Stays true until load() has both events and templates, even if update() runs earlier.
    bool isLoading_ = true;
};
