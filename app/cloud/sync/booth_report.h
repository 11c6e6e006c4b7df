#pragma once

#include "cloud/core/event_owners.h"
#include "events/event.h"

#include <QJsonObject>

// What a heartbeat tells the maker of this booth: its store's events, and the equipment that they need. Another store's
// are nobody else's business.
QJsonObject boothReport(const QList<Event> &events, const EventOwners &owners, const QString &store);
