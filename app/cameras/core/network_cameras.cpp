#include "cameras/core/network_cameras.h"

#include <algorithm>

static bool isOnNetwork(const QString &cameraId) { return cameraId.startsWith("ptpip:"); }

bool mayServe(const CameraDescriptor &camera, const CameraConfig &config) {
    if (!isOnNetwork(camera.id)) return true;
    if (!isOnNetwork(config.cameraId) || camera.name != config.cameraName) return false;
    return camera.body.isEmpty() || config.cameraBody.isEmpty() || camera.body == config.cameraBody;
}

const CameraDescriptor *anyCamera(const CameraList &cameras) {
    const auto found = std::ranges::find_if(cameras, [](const auto &camera) { return !isOnNetwork(camera.id); });
    return found == cameras.end() ? nullptr : &*found;
}

QString chosenBodyOnNetwork(const CameraConfig &config, const QString &name) {
    return isOnNetwork(config.cameraId) && name == config.cameraName ? config.cameraBody : QString();
}
