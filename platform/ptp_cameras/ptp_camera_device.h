#pragma once

#include <QByteArray>
#include <QString>
#include <functional>
#include <memory>
#include <optional>

struct PtpReply {
    struct Error {
        QString domain;
        int code = 0;
    };
    static constexpr int sessionEndedCode = -21400;

    QByteArray data;     // the data phase without its header
    QByteArray response; // the whole response container
    std::optional<Error> error;

    // The session ended under the command.
    static PtpReply sessionEnded() { return {{}, {}, Error{"ImageCaptureCore", sessionEndedCode}}; }
    static PtpReply noAnswer() { return {{}, {}, Error{"ImageCaptureCore", -1}}; }
};

// Which body it is, by whatever road it is reached.
struct PtpCameraIdentity {
    int vendorId = 0;
    int productId = 0;
    QString serialNumber; // empty: it tells none
    QString usbPort;
};

// A camera that speaks PTP through this process. Requests come on the GUI thread and return at once.
class PtpCameraDevice {
public:
    using Done = std::function<void(const QString &error)>; // on the GUI thread; empty: it worked
    using Answered = std::function<void(const PtpReply &)>;

    virtual ~PtpCameraDevice() = default;

    virtual QString name() const = 0;
    virtual QString uuid() const = 0; // the same after the camera was plugged in again
    virtual PtpCameraIdentity identity() const = 0;

    virtual void openSession(Done done) = 0;
    virtual void closeSession(Done done) = 0;

    // Sends a command container, and data when there is some. The answer comes on a thread of the device, at most once,
    // late or never; a new command takes the place of one that hangs. `answered` must not own the device.
    virtual void sendCommand(const QByteArray &command, const QByteArray &dataOut, Answered answered) = 0;
};

using PtpCamera = std::shared_ptr<PtpCameraDevice>;
