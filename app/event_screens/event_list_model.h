#pragma once

#include "core/navigator.h"
#include "event_screens/event_editor_model.h"
#include "photos/event_folders.h"

#include <QAbstractListModel>

// One of the statuses by which the list can be narrowed, with the number of its events.
struct EventFilter {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString key MEMBER key)
    Q_PROPERTY(int count MEMBER count)
    Q_PROPERTY(bool selected MEMBER selected)

public:
    QString key;
    int count = 0;
    bool selected = false;
};

// What EventListPage shows and does. Its rows are the events that pass the filter and the search, in the service's
// order.
class EventListModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int total READ total NOTIFY changed)
    Q_PROPERTY(int shown READ shown NOTIFY changed)
    Q_PROPERTY(QList<EventFilter> filters READ filters NOTIFY changed)
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY changed)
    Q_PROPERTY(QString filter READ filter NOTIFY changed) // the key of the chosen one
    Q_PROPERTY(QStringList problems READ problems NOTIFY changed)
    Q_PROPERTY(EventEditorModel *editor READ editor NOTIFY editorChanged) // while one is open

public:
    EventListModel(EventService &events, EventFolders &folders, NoticeService &notices, Navigator &navigator);

    int rowCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

    int total() const { return int(events_.events().size()); }
    int shown() const { return int(rows_.size()); }
    QList<EventFilter> filters() const;
    QString query() const { return query_; }
    void setQuery(const QString &query);
    QString filter() const { return filter_ ? eventStatusKey(*filter_) : QStringLiteral("all"); }
    QStringList problems() const;
    EventEditorModel *editor() const { return editor_.get(); }

    Q_INVOKABLE void setFilter(const QString &statusKey); // "all", or a status
    Q_INVOKABLE void clearFilters();

    Q_INVOKABLE void edit(const QString &eventId); // empty: a new event
    Q_INVOKABLE void closeEditor();
    Q_INVOKABLE void start(const QString &eventId); // and gives the booth to the guests
    // Whether the event ends with it, which is asked before.
    Q_INVOKABLE static bool isEnd(const QString &statusKey);
    Q_INVOKABLE void setStatus(const QString &eventId, const QString &statusKey);

signals:
    void changed();
    void editorChanged();

private:
    QCoro::Task<> startNow(QString eventId);
    QCoro::Task<> setStatusNow(QString eventId, EventStatus status);
    void update();
    bool passes(const Event &event) const;

    EventService &events_;
    EventFolders &folders_;
    NoticeService &notices_;
    Navigator &navigator_;
    QList<Event> rows_;
    std::optional<EventStatus> filter_;
    QString query_;
    QSet<QString> busy_; // a change of these runs
    std::unique_ptr<EventEditorModel> editor_;
};
