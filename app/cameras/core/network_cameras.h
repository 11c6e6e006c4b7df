#pragma once

#include "cameras/core/camera_config.h"

// Anything on the network may call itself a camera, and get the address of another. So one there serves only after
// somebody has chosen it, and until another one serves the guests: it may be in a photographer's hands by then. It is
// known by its name as long as it hasn't told its serial number.
bool mayServe(const CameraDescriptor &camera, const CameraConfig &config);

// The first camera that may serve without having been chosen; null: none may.
const CameraDescriptor *anyCamera(const CameraList &cameras);

// The body that was chosen under this name on the network. Empty: none.
QString chosenBodyOnNetwork(const CameraConfig &config, const QString &name);
