#pragma once

#include "base/chain.h"
#include "base/once.h"
#include "events/event_merge.h"
#include "photos/known_events.h"
#include "platform/preferences/preferences_store.h"

#include <QMap>
#include <QObject>
#include <QSet>
#include <QTimer>

// The booth's events, and the one that guests are served under. What it shows is on the disk: a change counts only
// when it is saved, and one that can't be saved throws with a message for the operator.
class EventService : public QObject, public KnownEvents {
    Q_OBJECT

public:
    EventService(PreferencesStore &preferences, QString dataFolder);

    // Everybody who asks meanwhile waits for the same reading; after a failure the next call tries anew.
    QCoro::Task<> load() override;

    const QList<Event> &events() const { return state_.events; }
    const Event *find(const QString &eventId) const;
    QString freeId() const; // for an event that is told before it is stored
    const Event *activeEvent() const { return find(state_.activeEventId); }
    bool isDeleted(const QString &eventId) const override { return state_.deleted.contains(eventId); }
    std::optional<QString> compositeFolderOf(const QString &eventId) const override;
    QStringList compositeFolders() const override;
    QString folderMarkOf(const QString &eventId) const override;

    // What the operator must know about the stored events and the settings beside them; empty if all could be read.
    QString problem() const;

    // Events that came from the photographer's cloud and whose settings the operator hasn't confirmed yet.
    bool isSetupPending(const QString &eventId) const { return state_.setupPending.contains(eventId); }

    // Takes the wishes over and adds what every new event gets: id (if none), times and folders.
    QCoro::Task<Event> create(Event wish);

    // Changes the present record, so that counts and whatever else the caller didn't mean to change stay.
    QCoro::Task<> edit(QString eventId, std::function<void(Event &)> applyEdit);

    // The guests' event from now on.
    QCoro::Task<> activate(QString eventId);
    const QDateTime &startedAt() const { return state_.startedAt; } // the active one
    // An event that ends is no longer the guests'; one that is ongoing doesn't become it.
    QCoro::Task<> setStatus(QString eventId, EventStatus status);

    // Takes the event out of the list, also for other booths, once the recycle bin has its record. Its files stay.
    QCoro::Task<> remove(QString eventId);
    // The booth itself keeps the event's negatives elsewhere now; its prints stay. No edit either: it concerns nobody
    // else.
    QCoro::Task<> moveNegatives(QString eventId, QString from, QString to);
    // Brings a deleted event back, newer than its deletion. It isn't the guests' again.
    QCoro::Task<> restore(Event event);
    // Adds one that only the store's cloud knew. Its photographer's photos wait until the operator has seen its
    // settings.
    QCoro::Task<> adopt(Event event);
    // Takes over what is newer elsewhere. True if the others should get this booth's list.
    QCoro::Task<bool> merge(SharedEvents others);
    // The others have these now. What is taken back here afterwards is news to them.
    QCoro::Task<> noteTold(QList<Event> events);
    const QMap<QString, qint64> &deletedEvents() const { return state_.deleted; }

    // Counters follow the files and the print history. They are no edits: another booth's edit stays newer.
    void countShot(const QString &eventId);
    void setShotCounts(const QHash<QString, qint64> &counts);
    void setPrintedCount(const QString &eventId, qint64 count);
    QCoro::Task<> saveCounts(); // the last ones, at the end of the program

signals:
    void changed(); // the list or an event in it, except for its counts
    void countsChanged(const QString &eventId);
    void activeEventChanged();
    void eventDeleted(const QString &eventId); // here or on another booth
    void deletedHere(const QString &eventId);  // the same again, by this booth's operator
    void eventReturned(const QString &eventId);

private:
    struct State {
        QList<Event> events;
        QString activeEventId;
        QDateTime startedAt;
        QMap<QString, qint64> deleted; // with the time, in ms since the epoch
        QMap<QString, KnownElsewhere> changed;
        QStringList setupPending;
        QStringList unreadable; // records that are kept as they are
        bool operator==(const State &) const = default;
    };

    QCoro::Task<> loadNow();
    QCoro::Task<> change(std::function<void(State &)> edit);
    QCoro::Task<> changeNow(std::function<void(State &)> edit);
    QCoro::Task<> keepDeleted(State next);
    QCoro::Task<QList<Event>> readDeleted(SharedEvents others);
    QCoro::Task<> write(State state);
    QCoro::Task<> writeCounts();
    void setCount(const QString &eventId, qint64 Event::*counter, qint64 count);
    void keepCounts(QList<Event> &events) const;
    void giveFolders(Event &event, const QList<Event> &others) const;
    void giveFoldersBack(Event &event, const QList<Event> &others) const;
    static Event &get(State &state, const QString &eventId);
    static Event &getForChange(State &state, const QString &eventId);
    static PreferencesStore::Changes toPreferences(const State &state);

    PreferencesStore &preferences_;
    QString dataFolder_;
    async::Once loading_;
    async::Chain changes_; // two changes at once would each save a list without the other
    State state_;
    QTimer countsTimer_; // counts are saved a little later, and found again from the files after a crash
};
