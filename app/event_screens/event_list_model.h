#pragma once

#include "core/navigator.h"
#include "event_screens/event_editing.h"
#include "event_screens/recycle_bin_model.h"
#include "printing/printer_profile_service.h"
#include "ui/steady_rows.h"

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

// What EventListPage shows and does. Its rows are the events that pass the filter and the search, in the service's
// order.
class EventListModel : public SteadyRows {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int total READ total NOTIFY changed)
    Q_PROPERTY(int shown READ shown NOTIFY changed)
    Q_PROPERTY(QList<EventFilter> filters READ filters NOTIFY changed)
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY changed)
    Q_PROPERTY(QString filter READ filter NOTIFY changed) // the key of the chosen one
    Q_PROPERTY(QStringList problems READ problems NOTIFY changed)
    Q_PROPERTY(EventEditing *editing READ editing CONSTANT)
    Q_PROPERTY(RecycleBinModel *bin READ bin CONSTANT)

public:
    struct Services {
        EventEditorModel::Services editor;
        EventFolders &folders;
        RecycleBin &bin;
        PrinterProfileService &printers;
        Navigator &navigator;
        std::function<void(const QString &eventId)> showCode = [](const QString &) {}; // of its album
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
    EventEditing *editing() { return &editing_; }
    EventEditorModel *editor() const { return editing_.editor(); } // while one is open
    RecycleBinModel *bin() { return &bin_; }
    Q_INVOKABLE bool isListed(const QString &eventId) const { return events_.find(eventId); }

    Q_INVOKABLE void setFilter(const QString &statusKey); // "all", or a status
    Q_INVOKABLE void clearFilters();

    Q_INVOKABLE void edit(const QString &eventId); // empty: a new event
    Q_INVOKABLE void back() { services_.navigator.replaceRoute(Navigator::startPage); }
    Q_INVOKABLE void openSchedule() { services_.navigator.openRoute("/schedule"); }
    Q_INVOKABLE void remove(const QString &eventId, bool movesFiles);
    Q_INVOKABLE void showCode(const QString &eventId) { services_.showCode(eventId); }
    Q_INVOKABLE void start(const QString &eventId); // and gives the booth to the guests
    // Whether the event ends with it, which is asked before.
    Q_INVOKABLE static bool isEnd(const QString &statusKey);
    Q_INVOKABLE void setStatus(const QString &eventId, const QString &statusKey);

signals:
    void changed();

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
    EventEditing editing_;
    RecycleBinModel bin_;
};
