#pragma once

#include "shell/application/camera_control.h"
#include "shell/application/printing.h"
#include "shell/application/templates.h"

// The operator's pages for cameras and printers as machines.
struct DevicesRoom {
    DevicesRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CameraControlRoom &cameras,
                PrintingRoom &printing);
};
