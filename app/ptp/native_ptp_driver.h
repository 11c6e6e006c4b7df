#pragma once

#include "base/single_flight.h"
#include "platform/ptp_cameras/ptp_ports.h"
#include "ptp/live_audience.h"
#include "ptp/native_ptp_worker.h"

#include <atomic>

// The USB cameras that the runner doesn't drive: those of other makers, and Canon's that are no EOS. It sees them come
// and go by itself, and works with one at a time.
class NativePtpDriver : public CameraDriver {
    Q_OBJECT

public:
    // Whether the runner drives the Canon at this USB port. Nothing: it doesn't know the camera's name yet.
    using IsEos = std::function<QCoro::Task<std::optional<bool>>(QString usbPort)>;

    NativePtpDriver(PtpPorts &ports, IsEos isEos);

    QString id() const override { return "native_ptp"; }
    QString displayName() const override { return "PTP/USB 相机（其他品牌）"; }
    CameraTimeouts timeouts() const override;

    void start();
    QCoro::Task<CameraList> listDevices() override;
    QCoro::Task<CameraList> discover() override;

    QCoro::Task<> connectCamera(QString deviceKey) override;
    QCoro::Task<> disconnectCamera(QString deviceKey) override;
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override { return audience_.admit(deviceKey); }
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override;
    QCoro::Task<> takeBack(QString deviceKey, QString shotId) override;
    QCoro::Task<> prepareCapture(QString deviceKey) override;

    // Only Canon's bodies number their settings as the callers do.
    bool hasParamAccess(const QString &deviceKey) const override;
    QCoro::Task<CameraProperty> getProperty(QString deviceKey, quint32 code) override;
    QCoro::Task<> setProperty(QString deviceKey, quint32 code, qint64 value) override;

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

    QCoro::Task<> connectNow(QString deviceKey);
    QCoro::Task<> showLive(QString deviceKey);
    void lose(const QString &deviceKey);
    NativePtpWorker::Events workerEvents();
    template <class Work>
    QCoro::Task<std::invoke_result_t<Work, NativePtpWorker &>> ask(QString step, Work work);

    PtpPorts &ports_;
    const IsEos isEos_;
    std::map<std::string, Attached> attached_; // by the device's path
    LiveAudience audience_;
    SingleFlight<void> connecting_;
    QString connectingKey_, connectedKey_;
    std::atomic<int> framesOnTheWay_ = 0;
    NativePtpWorker worker_; // ends first
};
