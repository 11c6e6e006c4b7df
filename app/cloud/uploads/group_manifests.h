#pragma once

#include "base/once.h"
#include "cloud/core/event_owners.h"
#include "cloud/core/object_storage.h"
#include "events/event_service.h"
#include "photos/photo_names.h"

#include <map>

// Brings each group's event.json to the storage before its first photo: from it the server learns whose they are.
class GroupManifests {
public:
    GroupManifests(ObjectStorage &storage, VendorApi &api, const AppConfig &config, EventService &events,
                   EventOwners &owners)
        : storage_(storage), api_(api), config_(config), events_(events), owners_(owners) {}

    // Whoever asks meanwhile waits for the same upload. Throws while the group can't get one. The photo is any of it.
    QCoro::Task<> ensure(BatchId batch, QString photo);

    // The same for a group that has no photo yet. It goes up once more with the first one, when its numbers are known.
    QCoro::Task<> announce(BatchId batch, QString folder) { return send(batch, folder + "/event.json"); }

private:
    QCoro::Task<> send(BatchId batch, QString photo);
    QCoro::Task<> tellNumber(BatchId batch, QJsonObject manifest);

    ObjectStorage &storage_;
    VendorApi &api_;
    const AppConfig &config_;
    EventService &events_;
    EventOwners &owners_;
    std::map<std::pair<BatchId, QString>, async::Once> sent_; // by group and store
};
