#pragma once

#include "platform/capture_devices/capture_devices.h"
#include "runner/webcam/camera_event_bridge.h"
#include "runner/webcam/camera_preview_view.h"

// The webcams of the runner's program, with their events and their view. Their methods are added to the camera method
// bridge (see webcam_methods.h there). Nobody but tests uses them: the booth has its webcams from UvcWebcamDriver, so
// look there if something is wrong with one.
class Webcams {
public:
    Webcams(Channels &channels, CaptureDevices &devices, const QString &saveFolder)
        : manager_(devices, saveFolder), events_(manager_, channels.cameraEvents) {
        runner::addCameraPreviewView(channels.views, manager_);
    }

    runner::CameraManager &manager() { return manager_; }

private:
    runner::CameraManager manager_;
    runner::CameraEventBridge events_;
};
