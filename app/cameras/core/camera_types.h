#pragma once

#include <QByteArray>
#include <QMetaEnum>
#include <QObject>
#include <QString>
#include <optional>
#include <stdexcept>
#include <vector>

// The words that every part of the camera side shares. The enumerations' member names appear in log lines and cross the
// channel to the runner, so they are texts, too: nameOf() gives them.
namespace camera {
Q_NAMESPACE

enum class LinkState {
    disconnected,
    scanning,
    connecting,
    connected,
    liveView,
    capturing,
    downloading,
    disconnecting,
    error,
    reconnecting
};
Q_ENUM_NS(LinkState)

enum class ServiceStage {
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
Q_ENUM_NS(ServiceStage)

enum class Availability { idle, connected, busy, error, disconnected };
Q_ENUM_NS(Availability)
enum class Transport { usb, wifi, bluetooth, native, mock };
Q_ENUM_NS(Transport)
enum class ErrorKind { busy, connectionLost, protocol, timeout, unknown };
Q_ENUM_NS(ErrorKind)
enum class CommandKind { open, startPreview, prepareCapture, shutter, disconnect, reconnect };
Q_ENUM_NS(CommandKind)
enum class HostKind { canonDaemon, edsdkWorker, nativePtp, gphoto2, uvc, systemApi }; // the road to a camera
Q_ENUM_NS(HostKind)

template <class Enum>
QString nameOf(Enum value) {
    return QMetaEnum::fromType<Enum>().valueToKey(int(value));
}

// idle when no stage has this name.
ServiceStage stageNamed(const QString &name);

// What the operator reads.
QString labelOf(LinkState state);
QString labelOf(Transport transport);

} // namespace camera

// One entry of a device list. The id begins with the prefix of the driver that serves the camera, such as "webcam:".
struct CameraDescriptor {
    QString id, name, model, manufacturer;
    camera::Transport transport = camera::Transport::usb;
    camera::Availability status = camera::Availability::idle;
    QString uniqueId;        // of the hardware; empty if unknown
    int batteryPercent = -1; // negative: unknown
    int storageFreeMb = 0, storageTotalMb = 0;
    QString lens;

    // Two bodies of one model are two cameras.
    bool operator==(const CameraDescriptor &other) const { return id == other.id; }
};
inline size_t qHash(const CameraDescriptor &descriptor, size_t seed = 0) { return qHash(descriptor.id, seed); }
using CameraList = std::vector<CameraDescriptor>;

QStringList idsOf(const CameraList &cameras);

// The camera behind one device id, for as long as the application runs. CameraHub owns it.
class CameraDevice : public QObject {
    Q_OBJECT

public:
    explicit CameraDevice(CameraDescriptor descriptor);

    const CameraDescriptor &descriptor() const { return descriptor_; }
    camera::LinkState state() const { return state_; }
    void setStatus(camera::Availability status);
    void setState(camera::LinkState state);

signals:
    void changed();

private:
    CameraDescriptor descriptor_;
    camera::LinkState state_ = camera::LinkState::disconnected;
};

// One open session with a camera. The epoch tells a late answer of an older one.
struct CameraConnection {
    QString connectionId;
    int epoch = 0;
};

// Goes with every command to a camera.
struct CommandContext {
    QString requestId, deviceKey, connectionId;
    int epoch = 0;
};

QString newRequestId();

// A failed camera command, with the message that the operator reads.
struct CameraError : std::runtime_error {
    CameraError(QString code, camera::ErrorKind category, QString stage, bool recoverable, const QString &message);
    QString message() const { return QString::fromUtf8(what()); }

    QString code;
    camera::ErrorKind category;
    QString stage;
    bool recoverable;
};

// An error that the runner reported, or that an operation of the camera service left behind.
struct CameraEventError {
    QString code = "UNKNOWN", message = "未知错误", stage = "unknown";
    bool operator==(const CameraEventError &) const = default;
};
