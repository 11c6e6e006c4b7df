#pragma once

#include "events/capture_task_store.h"
#include "events/photo_archive.h"

// Where the photos of the running guest session go. It keeps its folder and batch to the end, whatever the operator
// does to the event meanwhile.
class SessionFolder {
public:
    SessionFolder(EventService &events, PhotoArchive &archive, CaptureTaskStore &tasks)
        : events_(events), archive_(archive), tasks_(tasks) {}

    // A new guest. Without an active event one of today is made, so that no photo is without a place.
    QCoro::Task<> start();
    QCoro::Task<PhotoGroup> group(); // waits until it has been started, and tries again what has failed

    // `group` is the shot's own: the next guest may be there by then.

    // Follows a shot from here on; `number` counts from 1. A shot that is taken again gets an id of its own. Empty if
    // it can't be followed, which harms no photo.
    QCoro::Task<QString> registerShot(PhotoGroup group, int number, QString cameraKey);

    // These end when the photo is on the disk, and tell the task where. They throw only if no place at all takes it.
    QCoro::Task<> saveOriginal(PhotoGroup group, QByteArray photo, int number, QString taskId);
    QCoro::Task<> saveRetouched(PhotoGroup group, QByteArray photo, int number, QString taskId);

private:
    QCoro::Task<PhotoGroup> startNow();
    PhotoGroup placeOf(const PhotoGroup &group) const; // now
    QCoro::Task<> save(PhotoGroup group, NewPhoto photo, QString taskId, CaptureTaskStatus status);

    EventService &events_;
    PhotoArchive &archive_;
    CaptureTaskStore &tasks_;
    std::shared_ptr<async::Shared<PhotoGroup>> starting_; // one for each guest
    std::optional<PhotoGroup> moved_; // its folder failed: the rest of its photos follow the first one that had to move
};
