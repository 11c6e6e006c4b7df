#pragma once

#include "events/event.h"

#include <QMap>

// The events of a booth, and what was deleted there and when (ms since the epoch), so that no other booth brings it
// back. An event is in one of the two, never in both.
struct EventList {
    QList<Event> events;
    QMap<QString, qint64> deleted;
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
// equally new all booths choose the same. Folders, counts and welcome texts stay this booth's own, so an event that is
// new here has none yet.
EventList mergeEvents(EventList own, const SharedEvents &others);
