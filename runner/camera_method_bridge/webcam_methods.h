#pragma once

#include "runner/camera_method_bridge/camera_method_bridge.h"

namespace runner {
class CameraManager;
}

// Webcams, by the names "listDevices", "connectCamera" (deviceId: text), "disconnectCamera", "startPreview",
// "stopPreview", "capturePhoto", "getCameraState" and "requestCameraPermission".
void addWebcamMethods(CameraMethodBridge &bridge, runner::CameraManager &webcams);
