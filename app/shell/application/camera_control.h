#pragma once

#include "camera_control/camera_settings_model.h"
#include "shell/application/cameras.h"

// The cameras' settings: whoever opens a panel for them hands on `control`.
struct CameraControlRoom {
    CameraControlRoom(Core &core, CamerasRoom &cameras, BeautyRoom &beauty);

    DeviceCenter center;
    const CameraControl control;
    CanonCcapiDriver &wifi; // takes new cameras by their address
};
