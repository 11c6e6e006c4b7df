#pragma once

#include "platform/capture_devices/camera_feed.h"

namespace runner {

// Runs the webcam that is in use. What was asked last holds: a stop that comes while the camera still starts ends it
// as soon as it has started.
class CaptureSessionCoordinator {
public:
    ~CaptureSessionCoordinator() { use(nullptr); }

    void use(std::shared_ptr<CameraFeed> feed); // ends the one before; null: none
    std::shared_ptr<CameraFeed> feed() const { return session_ ? session_->feed : nullptr; }

    QCoro::Task<> start(); // ends with the first picture, or throws
    void stop();
    bool isRunning() const { return session_ && session_->started && session_->feed->isRunning(); }

private:
    struct Session {
        std::shared_ptr<CameraFeed> feed;
        bool wanted = false, started = false;
        std::optional<async::Shared<void>> starting;
    };
    static QCoro::Task<> startNow(std::shared_ptr<Session> session);

    std::shared_ptr<Session> session_;
};

} // namespace runner
