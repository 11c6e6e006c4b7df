#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "photos/event_folders.h"

// Whose photos are taken or imported now. In this order:
// 1. The event that the operator chose this evening, until its end has come.
// 2. What is planned for now. When two follow each other, the booth goes on with the next one halfway between them.
//    In a store with several booths that may be another booth's: then this one stays with its own guests.
// 3. The active event that has no end, until somebody ends it, and any other while its guests still come.
// 4. The day's own, which the booth makes, and which ends by itself: the next party's guests must not find the last
//    one's photos.
// Next week's event, which was only made today, is not tonight's, and one that somebody has ended is never taken up
// again.
class EventOfToday {
public:
    EventOfToday(EventService &events, EventFolders &folders, PreferencesStore &preferences)
        : events_(events), folders_(folders), preferences_(preferences) {}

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

    // Where the next guests are those of another planned event, it becomes the active one before they come: the start
    // page, phones and the operator see it.
    QCoro::Task<> follow();

    // The id that find() would come to, for the templates before the first photo; a day's own may have yet to be made.
    // Guests don't wait for a disk that sleeps: then it is the active one's.
    QCoro::Task<QString> lookUp();

    // An operator who opens the booth wants what is planned for now, also while another party's last photo is young.
    // False: he has to choose among several.
    QCoro::Task<bool> openForOperator();

    // The event that pages show as the present one: an import goes there, also when others begin meanwhile. Null where
    // that is for later, or the day's own of a party that is over.
    const Event *shown() const;

    // The same as find() for guests, whose photos have a disk of their own: while the list of events takes no new one,
    // they go where it will be.
    QCoro::Task<EventManifest> findForGuests();

    // Whether an event is of the store that is signed in now. One that the booth made for another store's guests stays
    // theirs: whoever has signed in since gets their own.
    using IsOurs = std::function<bool(const QString &eventId)>;
    void setIsOurs(IsOurs isOurs) { isOurs_ = std::move(isOurs); }

    // What the operator has chosen for this evening: until its end no event that is planned for later replaces it.
    static const Event *chosenForTonight(const EventService &events);

private:
    QCoro::Task<EventManifest> findNow();
    QCoro::Task<EventManifest> present();
    bool isChosen(const Event &event) const;
    bool isTakenUpAgain() const;
    bool goesOn(const Event &event) const;
    bool isPartyOn(const Event &event) const;
    bool isOverrun(const Event &event) const;
    bool isStudios(const Event &event) const;
    bool isNearer(const Event &event, const Event &other) const;
    QList<Event> plannedForNow() const;
    QCoro::Task<QList<Event>> withPhotosHere(QList<Event> events);
    QCoro::Task<EventManifest> ownOfToday();
    QCoro::Task<> endEarlier();
    const Event *served() const;
    QStringList lastGuests() const;                   // their event, and when they came
    QDateTime lastGuestsOf(const Event &event) const; // invalid if others came after them
    void remember(const EventManifest &event);
    QString activeId() const;

    EventService &events_;
    EventFolders &folders_;
    PreferencesStore &preferences_;
    PrintTimes prints_ = [](const QString &) { return QList<QDateTime>(); };
    IsShared isShared_ = [] { return false; };
    IsOurs isOurs_ = [](const QString &) { return true; };
    SingleFlight<EventManifest> finding_;
    std::optional<EventManifest> unsaved_; // the next one, while the list can't be written
    QStringList lastGuests_;               // their event, and when they came
};
