#pragma once

#include "beauty/preview_follow.h"
#include "beauty/session_retouch.h"
#include "cameras/driver_preview.h"
#include "session/filter_page_state.h"
#include "shell/application/templates.h"

// The retouching of photos and of the live picture, and the page on which the operator chooses it.
struct BeautyRoom {
    BeautyRoom(Core &core, EventsRoom &events, TemplateRoom &templates);

    LiveRetouch liveRetouch(const PreviewDisplaySettings &display); // for the cameras' live pictures

    // While the page works, live pictures rest. The cameras put it in.
    std::function<void(bool rest)> restCameras = [](bool) {};

    FilterService filters;
    BeautySettings settings;
    BeautyService service;
    SessionRetouch session{service, settings};
    PreviewBeauty live{service};
    PreviewFollow follow{settings, live};
    FilterPageState latestGroup{settings}; // of the guests, for the operator's pages

private:
    std::unique_ptr<QObject> openPage(Core &core, EventsRoom &events, PageHandle &page);

    const PrintComposer &composer_;
};
