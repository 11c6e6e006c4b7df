#pragma once

#include "events/event_service.h"
#include "print_screens/print_desk.h"
#include "print_screens/queue/print_job_list.h"

#include <QTimer>
#include <QtQml/qqmlregistration.h>

// The job whose photo is shown large, with what can be done with it now.
struct ShownPrintJob {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString recordKey MEMBER recordKey)
    Q_PROPERTY(QString title MEMBER title)
    Q_PROPERTY(QString heading MEMBER heading) // of its photo, when that is all there is to see
    Q_PROPERTY(QString state MEMBER state)
    Q_PROPERTY(bool good MEMBER good)
    Q_PROPERTY(QString details MEMBER details)
    Q_PROPERTY(QString message MEMBER message) // what is wrong with it
    Q_PROPERTY(QString removal MEMBER removal) // what is asked before it goes
    Q_PROPERTY(QUrl picture MEMBER picture)
    Q_PROPERTY(QUrl thumbnail MEMBER thumbnail)
    Q_PROPERTY(QString reprint MEMBER reprint) // the key of the button's text; empty: no button
    Q_PROPERTY(bool resubmitted MEMBER resubmitted)
    Q_PROPERTY(bool canReprint MEMBER canReprint)
    Q_PROPERTY(bool isWaiting MEMBER isWaiting)
    Q_PROPERTY(bool canCancel MEMBER canCancel)
    Q_PROPERTY(bool canRemove MEMBER canRemove)

public:
    QString recordKey, title, heading, state, details, message, removal, reprint;
    QUrl picture, thumbnail;
    bool good = false, canReprint = false, resubmitted = false, isWaiting = false, canCancel = false, canRemove = false;
};

// What PrintTaskMonitor shows and does: one event's prints in three tabs, ten on a page. An action belongs to the job
// that was touched, whatever moves meanwhile, and a job has one at a time.
class PrintTaskMonitorModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the print centre")
    Q_PROPERTY(QStringList events MEMBER eventNames_ NOTIFY eventsChanged)
    Q_PROPERTY(int eventIndex READ eventIndex WRITE setEventIndex NOTIFY changed)
    Q_PROPERTY(int tab READ tab WRITE setTab NOTIFY changed)
    Q_PROPERTY(QList<int> counts READ counts NOTIFY countsChanged)
    Q_PROPERTY(int page READ page WRITE setPage NOTIFY changed)
    Q_PROPERTY(int pages READ pages NOTIFY changed)
    Q_PROPERTY(QAbstractItemModel *jobs READ jobs CONSTANT)
    Q_PROPERTY(ShownPrintJob shown READ shown NOTIFY changed)
    Q_PROPERTY(
        bool settled READ isSettled NOTIFY changed)   // false just after another job took the place of the shown one
    Q_PROPERTY(int ticked READ ticked NOTIFY changed) // photos
    Q_PROPERTY(bool allTicked READ isAllTicked NOTIFY changed)

public:
    enum Tab { Waiting, Printed, Attention };
    Q_ENUM(Tab)

    PrintTaskMonitorModel(const PrintDesk &desk, EventService &events);

    int eventIndex() const;
    void setEventIndex(int index);
    QString eventId() const { return event_.id; }
    int tab() const { return tab_; }
    void setTab(int tab);
    QList<int> counts() const;
    int page() const { return page_; }
    void setPage(int page);
    int pages() const;
    QAbstractItemModel *jobs() { return &jobs_; }
    ShownPrintJob shown() const;
    bool isSettled() const { return !settling_.isActive(); }
    int ticked() const { return int(tickedPhotos().size()); }
    bool isAllTicked() const {
        return !sorted_[Printed].empty() && ticked_.size() == qsizetype(sorted_[Printed].size());
    }

    Q_INVOKABLE void select(const QString &recordKey);
    Q_INVOKABLE void find(const QString &recordKey); // among the printed ones
    Q_INVOKABLE void tick(const QString &recordKey);
    Q_INVOKABLE void tickAll(bool on); // of the event
    Q_INVOKABLE void reprintTicked(int copies);

    Q_INVOKABLE void reprint(const QString &recordKey);
    Q_INVOKABLE void moveToFront(const QString &recordKey);
    Q_INVOKABLE void moveToBack(const QString &recordKey);
    Q_INVOKABLE void cancel(const QString &recordKey);
    Q_INVOKABLE void remove(const QString &recordKey);

signals:
    void changed();
    void eventsChanged(); // these two cost a page more than the rest
    void countsChanged();

private:
    // Old records have no event's id: those with the same name belong together.
    struct KnownEvent {
        QString id, name;
        bool isLegacy = false;

        bool isSame(const KnownEvent &other) const { return id == other.id && (!id.isEmpty() || name == other.name); }
    };
    using Action = std::function<QCoro::Task<>()>;

    void listEvents();
    QStringList namesOfEvents() const;
    void sortJobs();
    void showPage();
    PrintJobRef job(const QString &recordKey) const;
    std::vector<PrintJobRef> tickedPhotos() const; // a print of each that this booth has printed
    void run(const QString &recordKey, Action action);
    QCoro::Task<> guarded(QString recordKey, Action action);
    QCoro::Task<> cancelNow(QString recordKey);
    QCoro::Task<> removeNow(QString recordKey);

    KnownEvent eventOf(const PrintJob &job) const;
    void describe(const PrintJob &job, ShownPrintJob &shown) const;

    const PrintDesk desk_;
    PrinterService &service_;
    EventService &eventService_;
    NoticeService &notices_;
    PrintJobList jobs_;
    QList<KnownEvent> events_;
    QStringList eventNames_;
    KnownEvent event_;
    bool eventIsChosen_ = false;
    std::array<std::vector<PrintJobRef>, 3> sorted_; // by tab
    int tab_ = Waiting, page_ = 0;
    QString selected_;              // is shown
    std::array<QString, 3> chosen_; // by tab: what somebody has tapped
    QSet<QString> ticked_, busy_;
    QTimer sorting_, settling_;
};
