#pragma once

#include "core/navigator.h"
#include "event_screens/event_editor_model.h"
#include "events/recycle_bin.h"
#include "printing/printer_profile_service.h"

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

// One of an event's templates or printers.
struct EventTag {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString text MEMBER text)
    Q_PROPERTY(bool isMarked MEMBER isMarked) // the usual one

public:
    QString text;
    bool isMarked = false;
};

// A deleted event, as its record tells.
struct RecycledEvent {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString time MEMBER time)
    Q_PROPERTY(bool movesFiles MEMBER movesFiles)
    Q_PROPERTY(QString problem MEMBER problem) // why it can't be restored

public:
    QString name, time;
    bool movesFiles = false;
    QString problem;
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
    Q_PROPERTY(QList<RecycledEvent> recycled READ recycled NOTIFY binOpened)

public:
    struct Services {
        EventEditorModel::Services editor;
        EventFolders &folders;
        RecycleBin &bin;
        PrinterProfileService &printers;
        Navigator &navigator;
    };
    explicit EventListModel(const Services &services);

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
    Q_INVOKABLE void back() { services_.navigator.replaceRoute(Navigator::startPage); }
    Q_INVOKABLE void openSchedule() { services_.navigator.openRoute("/schedule"); }
    Q_INVOKABLE void remove(const QString &eventId, bool movesFiles);
    Q_INVOKABLE void openBin();
    QList<RecycledEvent> recycled() const;
    Q_INVOKABLE void restore(int index);            // of what the bin shows
    Q_INVOKABLE void start(const QString &eventId); // and gives the booth to the guests
    // Whether the event ends with it, which is asked before.
    Q_INVOKABLE static bool isEnd(const QString &statusKey);
    Q_INVOKABLE void setStatus(const QString &eventId, const QString &statusKey);

signals:
    void changed();
    void editorChanged();
    void binOpened();

private:
    void tell(const QString &key, NoticeService::Tone tone, const QVariantMap &values = {});
    struct Row {
        Event event;
        bool isActive = false, isBusy = false;
        bool operator==(const Row &) const = default;
    };
    QCoro::Task<> startNow(QString eventId);
    QCoro::Task<> setStatusNow(QString eventId, EventStatus status);
    QCoro::Task<> removeNow(QString eventId, bool movesFiles);
    QCoro::Task<> readBin();
    QCoro::Task<> restoreNow(RecycleRecord record);
    void update();
    void redraw();
    QList<const Template *> templatesOf(const Event &event) const;
    QVariant designOf(const Event &event) const;
    QList<EventTag> templateTags(const Event &event) const;
    QList<EventTag> printerTags(const Event &event) const;
    bool passes(const Event &event) const;

    const Services services_;
    EventService &events_;
    NoticeService &notices_;
    QList<Row> rows_;
    std::optional<EventStatus> filter_;
    QString query_;
    QSet<QString> busy_; // a change of these runs
    std::unique_ptr<EventEditorModel> editor_;
    QList<RecycleRecord> bin_; // as it was when it was opened
};
