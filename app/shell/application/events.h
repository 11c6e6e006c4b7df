#pragma once

#include "events/capture_task_store.h"
#include "events/composite_store.h"
#include "events/gallery_sidecars.h"
#include "events/negative_folders.h"
#include "shell/application/core.h"

// The booth's events with their photos, and the pages on which the operator keeps them.
struct EventsRoom {
    explicit EventsRoom(Core &core);

    EventService events;
    EventFolders folders;
    PhotoNumbering numbering;
    PhotoArchive archive;
    NegativeFolders negatives;
    CompositeStore composites;
    GallerySidecars sidecars;
    CaptureTaskStore tasks;
};
