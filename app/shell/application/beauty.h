#pragma once

#include "beauty/preview_follow.h"
#include "beauty/session_retouch.h"
#include "cameras/driver_preview.h"
#include "shell/application/templates.h"

// The retouching of photos and of the live picture, and the page on which the operator chooses it.
struct BeautyRoom {
    BeautyRoom(Core &core, TemplateRoom &templates);

    LiveRetouch liveRetouch(); // for the cameras' live pictures

    BeautySettings settings;
    BeautyService service;
    SessionRetouch session{service, settings};
    PreviewBeauty live{service};
    PreviewFollow follow{settings, live};

private:
    const PrintComposer &composer_;
};
