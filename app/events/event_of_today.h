#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "photos/event_folders.h"

inline constexpr qint64 longestBreak = 4 * 60 * 60; // of a party, in seconds: they go past midnight

// Where photos go that are taken or imported now: into the active event. Where nobody has planned one, the booth makes
// one for the day, which ends by itself: the next party's guests must not find the last one's photos.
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

    // The same for photos that may belong to no event: where none is active, none begins.
    QCoro::Task<> renew();

    // The same for guests, whose photos have a disk of their own: while the list of events takes no new one, they go
    // where it will be.
    QCoro::Task<EventManifest> findForGuests();

    // Whether an event is of the store that is signed in now. One that the booth made for another store's guests stays
    // theirs: whoever has signed in since gets their own.
    using IsOurs = std::function<bool(const QString &eventId)>;
    void setIsOurs(IsOurs isOurs) { isOurs_ = std::move(isOurs); }

private:
    QCoro::Task<EventManifest> findNow();
    QCoro::Task<> endEarlier();
    QCoro::Task<bool> isOver(Event event);

    EventService &events_;
    EventFolders &folders_;
    PrintTimes prints_ = [](const QString &) { return QList<QDateTime>(); };
    IsShared isShared_ = [] { return false; };
    IsOurs isOurs_ = [](const QString &) { return true; };
    SingleFlight<EventManifest> finding_;
    std::optional<EventManifest> unsaved_; // today's, while the list can't be written
};
