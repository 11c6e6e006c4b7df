#pragma once

#include "platform/capture_devices/camera_feed.h"
#include "runner/webcam/camera_state_store.h"

namespace runner {

// Takes one webcam photo at a time and writes it as sessions/SESSION/raw/capture_NNN.jpg. Each photo has its number
// from the start, so none can take another one's place.
class PhotoCaptureController {
public:
    explicit PhotoCaptureController(QString saveFolder);

    // {success, rawPath, width, height, elapsedMs, deviceId, deviceName}
    QCoro::Task<QVariantMap> capturePhoto(std::shared_ptr<CameraFeed> feed, QString deviceId, QString deviceName);

    void setLimit(std::chrono::milliseconds limit) { limit_ = limit; }

private:
    const QString folder_;
    std::chrono::milliseconds limit_ = std::chrono::seconds(20);
    bool inFlight_ = false;
    int index_ = 0;
};

} // namespace runner
