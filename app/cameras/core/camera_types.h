#pragma once

#include "base/problem.h"

#include <QByteArray>
#include <QMetaEnum>
#include <QObject>
#include <optional>
#include <vector>

// The words that every part of the camera side shares. The enumerations' member names appear in log lines, so they are
// texts, too: nameOf() gives them.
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

// What the operator reads.
QString labelOf(LinkState state);
QString labelOf(Transport transport);

} // namespace camera

// One entry of a device list. The id begins with the prefix of the driver that serves the camera, such as "webcam:".
struct CameraDescriptor {
    QString id, name, model, manufacturer;
    camera::Transport transport = camera::Transport::usb;
    camera::Availability status = camera::Availability::idle;
    QString body;            // which one it is, on whatever road: see bodyOf(); empty if unknown
    int batteryPercent = -1; // negative: unknown
    int storageFreeMb = 0, storageTotalMb = 0;
    QString lens;

    bool operator==(const CameraDescriptor &) const = default;
};
using CameraList = std::vector<CameraDescriptor>;

QStringList idsOf(const CameraList &cameras);
const CameraDescriptor *findCamera(const CameraList &cameras, const QString &id); // null: it is not there

// One of a camera's settings: what it is, and what the camera would take.
struct CameraProperty {
    std::optional<qint64> current = {};
    std::vector<qint64> options = {};

    bool operator==(const CameraProperty &) const = default;
};

// The same camera has one name on all its roads and after each plugging in: maker and serial number, or the USB port
// where it tells no number.
QString bodyOf(const QString &manufacturer, const QString &serialNumber, const QString &usbPort);

// The camera behind one device id, for as long as the application runs. CameraHub owns it.
class CameraDevice : public QObject {
    Q_OBJECT

public:
    explicit CameraDevice(CameraDescriptor descriptor);

    const CameraDescriptor &descriptor() const { return descriptor_; }
    camera::LinkState state() const { return state_; }
    void setDescriptor(const CameraDescriptor &descriptor);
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

// A failed camera command, with the message that people read.
struct CameraError : Problem {
    CameraError(const QString &code, camera::ErrorKind category, QString stage, bool recoverable, const QString &text,
                const QString &reason = {});

    camera::ErrorKind category;
    QString stage;
    bool recoverable;
};
