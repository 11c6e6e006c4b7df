#pragma once

#include "cameras/core/camera_types.h"

// One list out of what the drivers and the runner found: each camera once, on its best road.
CameraList mergeDevices(CameraList fromDrivers, const CameraList &fromRunner);
