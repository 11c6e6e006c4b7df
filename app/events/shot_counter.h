#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "photos/photo_archive.h"

// Keeps the events' shot counts equal to the photos in their folders. While a disk is away they don't fall.
class ShotCounter : public QObject {
public:
    ShotCounter(EventService &events, EventFolders &folders, PhotoArchive &archive);

    // By what lies on the disks: photos may have come or gone while the booth was off. One count runs at a time; who
    // asks meanwhile has it begin anew.
    QCoro::Task<> recount();

private:
    QCoro::Task<> recountAll();
    QCoro::Task<> recountOnce();

    EventService &events_;
    EventFolders &folders_;
    SingleFlight<void> counting_;
    bool isOutdated_ = false;
};
