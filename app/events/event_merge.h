#pragma once

#include "events/event.h"

#include <QMap>

// What the other booths knew of an event when it was changed here.
struct KnownElsewhere {
    qint64 time = 0; // its `updatedAt`
    EventStatus status = EventStatus::Upcoming;
    QString rest; // a digest of all else that travels
    bool operator==(const KnownElsewhere &) const = default;
};
KnownElsewhere knownElsewhere(const Event &event);

// The events of a booth, and what was deleted there and when (ms since the epoch), so that no other booth brings it
// back. An event is in one of the two, never in both.
struct EventList {
    QList<Event> events;
    QMap<QString, qint64> deleted;
    QMap<QString, KnownElsewhere> changed = {}; // those that the others don't have as they are here
    bool operator==(const EventList &) const = default;
};

// The same as booths share it.
struct SharedEvents {
    QList<QJsonObject> events; // as toCloudJson() makes them
    QMap<QString, qint64> deleted;
};

// When an event changes: later than before, even if another booth's clock runs ahead of ours. Else that one's word
// would count for ever.
inline qint64 nextStamp(const Event &event, qint64 now) { return std::max(now, event.updatedAt.value_or(0) + 1); }

// Both lists in one. For each event the newest word counts, be it an edit, a deletion or a return; of two that are
// equally new all booths choose the same. Whoever starts or ends an event says nothing about the rest of it, and
// whoever edits it says nothing about its status: what was said elsewhere meanwhile stays. Folders, counts and welcome
// texts stay this booth's own, so an event that is new here has none yet.
EventList mergeEvents(EventList own, const SharedEvents &others);
