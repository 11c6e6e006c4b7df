#pragma once

#include "cameras/camera_hub.h"
#include "session/shot_photo.h"

// How the live picture lies to the photos that the camera takes.
struct PhotoShape {
    int quarterTurns = 0; // clockwise, from the live picture to the photo
    double aspect = 0;    // width / height of the photo; 0: as the live picture
};

// The camera that serves the guests: chosen for each of them, kept while it is there, replaced when it is gone.
class SessionCamera : public QObject {
    Q_OBJECT

public:
    SessionCamera(CameraHub &cameras, CameraConfigStore &config);

    QCoro::Task<> find(); // looks at the cameras that are known, and searches if there are none

    const QString &key() const { return key_; } // empty: none
    bool isSearching() const { return searching_; }
    // By somebody at the live picture: for the guests to come as well, unless there is an EOS on the cable, or it is a
    // webcam beside a better camera. That is chosen for them at the console only.
    void pick(QString key);
    ShotView view() const;
    void setMirror(bool mirror);                  // for this guest
    std::optional<PhotoShape> photoShape() const; // nothing until a photo or the operator has told
    void hold(bool held);                         // while it shoots, another one that appears is not taken

    void warmUp();       // shortly before a shot; a failure shows at the shot
    void cancelWarmUp(); // no shot will come

    using KeepLate = std::function<void(const QByteArray &photo)>;

    // The photo as the camera made it. Waits first until the camera is done with the guest before, and takes none if
    // this one has left meanwhile. When the shot has failed and its photo comes all the same, `keepLate` gets it.
    QCoro::Task<QByteArray> shoot(KeepLate keepLate);

signals:
    void changed();
    // Somebody has pressed the camera's own button, or nobody remembers the shot.
    void photoFound(const QString &cameraKey, const QByteArray &photo);

private:
    struct Shot {
        QString id, cameraKey;
        KeepLate keepLate;
    };

    void choose();
    void followSlip(const QStringList &cameras);
    void remember(const QString &name);
    void keepLatePhoto(const LatePhoto &photo);

    CameraHub &cameras_;
    CameraConfigStore &config_;
    bool knowsChoice_ = false; // the operator's: before that none is chosen, nor remembered
    QString key_;
    QString slipped_;       // served this guest until it left the cable: it goes on when it is back
    bool standsIn_ = false; // it is not the one that the operator wants: that one is taken as soon as it is there
    bool searching_ = true;
    bool held_ = false;
    std::optional<bool> mirror_; // nothing: as the operator has set it
    int press_ = 0;              // raised whenever one begins or ends
    SingleFlight<QByteArray> shot_;
    QList<Shot> latestShots_; // whose photos may still come
    QString shapeKey_;        // the camera of the last photo
    PhotoShape shape_;
};
