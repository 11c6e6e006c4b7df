#pragma once

#include "events/event_service.h"
#include "print_screens/print_desk.h"
#include "printing/printed_photo.h"

#include <QAbstractListModel>
#include <QTimer>
#include <QtQml/qqmlregistration.h>

// A photo with all its prints.
struct PhotoRecord {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString recordKey MEMBER recordKey) // of the print that can be made again; empty: none
    Q_PROPERTY(QString number MEMBER number)
    Q_PROPERTY(QString total MEMBER total)
    Q_PROPERTY(QString latest MEMBER latest)
    Q_PROPERTY(QStringList prints MEMBER prints)
    Q_PROPERTY(QUrl picture MEMBER picture) // empty: it is gone
    Q_PROPERTY(QUrl thumbnail MEMBER thumbnail)
    Q_PROPERTY(bool ordering MEMBER ordering)
    Q_PROPERTY(bool ticked MEMBER ticked)

public:
    QString recordKey, number, total, latest;
    QStringList prints;
    QUrl picture, thumbnail;
    bool ordering = false, ticked = false;
};

// What PrintRecordsSection shows and does: every print of the booth, event by event. The rows are the events, those
// with the newest prints first.
class PrintRecordsModel : public QAbstractListModel {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the print centre")
    Q_PROPERTY(QStringList events MEMBER eventNames_ NOTIFY eventsChanged) // all, for the filter
    Q_PROPERTY(int filter READ filter WRITE setFilter NOTIFY changed)      // 0: all events
    Q_PROPERTY(bool hasMore READ hasMore NOTIFY changed)
    Q_PROPERTY(bool anyOpen READ isAnyOpen NOTIFY changed)
    Q_PROPERTY(int ticked READ ticked NOTIFY changed) // photos to print again together
    Q_PROPERTY(bool exporting MEMBER exporting_ NOTIFY changed)

public:
    enum Role { EventId = Qt::UserRole, Name, Counts, Printers, Before, IsOpen, Photos, PhotoCount };

    PrintRecordsModel(const PrintDesk &desk, EventService &events);

    int filter() const { return filter_; }
    void setFilter(int filter);
    QString eventId() const { return eventIds_.value(filter_ - 1); } // that passes the filter; empty: all
    int ticked() const { return int(ticked_.size()); }
    bool isAnyOpen() const { return !open_.isEmpty(); }
    bool hasMore() const { return shown().size() > visible_; }

    void setShown(bool shown); // what changes while they are not on the screen is read when they are again

    Q_INVOKABLE void showMore();
    Q_INVOKABLE void setAllOpen(bool open);
    Q_INVOKABLE void toggle(const QString &eventId);
    Q_INVOKABLE void showMorePhotos(const QString &eventId);
    Q_INVOKABLE void reprint(const QString &recordKey, int copies);
    Q_INVOKABLE void tick(const QString &recordKey);
    Q_INVOKABLE void reprintTicked(int copies);
    Q_INVOKABLE void exportAll(const QString &folder) { exportTables(folder, shown()); } // that pass the filter
    Q_INVOKABLE void exportEvent(const QString &folder, const QString &eventId) { exportTables(folder, {eventId}); }

    int rowCount(const QModelIndex & = {}) const override { return int(rows_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

signals:
    void changed();
    void eventsChanged();

private:
    struct Row {
        QString id, name, counts, printers;
        int before = 0, photoCount = 0;
        QList<PhotoRecord> photos; // while it is open
        std::vector<PrintJobRef> jobs;
        int shots = 0;
    };
    void listEvents();
    QStringList shown() const; // the events that pass the filter
    void fillRows();
    bool hasRowsOf(const QStringList &eventIds) const;
    void refreshRows(); // where jobs have changed
    QStringList namesOfEvents() const;
    int shotsOf(const QString &eventId) const;
    void exportTables(const QString &folder, const QStringList &events);
    Row rowOf(const QString &eventId) const;
    PhotoRecord recordOf(const PrintedPhoto &photo) const;
    QCoro::Task<> reprintNow(QString recordKey, int copies);
    QCoro::Task<> exportNow(QString folder, QStringList events);

    QString stateOf(const PrintJob &job) const;
    QString printerOf(const PrintJob &job) const;
    QString describe(const PrintJob &job) const;

    const PrintDesk desk_;
    PrinterService &service_;
    EventService &eventService_;
    QStringList eventIds_, eventNames_;
    std::vector<Row> rows_;
    QHash<QString, int> open_; // how many photos are shown of it
    QSet<QString> ordering_;   // photos, by their keys
    QStringList ticked_;       // the same, in the order in which they will print
    int filter_ = 0, visible_ = 10;
    bool exporting_ = false, isShown_ = true, isBehind_ = false;
    QTimer sorting_;
};
