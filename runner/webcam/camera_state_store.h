#pragma once

#include <QObject>
#include <QVariantMap>
#include <optional>

// The webcam side of the runner. The application has cameras of its own, hence the namespace.
namespace runner {

enum class CameraState {
    idle,
    permissionDenied,
    discovering,
    connecting,
    previewStarting,
    previewRunning,
    capturePreparing,
    capturing,
    saving,
    stopped,
    error
};
QString nameOf(CameraState state);

struct CameraErrorInfo {
    QString errorCode, message, stage;
    bool recoverable = true;
    QString deviceId;
    QVariantMap toMap() const;
};

// What went wrong with a webcam. Its text is the message for the operator.
struct CameraError : std::runtime_error {
    explicit CameraError(CameraErrorInfo info)
        : std::runtime_error(info.message.toStdString()), info(std::move(info)) {}
    CameraErrorInfo info;

    static CameraError noDevice() { return CameraError({"NO_DEVICE", "没有可用相机", "discovery"}); }
    static CameraError permissionDenied() {
        return CameraError({"PERMISSION_DENIED", "相机权限被拒绝", "permission", false});
    }
    static CameraError sessionNotReady() { return CameraError({"SESSION_NOT_READY", "session 未启动", "capture"}); }
};

// Where the webcam stands, for the application: state, device and the last error. Each change is told a turn later.
class CameraStateStore : public QObject {
    Q_OBJECT

public:
    void setState(CameraState state, const std::optional<CameraErrorInfo> &error = {});
    void setConnectedDevice(const QString &id, const QString &name);
    void clearConnectedDevice() { setConnectedDevice({}, {}); }
    QString connectedDeviceName() const { return deviceName_; }
    QVariantMap toMap() const;

signals:
    void changed(const QVariantMap &change);

private:
    void addDevice(QVariantMap &map) const;

    CameraState state_ = CameraState::idle;
    std::optional<CameraErrorInfo> lastError_;
    QString deviceId_, deviceName_;
};

} // namespace runner
