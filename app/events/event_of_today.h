#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "photos/event_folders.h"

// Whose photos are taken or imported now. The active event's, while an operator has chosen it, it is planned for now,
// or its party goes on: next week's, which was only made today, is not tonight's. Then those of the only one that is
// planned for now. Then the day's own, which the booth makes, and which ends by itself: the next party's guests must
// not find the last one's photos. An event that somebody has ended is never taken up again.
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

    // The id that find() would come to, for the templates before the first photo; a day's own may have yet to be made.
    // Guests don't wait for a disk that sleeps: then it is the active one's.
    QCoro::Task<QString> lookUp();

    // An operator who opens the booth wants what is planned for now, also while another party's last photo is young.
    // False: he has to choose among several.
    QCoro::Task<bool> openForOperator();

    // The same as find() for guests, whose photos have a disk of their own: while the list of events takes no new one,
    // they go where it will be.
    QCoro::Task<EventManifest> findForGuests();

    // Whether an event is of the store that is signed in now. One that the booth made for another store's guests stays
    // theirs: whoever has signed in since gets their own.
    using IsOurs = std::function<bool(const QString &eventId)>;
    void setIsOurs(IsOurs isOurs) { isOurs_ = std::move(isOurs); }

private:
    QCoro::Task<EventManifest> findNow();
    QCoro::Task<EventManifest> present();
    QCoro::Task<bool> goesOn(Event event);
    bool isChosen(const Event &event) const;
    QList<Event> plannedForNow() const;
    QCoro::Task<EventManifest> ownOfToday();
    QCoro::Task<> endEarlier();
    QCoro::Task<bool> isPartyOn(Event event);
    QString activeId() const;

    EventService &events_;
    EventFolders &folders_;
    PrintTimes prints_ = [](const QString &) { return QList<QDateTime>(); };
    IsShared isShared_ = [] { return false; };
    IsOurs isOurs_ = [](const QString &) { return true; };
    SingleFlight<EventManifest> finding_;
    std::optional<EventManifest> unsaved_; // the next one, while the list can't be written
};
