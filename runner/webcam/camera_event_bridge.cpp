/*
 * Forwards the camera manager's events through the bridge's own event loop, so that a sender isn't
 * re-entered by a listener and messages still pending vanish with the bridge.
 */
#include "runner/webcam/camera_event_bridge.h"

namespace runner {

CameraEventBridge::CameraEventBridge(CameraManager &manager, EventChannel &channel) : channel_(channel) {
    const auto send = [this](const QString &event, const QVariantMap &payload) {
        QVariantMap message{{"event", event}};
        message.insert(payload);
        QMetaObject::invokeMethod(
            this, [this, message] { channel_.send(message); }, Qt::QueuedConnection);
    };
    connect(&manager, &CameraManager::happened, this, send);
    channel.setSource({.listen = [send, &manager](const QVariant &) { send("stateChanged", manager.state().toMap()); },
                       .cancel = {}});
}

// The source refers to this bridge and the manager, so the channel must not keep it any longer.
CameraEventBridge::~CameraEventBridge() { channel_.setSource({}); }

} // namespace runner
