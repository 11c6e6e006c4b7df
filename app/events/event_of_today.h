#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "photos/event_folders.h"

// Whose photos are taken or imported now: those of the active event, while it is on. What an operator has chosen he
// ends; what became active otherwise gives way to an event that is planned for now, but never in the middle of a party.
// Then comes the planned one; among several only the operator can choose. Then the day's own, which the booth makes,
// and which ends by itself: the next party's guests must not find the last one's photos. An event that somebody has
// ended is never taken up again.
class EventOfToday {
public:
    EventOfToday(EventService &events, EventFolders &folders) : events_(events), folders_(folders) {}

    // When other booths of the store printed photos of the event.
    using PrintTimes = std::function<QList<QDateTime>(const QString &eventId)>;
    void setPrintsOfOthers(PrintTimes prints) { prints_ = std::move(prints); }

    // Whether the store has other booths. Without a line one of them may still serve guests of yesterday's event.
    using IsShared = std::function<bool()>;
    void setIsShared(IsShared isShared) { isShared_ = std::move(isShared); }

    // It is active then.
    QCoro::Task<EventManifest> find();

    // The same for photos that may belong to no event: where none is active or planned, none is made.
    QCoro::Task<> renew();

    // Before the first photo, so that guests have the event's templates. None is made yet. Nobody waits for a disk that
    // sleeps or is full: the first photo finds its event all the same.
    QCoro::Task<> openForGuests();

    // An operator who opens the booth wants a planned event also in place of the day's. False: he has to choose among
    // several.
    QCoro::Task<bool> openForOperator() { return open(Operator); }

    // The same for guests, whose photos have a disk of their own: while the list of events takes no new one, they go
    // where it will be.
    QCoro::Task<EventManifest> findForGuests();

    // Whether an event is of the store that is signed in now. One that the booth made for another store's guests stays
    // theirs: whoever has signed in since gets their own.
    using IsOurs = std::function<bool(const QString &eventId)>;
    void setIsOurs(IsOurs isOurs) { isOurs_ = std::move(isOurs); }

private:
    enum Asker { Guest, Operator };
    QCoro::Task<bool> open(Asker asker);
    QCoro::Task<EventManifest> findNow();
    QCoro::Task<std::optional<Event>> present(Asker asker);
    QList<Event> plannedForNow() const;
    QCoro::Task<EventManifest> newDay();
    QCoro::Task<> endEarlier();
    QCoro::Task<bool> isOver(Event event, bool isOtherPlanned);
    bool isActive(const QString &eventId) const;

    EventService &events_;
    EventFolders &folders_;
    PrintTimes prints_ = [](const QString &) { return QList<QDateTime>(); };
    IsShared isShared_ = [] { return false; };
    IsOurs isOurs_ = [](const QString &) { return true; };
    SingleFlight<EventManifest> finding_;
    std::optional<EventManifest> unsaved_; // the next one, while the list can't be written
};
