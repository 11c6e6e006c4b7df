#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "photos/event_folders.h"

// A booth's day begins at six, as parties go past midnight.
QDate boothDay(const QDateTime &time = QDateTime::currentDateTime());

// Whose guests come to the booth, and so whose photos are taken: those of the event that was started today, until
// somebody ends it or starts another one. Else the first guest starts what is planned for today; of several, one that
// has no photos yet comes first. Else the current event goes on, until the day after its typed end. Without one the
// booth makes the day's own, such as "2027-01-02 活动", which is over the next day.
class EventOfToday {
public:
    EventOfToday(EventService &events, EventFolders &folders) : events_(events), folders_(folders) {}

    // Whether the store has other booths: of several events that it has planned for today, somebody starts this one's.
    using IsShared = std::function<bool()>;
    void setIsShared(IsShared isShared) { isShared_ = std::move(isShared); }

    // Whether an event is of the store that is signed in now. The guests of whoever has signed in since aren't its own.
    using IsOurs = std::function<bool(const QString &eventId)>;
    void setIsOurs(IsOurs isOurs) { isOurs_ = std::move(isOurs); }

    // What every page shows as the present one. It is the active one from its first guest on. Null: the day's own,
    // which may have yet to be made.
    const Event *event() const;
    bool isOn(const QString &eventId) const; // whether it is this one

    // Whose photos a photographer brings: those of the last party also the next morning, until another one is on.
    // Null: they belong to none.
    const Event *eventOfCards() const;

    QCoro::Task<EventManifest> find(); // starts it
    // For photos of a photographer, which start only what is planned: none is made, and yesterday's, whose card is
    // copied the next morning, merely goes on.
    QCoro::Task<> follow();

    // The same for guests, whose photos have a disk of their own: while the list of events takes no new one, they go
    // where it will be.
    QCoro::Task<EventManifest> findForGuests();

    // A new event is the guests' at once, unless somebody has given it another day. The editor proposes tomorrow, and
    // whoever leaves it at that means tomorrow only while a party is on that was planned for today.
    QCoro::Task<> take(QString newEvent, bool isDayGiven);

private:
    const Event *current() const; // the active one, if it is the store's own
    bool isPlannedForToday(const Event &event) const;
    QCoro::Task<EventManifest> findNow();
    QCoro::Task<EventManifest> ownOfToday();
    QCoro::Task<> endEarlierOwn();

    EventService &events_;
    EventFolders &folders_;
    IsShared isShared_ = [] { return false; };
    IsOurs isOurs_ = [](const QString &) { return true; };
    SingleFlight<EventManifest> finding_;
    std::optional<EventManifest> unsaved_; // the next one, while the list can't be written
};
