#pragma once

#include "base/single_flight.h"
#include "cloud/core/event_owners.h"
#include "cloud/core/vendor_api.h"
#include "events/event_service.h"

// Keeps the list of events equal on all booths of a store. The server has the list with a revision; whoever writes
// must have read that one, so no booth overwrites what it hasn't seen.
class EventSync : public QObject {
    Q_OBJECT

public:
    EventSync(VendorApi &api, EventService &events, EventOwners &owners);

    // Reads what others have changed and sends what is new here. Whoever asks while it runs adds one more round, and
    // all end together.
    QCoro::Task<> sync();

private:
    QCoro::Task<> syncAll();
    QCoro::Task<> claimOwn();
    QCoro::Task<> exchange();
    QCoro::Task<SharedEvents> readFor(QString store, QJsonObject answer);
    QJsonObject listFor(const QString &store, const QList<Event> &told) const;
    void startSync();

    VendorApi &api_;
    EventService &events_;
    EventOwners &owners_;
    int sentOver_ = -1; // the connection over which the server got this list as it is; -1: none
    bool isWanted_ = false;
    SingleFlight<void> running_;
    QTimer pull_, retry_;
};
