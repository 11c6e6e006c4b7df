/*
 * Gives out one feed for each camera: one that somebody still holds is handed on, otherwise a new
 * one is made if the camera is listed.
 */
#include "platform/capture_devices/capture_devices.h"

#include <algorithm>

std::shared_ptr<CameraFeed> CaptureDevices::open(const QString &uniqueId) {
    if (auto feed = feeds_[uniqueId].lock()) return feed;
    const auto devices = cameras();
    const auto device = std::find_if(devices.begin(), devices.end(),
                                     [&](const CaptureDevice &device) { return device.uniqueId == uniqueId; });
    if (device == devices.end()) throw std::runtime_error("所选摄像头已断开，请重新扫描并选择");
    const auto feed = makeFeed(*device);
    // Held weakly, so the feed ends with its last user.
    feeds_[uniqueId] = feed;
    return feed;
}
