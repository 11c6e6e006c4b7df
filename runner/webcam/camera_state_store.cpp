/*
 * Keeps the state, the device and the last error, and builds the maps that tell them. setState()
 * stores the new state at once but queues changed() with a map that is already filled, so two
 * quick changes each arrive with their own values. toMap() reads what holds at the moment of the
 * call.
 */
#include "runner/webcam/camera_state_store.h"

namespace runner {

// The enum's value is the index, so the names must stand in the order of CameraState:
// previewRunning is 5 and takes names[5].
QString nameOf(CameraState state) {
    static const char *names[] = {"idle",           "permissionDenied", "discovering", "connecting", "previewStarting",
                                  "previewRunning", "capturePreparing", "capturing",   "saving",     "stopped",
                                  "error"};
    return names[int(state)];
}

QVariantMap CameraErrorInfo::toMap() const {
    QVariantMap map{{"errorCode", errorCode}, {"message", message}, {"stage", stage}, {"recoverable", recoverable}};
    if (!deviceId.isEmpty()) map.insert("deviceId", deviceId);
    return map;
}

// An error says which device it was about, so the device stays then.
void CameraStateStore::setState(CameraState state, const std::optional<CameraErrorInfo> &error) {
    QVariantMap change{{"state", nameOf(state)}, {"previous", nameOf(state_)}};
    state_ = state;
    if (error) {
        // Later changes without an error leave this one in place, so toMap() goes on telling it as
        // lastError.
        lastError_ = error;
        change.insert("error", error->toMap());
    } else if (state == CameraState::idle || state == CameraState::stopped || state == CameraState::error) {
        clearConnectedDevice();
    }
    // Comes after the clearing above, so a change to stopped without an error names no device.
    addDevice(change);
    QMetaObject::invokeMethod(
        this, [this, change] { emit changed(change); }, Qt::QueuedConnection);
}

void CameraStateStore::setConnectedDevice(const QString &id, const QString &name) {
    deviceId_ = id;
    deviceName_ = name;
}

void CameraStateStore::addDevice(QVariantMap &map) const {
    if (deviceId_.isEmpty()) return;
    map.insert("deviceId", deviceId_);
    map.insert("deviceName", deviceName_);
}

QVariantMap CameraStateStore::toMap() const {
    QVariantMap map{{"state", nameOf(state_)}};
    addDevice(map);
    if (lastError_) map.insert("lastError", lastError_->toMap());
    return map;
}

} // namespace runner
