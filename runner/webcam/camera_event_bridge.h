#pragma once

#include "platform/channel/event_channel.h"
#include "runner/webcam/camera_manager.h"

namespace runner {

// Carries the webcam's events to the application as {"event": name, ...}. Whoever begins to listen first gets the
// present state.
class CameraEventBridge : public QObject {
public:
    CameraEventBridge(CameraManager &manager, EventChannel &channel);
    ~CameraEventBridge() override;

private:
    EventChannel &channel_;
};

} // namespace runner
