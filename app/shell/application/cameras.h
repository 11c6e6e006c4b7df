#pragma once

#include "cameras/live_cameras.h"
#include "cameras/mock_camera_driver.h"
#include "cameras/platform_camera_drivers.h"
#include "cameras/video_recorder_client.h"
#include "shell/application/beauty.h"

// All cameras of the booth. Pages show one with `live`, and take photos with `hub`.
struct CamerasRoom {
    CamerasRoom(Core &core, CaptureDevices &webcams, PtpPorts &usb, BeautyRoom &beauty);

    CameraConfigStore config;
    CameraDriverRegistry registry;
    PlatformCameraDrivers drivers;
    MockCameraDriver mock; // for the hardware test without a camera
    HostLease leases;
    CameraService service;
    CameraHub hub;
    BrightPreviewStore bright;
    LiveCameras live;
    VideoRecorderClient recorder;
    QTimer memoryLog; // beside the cameras' lines, since live pictures are what takes most memory
};
