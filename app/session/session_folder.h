#pragma once

#include "base/single_flight.h"
#include "events/event_of_today.h"
#include "photos/capture_task_store.h"
#include "photos/photo_archive.h"
#include "session/session_shot.h"

#include <QTimer>

// Where the photos of the running guest session go. It keeps its folder and batch to the end, whatever the operator
// does to the event meanwhile. Nobody waits for the disk: a photo that finds no room is held and tried again, also when
// its guest has gone.
class SessionFolder : public QObject {
    Q_OBJECT

public:
    using Place = std::shared_ptr<async::Shared<PhotoGroup>>; // one for each guest

    SessionFolder(EventOfToday &today, PhotoArchive &archive, CaptureTaskStore &tasks,
                  std::chrono::milliseconds pause = std::chrono::seconds(5));

    // A new guest.
    QCoro::Task<> start();
    Place place() const { return starting_; }
    void goBack(const Place &earlier);            // of the same guest, whose photos go there again
    Place newPlace() { return placeOf(noGuest); } // for photos of no known guest
    QCoro::Task<PhotoGroup> group() { return groupAt(starting_); }
    QCoro::Task<PhotoGroup> groupAt(Place place); // waits for it, and tries again what has failed

    struct Delivery {
        Place place; // the shot's own: the next guest may be there by now
        SessionShotPtr shot;
        int number = 1; // in the batch, from 1
        QString cameraKey;
    };
    // Saves the photo and, when that is ready, the retouched one, and follows them with a capture task. A shot that is
    // taken again gets a task of its own.
    void deliver(const Delivery &delivery);

    // Whoever writes a guest's photos holds one of these to the end, also when the guest has gone.
    using Writing = std::shared_ptr<const int>;
    Writing startWriting() const { return writings_; }
    bool isWriting() const { return writings_.use_count() > 1; }

    int heldPhotos() const { return int(held_.size()); } // no disk takes them now
    QCoro::Task<> saveHeld();                            // tries each of them once more; never fails

signals:
    void groupStarted(const PhotoGroup &group); // of the guest at the booth
    void heldChanged(int photos);               // so many wait for a place
    void photoHeld(const QString &reason);      // no place takes it now: the operator must know
    void photoLost();                           // too many are held: the oldest one is given up

private:
    static constexpr int noGuest = -1;
    Place placeOf(int guest) { return std::make_shared<async::Shared<PhotoGroup>>(startNow(guest)); }
    QCoro::Task<PhotoGroup> startNow(int guest);
    QCoro::Task<> tell(Place place, int guest);
    PhotoGroup nowAt(const PhotoGroup &group) const;
    QCoro::Task<> save(Delivery delivery);
    QCoro::Task<> savePhoto(PhotoGroup group, NewPhoto photo, QString taskId, CaptureTaskStatus status);
    QCoro::Task<QString> registerShot(PhotoGroup group, int number, QString cameraKey);
    void hold(const Delivery &delivery, const QString &reason);
    QCoro::Task<> tryHeld();

    EventOfToday &today_;
    PhotoArchive &archive_;
    CaptureTaskStore &tasks_;
    Place starting_;
    int guest_ = 0;                   // whose place is the booth's now: each has a number
    std::optional<PhotoGroup> moved_; // its folder failed: the rest of its photos follow the first one that had to move
    QList<Delivery> held_;            // the oldest first
    SingleFlight<void> trying_;
    QTimer pause_;
    const Writing writings_ = std::make_shared<const int>();
};
