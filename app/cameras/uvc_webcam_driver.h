#pragma once

#include "base/chain.h"
#include "base/single_flight.h"
#include "cameras/core/camera_driver.h"
#include "platform/capture_devices/capture_devices.h"

#include <QPointer>

// Webcams as photo cameras. One is open at a time: opening another closes it. A session outlives the pages that show
// it, until its camera is released or gone.
class UvcWebcamDriver : public CameraDriver {
    Q_OBJECT

public:
    using Session = std::shared_ptr<CameraFeed>; // runs as long as it is the driver's

    explicit UvcWebcamDriver(CaptureDevices &devices);
    ~UvcWebcamDriver() override;

    QString id() const override { return "webcam"; }
    QString displayName() const override { return "UVC Webcam"; }

    QCoro::Task<CameraList> listDevices() override;
    QCoro::Task<CameraList> discover() override;

    // Who asks while the camera opens gets the same session. Takes the device key, with or without "webcam:".
    QCoro::Task<Session> openSession(QString deviceKey);
    QCoro::Task<> release(QString deviceKey);

    QCoro::Task<> connectCamera(QString deviceKey) override;
    QCoro::Task<> disconnectCamera(QString deviceKey) override { return release(deviceKey); }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override;
    QCoro::Task<> stopLiveView(QString deviceKey) override { return release(deviceKey); }
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override;

signals:
    void opened(const QString &deviceKey); // whoever wants to show it gets its session now

private:
    QCoro::Task<Session> openNow(QString key, int generation);
    QCoro::Task<> closeNow(QString key);
    QCoro::Task<QByteArray> shootNow(QString key, Session session);
    QCoro::Task<> followSession(QString deviceKey, QPointer<LiveFrames> listener);
    void closeSession();
    void requireCurrent(const QString &key, int generation) const;

    CaptureDevices &devices_;
    async::Chain work_; // everything that changes which camera is open
    QString openKey_;
    Session open_;
    std::map<QString, SingleFlight<Session>> opening_;
    QHash<QString, int> generations_; // raised by each release, so that an opening under way notices
};
