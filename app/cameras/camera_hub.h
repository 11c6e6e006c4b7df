#pragma once

#include "cameras/camera_command_actor.h"
#include "cameras/camera_service.h"
#include "cameras/core/camera_config.h"

// What the pages talk to: every camera as one object, and its commands in order, through an actor of its own.
class CameraHub : public QObject {
    Q_OBJECT

public:
    // How the camera stands that was used last.
    struct Status {
        QString deviceId, error;
        camera::LinkState state = camera::LinkState::disconnected;
        bool operator==(const Status &) const = default;
    };

    CameraHub(CameraService &service, HostLease &leases, CameraConfigStore &config);

    CameraService &service() { return service_; }
    QCoro::Task<std::vector<CameraDevice *>> listDevices();
    std::vector<CameraDevice *> devices(); // as known now; devicesChanged tells news
    // For each button that looks for cameras: all drivers look anew, and one that has refused shots takes them again.
    QCoro::Task<std::vector<CameraDevice *>> lookAnew();
    // A page connects to no other one before somebody has chosen it. That of the guests is the first.
    CameraList familiarCameras() const;
    CameraDevice *deviceFor(const CameraDescriptor &camera);
    CameraCommandActor &actorFor(const QString &deviceKey); // throws when no driver serves it
    Status status() const;

    QCoro::Task<> connectCamera(QString deviceKey);   // by the operator, who chooses it with that
    QCoro::Task<> chooseForGuests(QString deviceKey); // by a person: it stays until another one is chosen
    QCoro::Task<CameraCommandActor *> connectedActor(QString deviceKey);
    QCoro::Task<> stopPreview(QString deviceKey);  // on all pages, and in the camera itself
    QCoro::Task<> warmUp(QString deviceKey);       // shortly before a shot
    QCoro::Task<> cancelWarmUp(QString deviceKey); // no shot will come
    QCoro::Task<QByteArray> capture(QString deviceKey, QString shotId = {});
    // A photo that is no guest's: if it comes late, nobody gets it. It also tries whether this camera can keep a copy
    // of each photo on its card, if the operator wants that.
    QCoro::Task<QByteArray> takeTestShot(QString deviceKey);
    void setBeforeShot(std::function<void()> check) { beforeShot_ = std::move(check); } // throws if none may begin
    bool keepsCopyOnCard(const QString &deviceKey) const; // of the guests' photos: a test shot has shown that it works

signals:
    void devicesChanged();
    void statusChanged();
    void photoCameLate(const LatePhoto &photo); // whose shot had failed or taken too long, by whatever camera
    void cardRefused();                         // the guests' photos leave no copy on it any more

private:
    QCoro::Task<QByteArray> shoot(QString deviceKey, ShotWish wish);
    void rememberCard(const QString &deviceKey, bool works);
    QString bodyKey(const QString &deviceKey) const;
    void setLastUsed(const QString &deviceKey);
    void updateActors();

    CameraService &service_;
    HostLease &leases_;
    CameraConfigStore &config_;
    std::map<QString, std::unique_ptr<CameraDevice>> devices_;
    std::map<QString, std::unique_ptr<CameraCommandActor>> actors_;
    QString lastUsed_;
    std::function<void()> beforeShot_ = [] {};
};
