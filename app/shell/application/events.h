#pragma once

#include "events/negative_folders.h"
#include "events/shot_counter.h"
#include "photos/capture_task_store.h"
#include "photos/composite_store.h"
#include "photos/gallery_sidecars.h"
#include "shell/application/core.h"

// The booth's events with their photos, and the pages on which the operator keeps them.
struct EventsRoom {
    explicit EventsRoom(Core &core);

    EventService events;
    EventFolders folders;
    PhotoNumbering numbering;
    PhotoArchive archive;
    ShotCounter shots;
    NegativeFolders negatives;
    CompositeStore composites;
    GallerySidecars sidecars;
    CaptureTaskStore tasks;
};
