#pragma once

#include "events/event_of_today.h"
#include "events/negative_folders.h"
#include "events/recycle_bin.h"
#include "events/screensaver_service.h"
#include "events/shot_counter.h"
#include "photos/capture_task_store.h"
#include "photos/composite_store.h"
#include "photos/gallery_sidecars.h"
#include "shell/application/core.h"

// The booth's events with their photos.
struct EventsRoom {
    explicit EventsRoom(Core &core);

    EventService events;
    EventFolders folders;
    EventOfToday today;
    PhotoNumbering numbering;
    PhotoArchive archive;
    ShotCounter shots;
    NegativeFolders negatives;
    RecycleBin bin;
    ScreensaverService carousel;
    CompositeStore composites;
    GallerySidecars sidecars;
    CaptureTaskStore tasks;

    void recount(); // the events' shots, by what lies on the disks
};
