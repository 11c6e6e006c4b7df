#pragma once

#include "base/single_flight.h"
#include "cameras/ccapi_camera.h"

// Canon's bodies on the Wi-Fi, by the interface that their owner switches on in the menu: plain HTTP, without a
// password. The operator adds them by their address, for as long as the booth runs; those that answer are listed.
class CanonCcapiDriver : public CameraDriver, private BrandParamAccess {
    Q_OBJECT

public:
    // A photo that takes longer comes late, and the camera is free for the next shot.
    explicit CanonCcapiDriver(std::chrono::milliseconds patience = std::chrono::seconds(45));

    QString id() const override { return "canon_ccapi"; }
    QString displayName() const override { return "Canon CCAPI (WiFi)"; }
    bool serves(const QString &deviceKey) const override { return deviceKey.startsWith("ccapi:"); }
    CameraTimeouts timeouts() const override;

    QCoro::Task<bool> add(QString host, int port); // false: no camera answers there

    QCoro::Task<CameraList> listDevices() override { co_return cameras(); }
    QCoro::Task<CameraList> discover() override;

    QCoro::Task<> connectCamera(QString deviceKey) override;
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override;
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override;

    // The codes of their settings are not those of the common ones, so the operator gets them with the camera's words.
    BrandParamAccess *brandParams() override { return this; }
    QCoro::Task<CameraProperty> getProperty(QString deviceKey, quint32 code) override;
    QCoro::Task<> setProperty(QString deviceKey, quint32 code, qint64 value) override;

private:
    QCoro::Task<QList<BrandParam>> parameters(QString deviceKey) override;
    QCoro::Task<BrandParam> setParameter(QString deviceKey, QString name, qint64 value) override;
    CcapiCamera &cameraFor(const QString &deviceKey);
    CameraList cameras() const;
    QCoro::Task<> lookAt(CcapiCamera *camera);

    const std::chrono::milliseconds patience_;
    HttpClient http_{{}, HttpClient::Direct}; // of their own: where a camera is gone, no other call waits
    std::map<QString, std::unique_ptr<CcapiCamera>> known_;
    std::map<CcapiCamera *, SingleFlight<void>> added_;
    QTimer looking_;
};
