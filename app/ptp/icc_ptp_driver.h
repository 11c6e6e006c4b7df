#pragma once

#include "base/single_flight.h"
#include "cameras/core/camera_driver.h"
#include "platform/channel/channels.h"
#include "ptp/live_audience.h"

// The tethered cameras that the runner drives. It has one connection and one live view, for one camera at a time, so
// this driver remembers whose frames arrive. A camera that leaves the cable raises the generation, and whatever was
// under way then is refused.
class IccPtpDriver : public CameraDriver {
    Q_OBJECT

public:
    IccPtpDriver(MethodChannel &methods, EventChannel &events);
    ~IccPtpDriver() override;

    QString id() const override { return "iccptp"; }
    QString displayName() const override { return "PTP/USB 相机（系统直通）"; }

    CameraTimeouts timeouts() const override;

    void startPolling(); // looks for cameras every 2 s, and whenever the runner says so
    QCoro::Task<CameraList> listDevices() override;
    QCoro::Task<CameraList> discover() override;

    QCoro::Task<> connectCamera(QString deviceKey) override;
    QCoro::Task<> disconnectCamera(QString deviceKey) override;
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override { return audience_.admit(deviceKey); }
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override;
    QCoro::Task<> takeBack(QString deviceKey, QString shotId) override;
    QCoro::Task<> prepareCapture(QString deviceKey) override;
    QCoro::Task<> cancelPrepare(QString deviceKey) override;

    bool hasParamAccess(const QString &) const override { return true; }
    QCoro::Task<QHash<quint32, CameraProperty>> getAllProperties(QString deviceKey) override;
    QCoro::Task<CameraProperty> getProperty(QString deviceKey, quint32 code) override;
    QCoro::Task<> setProperty(QString deviceKey, quint32 code, qint64 value) override;

    // Whether the runner drives the Canon at this port. Nothing: it hasn't heard its name yet.
    QCoro::Task<std::optional<bool>> isEos(QString usbPort);

    // What the USB bus tells.
    QCoro::Task<> handleUsbAttach();
    void handleUsbDetach();

private:
    struct PhotoFile {
        QString path;
        bool isInMemory = false; // it found no room on the disk, and goes once it is read
        QByteArray read() const;
    };

    // The runner ends every call by itself, some only after its own repairs. This is for an answer that got lost.
    static constexpr std::chrono::seconds lostAnswer{120};

    QCoro::Task<QVariant> call(QString method, QVariantMap arguments, std::chrono::milliseconds limit);
    QCoro::Task<CameraList> discoverNow();
    QCoro::Task<> connectNow(QString deviceKey);
    QCoro::Task<> leaveNow();
    QCoro::Task<> attachNow();
    void requestLiveView(const QString &deviceKey);
    QCoro::Task<> startLiveView(QString deviceKey);
    QCoro::Task<> endLiveView();
    void keepLatePhoto(const PhotoFile &file, const QString &deviceKey, const QString &shotId);
    void listen();
    void onEvent(const QVariant &event);
    void onFrame(const QByteArray &jpeg);
    void keepReport(const QVariantMap &report);
    void describe(CameraDescriptor &camera) const;
    void endSession();
    void handleDisconnect();

    MethodChannel &methods_;
    EventChannel &events_;
    CameraList devices_;
    QTimer discovering_, restarting_;
    bool listening_ = false;
    int generation_ = 0;

    SingleFlight<CameraList> discovery_;
    SingleFlight<void> connecting_, leaving_, attaching_, starting_;
    QString connectingDevice_, connectedDevice_;

    bool isLeaving_ = false; // a camera, as we want it

    QString frameSource_; // the camera whose frames the runner sends
    LiveAudience audience_;
    QHash<QString, QVariantMap> reports_; // what each camera has told of itself, see ICCameraPropertyCache::report()
};
