#pragma once

#include "events/event.h"

#include <QMap>

// The list of events as booths share it: also what was deleted, and when (ms since the epoch), so that no other booth
// brings it back.
struct SharedEvents {
    QList<QJsonObject> events; // as toCloudJson() makes them
    QMap<QString, qint64> deleted;
};

// Takes over what is newer there. True if the lists differed: then something has changed here, or the others must hear
// of a newer edit. Events that are new here have no folders yet.
bool mergeEvents(const SharedEvents &others, QList<Event> &events, QMap<QString, qint64> &deleted);
