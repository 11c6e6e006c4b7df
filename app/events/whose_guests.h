#pragma once

#include "events/event.h"

#include <functional>

// The event that the booth makes for a day that nobody has planned. Whoever gives it another name has made it an event
// of their own.
QString nameForDay(const QDate &day);
std::optional<QDate> dayOf(const Event &event);

// Parties go past midnight: in the night it is still the evening before.
QDate eveningOf(const QDateTime &time);

// Until when an event may have guests: parties take longer than planned.
QDateTime lastsUntil(const Event &event, const QDateTime &lastGuests);

// Whose guests come to the booth now: a rule without I/O. Its test is a table of evenings.
//
// 1. The event that the operator chose this evening has them until its end. Outside of its time, as for a guest who
//    comes back the day after, it has them until halfway to the next one, or for an hour beside one that is on,
//    counted from its last guests if its day has yet to come: the date may be wrong.
// 2. Else each event claims them for a time: a planned one from the morning of its day until four hours after its end,
//    the active one without an end until somebody ends it, the day's own on its day and while its party goes on. The
//    nearest one has them, so that the booth goes on with the next party halfway between two.
// 3. Of several at the same time it is the active one, or the only one with photos of this booth.
//
// In a store with several booths the next party may be another one's: it takes none of the guests who still come.
class WhoseGuests {
public:
    struct Booth {
        const QList<Event> &events; // the answers lie in it
        QString activeId;
        QDateTime chosenAt; // the active one; invalid if no operator did
        QString lastId;     // the event of the last guests
        QDateTime lastGuests;
        QList<QDateTime> printsElsewhere = {}; // of the active one, at other booths of the store
        bool isShared = false;                 // the store has other booths
        std::function<bool(const Event &)> isKnown = [](const Event &) { return true; }; // this store's, with its time
        QDateTime now = QDateTime::currentDateTime();
    };
    explicit WhoseGuests(const Booth &booth);

    // Null: the day's own, which may have yet to be made, gets them.
    const Event *event() const;

    // The operator means the active one: until its end, or for some guests outside of its time.
    bool isChosen() const;

    // Whether the active event has claims, also where another one is nearer.
    bool isActiveOn() const { return active_ && claims_.contains(active_); }

    // What can be meant by an operator who opens the booth for the next party.
    QList<const Event *> planned() const;

    // Whether some have just been here.
    bool hasGuests(const Event &event) const;

    // In a store with several booths: whether the event's guests still come to this one, though it should have ended,
    bool isStillHere(const Event &event) const;
    // and whether none ever did.
    bool mayBeElsewhere(const Event &event) const;

private:
    bool claims(const Event &event) const;
    bool hasCome(const Event &event) const;
    bool isRecent(const QDateTime &time, qint64 seconds) const;
    QDateTime lastOf(const Event &event) const;
    QDateTime endOf(const Event &event, const QDateTime &lastGuests = {}) const;
    qint64 distanceOf(const Event &event) const;
    bool takesFrom(const Event &event, const Event &other) const;
    QList<const Event *> nearest() const;

    const Booth booth_;
    const Event *active_ = nullptr;
    QList<const Event *> claims_;
};
