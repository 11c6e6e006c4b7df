#pragma once

#include "base/single_flight.h"
#include "cloud/core/event_owners.h"
#include "cloud/uploads/photo_sender.h"
#include "cloud/uploads/upload_store.h"
#include "photos/photo_archive.h"

// Brings the booth's photos to its store's cloud album, two at a time, until the storage has each of them as it lies on
// the disk: first those of this run, then what has waited, in the order in which they came, and last what has failed
// before. What can't succeed is paused, and says why.
class CloudUpload : public QObject, public UploadSink {
    Q_OBJECT

public:
    CloudUpload(ObjectStorage &storage, VendorApi &api, const AppConfig &config, EventService &events,
                EventOwners &owners, const QString &dataFolder);

    // Goes on with what earlier runs left. Photos that come before that are only on the disk, where UploadBackfill
    // finds them.
    QCoro::Task<> restore();
    bool isRestored() const { return isRestored_; }

    void add(const SavedPhoto &photo) override;
    void remove(const BatchId &batch, const QString &path) override; // what is up stays there

    // A photo whose file is new, or new again.
    struct Photo {
        BatchId batch;
        QString kind, path, eventId;
        bool isInStorage = false; // it has been seen there, so it needn't go up
        UploadTurn turn = UploadTurn::Usual;
    };
    void enqueueUpload(const Photo &photo);

    const QList<UploadTaskRef> &tasks() const { return uploads_.tasks(); }
    QList<UploadTaskRef> tasksOf(const BatchId &batch) const { return uploads_.ofBatch(batch); }
    int count(UploadStatus status) const { return uploads_.count(status); }

    // The text that tells the operator why nothing goes up; empty if all is well. retryQueueStorage() tries to mend it.
    const QString &blockingMessage() const { return blockingMessage_; }
    QCoro::Task<> retryQueueStorage();

    // Tells the cloud whose group this is, before its first photo.
    QCoro::Task<> announce(const PhotoGroup &group) { return sender_.manifests().announce(group.batch, group.folder); }

    // Sends what has failed once more, and what was refused or belonged to another account: people have seen to it.
    void retryFailedUploads();

    using Choose = std::function<bool(const UploadTask &)>;
    void retry(const Choose &choose);                   // these, and at once
    bool isResting() const { return rest_.isActive(); } // the server was away a moment ago

    // The cloud has refused this group's photos, or they belong to another store.
    bool isBlocked(const BatchId &batch) const;
    // Whether the event's photos belong to the store that is signed in. Another one's wait until that is back.
    bool isOurs(const QString &eventId) const { return owners_.isOf(eventId, api_.storeId()); }
    void refuse(const BatchId &batch, const QString &reason);

    // Whether the operator wants such photos in the cloud. Prints that the AI has painted are finished prints, too.
    bool isChosen(const QString &kind) const;

    // For the phone that follows a session: "uploadStatus" of its print, which is "disabled", "uploading", "ready" or
    // "failed", and "albumUrl" once it is there.
    QJsonObject uploadStatusSummary(const BatchId &batch, bool isComposing) const;

    void wake();                                   // something has changed that may let uploads go on
    QCoro::Task<> fold() { return store_.fold(); } // shortens the next start

signals:
    void changed();                       // something that pages show
    void restored();                      // also when retryQueueStorage() has mended it
    void retried();                       // by people
    void queued(const BatchId &batch);    // a photo of it waits, for the first time or once more
    void attempted(const BatchId &batch); // an upload of it has ended, one way or the other
    void leftOut(const BatchId &batch);   // photos of it no longer wait: deleted, or of a kind that stays at home

private:
    using Edit = std::function<void(UploadTask &)>;

    QString storeFor(const QString &eventId) const { return owners_.storeOf(eventId).value_or(api_.storeId()); }
    void leaveOutUnchosen();
    void followEvents();
    QCoro::Task<> restore(bool startsAnew);
    QCoro::Task<> restoreNow(bool startsAnew);
    void change(const QString &key, const Edit &edit);
    void changeAndSave(const QString &key, const Edit &edit);
    void changeAllAndSave(const Choose &choose, const Edit &edit);
    QCoro::Task<> save();
    void block(const QString &message);

    QCoro::Task<> upload(QString key);
    void conclude(const QString &key, const Problem &problem);
    void leave(const QString &key);

    VendorApi &api_;
    const AppConfig &config_;
    EventService &events_;
    const EventOwners &owners_;
    PhotoSender sender_;
    UploadStore store_;
    UploadList uploads_;
    SingleFlight<void> restoring_; // photos come in as soon as one run has ended
    bool isRestored_ = false, isSaving_ = false;
    QString blockingMessage_;

    QSet<QString> unsaved_;
    std::map<QString, std::stop_source> active_; // the uploads that hold a place, by key
    QSet<QString> rewritten_;                    // those of them whose file is new again
    QHash<BatchId, QString> refused_;
    QTimer news_, rest_;
};
