#pragma once

#include "platform/ptp_cameras/ptp_camera_device.h"
#include "platform/ptp_usb/ptp_usb_pipe.h"
#include "platform/serial_queue/serial_queue.h"

#include <atomic>

// A camera on a USB cable. It is claimed only while a session is open, so that other programs can have it before and
// after.
class UsbPtpCamera : public PtpCameraDevice {
public:
    using Claim = std::function<std::unique_ptr<PtpUsbPipe>()>; // throws when the camera can't be had

    UsbPtpCamera(QString uuid, PtpCameraIdentity identity, Claim claim);
    ~UsbPtpCamera() override;

    QString name() const override;
    QString uuid() const override { return uuid_; }
    PtpCameraIdentity identity() const override; // with the serial number that the camera itself tells

    // Takes the name from the camera itself, since its USB name often tells no model.
    void identify(const QString &usbName, std::function<void()> done);

    void openSession(Done done) override;
    void closeSession(Done done) override;
    void sendCommand(const QByteArray &command, const QByteArray &dataOut, Answered answered) override;

    // Its commands end at once, and nothing new is sent.
    void leaveBus() { gone_ = true; }

private:
    PtpAnswer transact(uint16_t operation, std::span<const uint32_t> parameters, PtpView dataOut, uint64_t request);
    PtpAnswer transactWithin(std::chrono::seconds limit, uint16_t operation, std::span<const uint32_t> parameters);
    void claimAnew();
    void open();
    // Empty: it has none. Nothing: it could not be asked.
    std::optional<QString> askModel();
    std::optional<QString> readModel();
    void setName(const QString &name);

    const QString uuid_;
    const Claim claim_;
    mutable std::mutex nameMutex_; // of the next two
    QString name_;
    PtpCameraIdentity identity_;

    std::atomic<uint64_t> latestRequest_ = 0;
    std::atomic<bool> gone_ = false;

    std::unique_ptr<PtpUsbPipe> pipe_; // from here on only on the queue
    PtpSessionRule rule_;
    bool isUnidentified_ = false; // a camera that was taken or silent when it was asked for its name
    SerialQueue queue_;
};
