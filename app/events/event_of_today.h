#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "events/whose_guests.h"
#include "photos/event_folders.h"

// Whose photos are taken or imported now: those of the event that `WhoseGuests` names, or else of the day's own, which
// the booth makes, and which ends by itself: the next party's guests must not find the last one's photos.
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

    // Whether the booth has gone on to another party that somebody has planned.
    bool isSucceeded(const Event &event) const;

    // The planned event whose guests have just been here. Mostly null.
    const Event *party() const;

    // What stays the active event though another one is planned for later: this booth's guests are there. Mostly null.
    const Event *staying() const;

private:
    QCoro::Task<EventManifest> findNow();
    QCoro::Task<EventManifest> present();
    WhoseGuests guests() const;
    QCoro::Task<EventManifest> ownOfToday();
    QCoro::Task<> endEarlier();
    QStringList lastGuests() const; // their event, and when they came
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
