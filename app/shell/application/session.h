#pragma once

#include "cloud/codes/album_qr_model.h"
#include "guest_screens/session_entrance.h"
#include "session/capture_animations.h"
#include "session/composite_variants.h"
#include "session/session_alarms.h"
#include "session/session_gif.h"
#include "session/session_video.h"
#include "shell/application/ai.h"
#include "shell/application/beauty.h"
#include "shell/application/camera_control.h"
#include "shell/application/events.h"
#include "shell/application/phones.h"
#include "shell/application/printing.h"
#include "shell/application/templates.h"

// The guest at the booth: one session at a time.
struct SessionRoom {
    SessionRoom(Core &core, AccountRoom &account, EventsRoom &events, TemplateRoom &templates, CamerasRoom &cameras,
                CameraControlRoom &control, BeautyRoom &beauty, AiRoom &ai, PrintingRoom &printing, AlbumQrModel &codes,
                PhoneRoom &phones);

    // So many photos and videos lie in memory only: who closes the booth now loses them. A photo counts when no disk
    // takes it; a video also while it is written, which may take a minute on a slow stick.
    int unsaved() const { return folder.heldPhotos() + video.isUnsaved(); }

    SessionRecords records;
    SessionFolder folder;
    SessionCamera camera;
    PreComposition composition;
    CompositeVariants variants;
    SessionFlow flow;
    SessionGif gif;
    SessionVideo video;
    CaptureAnimations animations;
    SessionEntrance entrance;
    SessionAlarms alarms;

private:
    void addPrintPage(Core &core, PrintingRoom &printing, AiStyle &styles, FilterPageState &latest, AlbumQrModel &codes,
                      PhoneRoom &phones);
};
