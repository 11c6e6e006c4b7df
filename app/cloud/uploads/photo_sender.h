#pragma once

#include "base/places.h"
#include "cloud/uploads/group_manifests.h"
#include "cloud/uploads/upload_task.h"

// Sends one photo to the storage, or throws why it may not go up: now (VendorGate::away, HttpClient::stopped), as long
// as nothing changes (a pause_reason), without its file (noFile), or at all.
class PhotoSender {
public:
    static constexpr const char *noFile = "no_file";

    PhotoSender(ObjectStorage &storage, VendorApi &api, const AppConfig &config, EventService &events,
                EventOwners &owners)
        : storage_(storage), api_(api), events_(events), manifests_(storage, api, config, events, owners) {}

    struct Sent {
        qint64 fileTime = 0;     // of the file that the storage has now
        bool isNewAgain = false; // but there is a newer one
    };
    // Two at a time; whoever comes meanwhile gets ready. The first of a group brings its manifest along.
    QCoro::Task<Sent> send(UploadTask task, bool isFirst, std::function<void(double part)> progress,
                           std::stop_token stop);

    GroupManifests &manifests() { return manifests_; }

private:
    void check(const UploadTask &task, const QString &store) const;

    ObjectStorage &storage_;
    VendorApi &api_;
    EventService &events_;
    GroupManifests manifests_;
    async::Places places_{2};
};

// When the file was written, in ms. Throws if it or its disk is away.
QCoro::Task<qint64> fileTimeOf(QString path);
