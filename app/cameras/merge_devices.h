#pragma once

#include "cameras/core/camera_types.h"

// One list out of what the drivers found, in their order: each camera once, on its best road, and the webcams last.
CameraList mergeDevices(std::vector<CameraList> lists);
