#pragma once

#include "photos/ai_frames.h"
#include "photos/event_folders.h"
#include "photos/photo_numbering.h"

#include <QDeadlineTimer>

// One guest session, import or delivery while its photos come in. It keeps its folder, whatever happens to the event.
struct PhotoGroup {
    EventManifest event;
    QString folder;
    BatchId batch;
    PhotoSource source = PhotoSource::Desktop;
};

struct NewPhoto {
    enum IfPresent { Replace, Keep };

    QByteArray content;
    QString file = {}; // in place of the content: one of the booth's own, which never changes; see shareFile()
    PhotoKind kind = PhotoKind::Original;
    int index = 1;
    QString extension = QStringLiteral(".jpg");
    QString variant = {};      // of an effect
    QString originalName = {}; // in the camera
    IfPresent ifPresent = Replace;
    AiFrames frames = {}; // of a print in AI styles
};

struct SavedPhoto {
    QString path;
    PhotoGroup group; // with the folder where it really is
    PhotoKind kind = PhotoKind::Original;
    int index = 1;
    bool isNew = true; // it replaced none
};

// Who brings saved photos to the cloud, as far as the operator wants them there.
class UploadSink {
public:
    virtual ~UploadSink() = default;
    virtual void add(const SavedPhoto &photo) = 0;
    virtual void remove(const BatchId &batch, const QString &path) = 0; // the booth has deleted it
};

// Brings photos to their place on the disk. A photo that can't go there, or not in time, goes into the booth's own
// folder, and one that gets no number gets a name without: it is lost only if save() throws.
class PhotoArchive : public QObject {
    Q_OBJECT

public:
    PhotoArchive(EventFolders &folders, PhotoNumbering &numbering) : folders_(folders), numbering_(numbering) {}

    void setUploadSink(UploadSink *sink) { uploads_ = sink; }

    void setStoreBooths(std::function<StoreBooths()> booths) { storeBooths_ = std::move(booths); }

    // A batch with an id that no other one has, here or on another booth of the store.
    QCoro::Task<PhotoGroup> startGroup(EventManifest event);
    // The batch of an import or a delivery, which has the same id each time (photoIdFor); made if it is new.
    QCoro::Task<PhotoGroup> openGroup(EventManifest event, BatchId batch, PhotoSource source);

    // Ends when the photo would survive a power cut. Of two that are the same photo the later call stays, however long
    // the first one takes.
    QCoro::Task<SavedPhoto> save(PhotoGroup group, NewPhoto photo);

    // Adds what is known about a batch to its record, such as "source" and "createdAt".
    QCoro::Task<> addFacts(PhotoGroup group, QJsonObject facts);

    // The group in each folder that has photos of it: after trouble with a disk there are several.
    QList<PhotoGroup> placesOf(const PhotoGroup &group) const;

    // Removes the batch's photos of one kind, wherever they are, before they are made anew, and says how many there
    // were. A disk that hangs keeps them.
    QCoro::Task<int> clear(PhotoGroup group, PhotoKind kind, QStringList keep = {});

signals:
    void photoSaved(const SavedPhoto &photo);
    void photoRemoved(const PhotoGroup &group, const FoundPhoto &photo);

private:
    struct Target {
        QString path;
        bool isPresent = false; // a photo lies there already, and it is this one
    };

    template <class Work>
    auto orInFallback(EventManifest event, QString folder, Work work, qint64 bytes = 0)
        -> decltype(work(folder, QDeadlineTimer()));
    QCoro::Task<PhotoGroup> startIn(PhotoGroup group);
    QCoro::Task<int> clearIn(PhotoGroup group, PhotoKind kind, QStringList keep);
    QCoro::Task<SavedPhoto> saveIn(PhotoGroup group, NewPhoto photo, QDeadlineTimer deadline);
    QCoro::Task<Target> place(PhotoGroup group, NewPhoto photo);
    static Target targetOf(const PhotoGroup &group, const NewPhoto &photo, const PhotoNumbering::Numbers &numbers);
    QCoro::Task<PhotoNumbering::Numbers> numbersFor(PhotoGroup group, NewPhoto photo);
    void announce(const SavedPhoto &photo);

    EventFolders &folders_;
    PhotoNumbering &numbering_;
    UploadSink *uploads_ = nullptr;
    std::function<StoreBooths()> storeBooths_ = [] { return StoreBooths(); };
    async::Chains saving_;               // by photo
    QMultiHash<BatchId, QString> moved_; // the folders of the batches that have several
    QDateTime lastBatch_;
    int saves_ = 0;
};
