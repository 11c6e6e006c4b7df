#pragma once

#include "platform/ptp_cameras/ptp_ports.h"
#include "ptp/ptp_camera_driver.h"

// The USB cameras that the runner doesn't drive: those of other makers, and Canon's that are no EOS. It sees them come
// and go by itself, and works with one at a time.
class NativePtpDriver : public PtpCameraDriver {
    Q_OBJECT

public:
    // Whether the runner drives the Canon at this USB port. Nothing: it doesn't know the camera's name yet.
    using IsEos = std::function<QCoro::Task<std::optional<bool>>(QString usbPort)>;

    NativePtpDriver(PtpPorts &ports, IsEos isEos);

    QString id() const override { return "native_ptp"; }
    QString displayName() const override { return "PTP/USB 相机（其他品牌）"; }

    void start();
    QCoro::Task<CameraList> listDevices() override;
    QCoro::Task<CameraList> discover() override;
    QCoro::Task<> rebuild(QString deviceKey) override;

signals:
    // A camera is there that its menu keeps from shooting. Empty: it has gone, or can.
    void obstacleFound(const QString &text);

private:
    struct Attached {
        UsbDevice device;
        std::optional<CameraDescriptor> camera; // once it is known and can shoot
    };
    void lookAtPorts();
    QCoro::Task<> identify(UsbDevice device);
    QCoro::Task<bool> isOurs(UsbDevice device);
    void list(const UsbDevice &device, const std::optional<PtpDeviceInfo> &info);
    QString keyOf(const UsbDevice &device) const;
    CameraList cameras() const;
    const Attached *find(const QString &deviceKey) const;

    NativePtpWorker::Connect roadTo(const QString &deviceKey) override;
    void learn(const QString &deviceKey, const PtpDeviceInfo &info) override;
    bool isCanon(const QString &deviceKey) const override;

    PtpPorts &ports_;
    const IsEos isEos_;
    std::map<std::string, Attached> attached_; // by the device's path
};
