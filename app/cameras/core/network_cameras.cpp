#include "cameras/core/network_cameras.h"

#include <algorithm>

bool isOnNetwork(const QString &cameraId) { return cameraId.startsWith("ptpip:"); }

bool mayServe(const CameraDescriptor &camera, const CameraConfig &config) {
    if (!isOnNetwork(camera.id)) return true;
    if (!camera.body.isEmpty() && camera.body == config.cameraBody) return true; // chosen on another road
    if (!camera.body.isEmpty() && !config.networkBody.isEmpty()) return camera.body == config.networkBody;
    return !config.networkName.isEmpty() && camera.name == config.networkName;
}

const CameraDescriptor *anyCamera(const CameraList &cameras) {
    const auto found = std::ranges::find_if(cameras, [](const auto &camera) { return !isOnNetwork(camera.id); });
    return found == cameras.end() ? nullptr : &*found;
}

QString chosenBodyOnNetwork(const CameraConfig &config, const QString &name) {
    return name == config.networkName ? config.networkBody : QString();
}
