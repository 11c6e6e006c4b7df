#pragma once

#include "cameras/core/camera_types.h"
#include "platform/usb_bus/usb_bus.h"

// Which of a maker's bodies on the bus its host has listed: all, unless there are more of them than cameras. Then the
// names tell; where they don't, nobody can take one from the host, and all of them are its own.
std::vector<UsbDevice> hostedBodies(const CameraList &cameras, const std::vector<UsbDevice> &bodies);
