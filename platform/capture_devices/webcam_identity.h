#pragma once

#include "platform/capture_devices/camera_feed.h"

// What tells two equal webcams apart. `place` is how the system names the way to it; `sysfsPath` its folder there,
// below that of its USB device.
CaptureDevice describeWebcam(const QString &name, const QString &place, const QString &sysfsPath);

// False: there are video devices in this folder, but this user may use none of them.
bool mayUseVideoDevices(const QString &folder);
