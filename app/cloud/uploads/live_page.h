#pragma once

#include "cloud/uploads/cloud_upload.h"

// Each group of photos has a page in the cloud, on which its guest sees them appear while the others are being shot.
// The page is written once; what changes is the list beside it, "meta.json".
class LivePage : public QObject {
    Q_OBJECT

public:
    LivePage(CloudUpload &uploads, ObjectStorage &storage, VendorApi &api, const AppConfig &config,
             EventService &events, PreferencesStore &preferences);

    // The guest at the booth: until end(), more photos may follow, however many are up already. Without the live mode
    // nobody waits for them: the page is there as soon as all photos are up.
    void begin(const PhotoGroup &group);
    void end();

    bool isPublished(const BatchId &batch) const; // by this run

signals:
    void published(const BatchId &batch); // for the first time in this run

private:
    struct Page {
        bool isLive = false; // people may watch the session
        bool isWritten = false, isPublished = false;
        bool isDue = false; // its list will be written soon, with all that is there by then
        async::Chain writing;
    };

    bool mayWrite(const BatchId &batch) const;
    bool isComplete(const BatchId &batch) const;
    void finishNext();
    void publish(const BatchId &batch, std::chrono::milliseconds delay);
    QCoro::Task<> write(BatchId batch);
    QCoro::Task<> writePage(BatchId batch);
    QCoro::Task<> writeList(BatchId batch);
    QCoro::Task<> tellServer(BatchId batch);
    void remember(const BatchId &batch, bool isOpen);

    CloudUpload &uploads_;
    ObjectStorage &storage_;
    VendorApi &api_;
    const AppConfig &config_;
    EventService &events_;
    PreferencesStore &preferences_;

    PhotoGroup guest_;
    std::map<BatchId, Page> pages_; // of this run
    QStringList open_;              // groups whose last list isn't out yet, also from earlier runs
    QTimer pause_;                  // after a failure
};
