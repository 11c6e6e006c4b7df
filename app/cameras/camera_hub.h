#pragma once

#include "cameras/camera_command_actor.h"
#include "cameras/core/camera_config.h"

// What the pages talk to: every camera as one object, and its commands in order. Cameras with a driver always get
// theirs through their actor; the runner's own ones only if camera.cfg says "UseActorSession".
class CameraHub : public QObject {
    Q_OBJECT

public:
    // How the camera stands that was used last.
    struct Status {
        QString deviceId, error;
        camera::LinkState state = camera::LinkState::disconnected;
        bool previewRunning = false;
        bool operator==(const Status &) const = default;
    };

    CameraHub(CameraService &service, HostLease &leases, CameraConfigStore &config);

    CameraService &service() { return service_; }
    QCoro::Task<std::vector<CameraDevice *>> listDevices();
    std::vector<CameraDevice *> devices(); // as known now; devicesChanged tells news
    CameraDevice *deviceFor(const CameraDescriptor &camera);
    CameraCommandActor &actorFor(const QString &deviceKey);
    bool isCameraWarm() const { return service_.isCameraWarm(); }
    Status status() const;

    QCoro::Task<> connectCamera(QString deviceKey); // by the operator; sessions take it until a tethered one comes
    QCoro::Task<> startPreview(QString deviceKey);  // connects first if need be
    QCoro::Task<> stopPreview(QString deviceKey);
    QCoro::Task<> warmUp(QString deviceKey); // shortly before a shot
    QCoro::Task<QByteArray> capture(QString deviceKey, QString triggerId = {});

signals:
    void devicesChanged();
    void statusChanged();

private:
    bool usesActor(const QString &deviceKey) const;
    void setLastUsed(const QString &deviceKey);
    QCoro::Task<> connectNow(QString deviceKey);
    QCoro::Task<CameraCommandActor *> connectedActor(QString deviceKey);

    CameraService &service_;
    HostLease &leases_;
    CameraConfigStore &config_;
    std::map<QString, std::unique_ptr<CameraDevice>> devices_;
    std::map<QString, std::unique_ptr<CameraCommandActor>> actors_;
    QString lastUsed_;
};
