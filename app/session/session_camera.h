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
    ShotView view() const;
    std::optional<PhotoShape> photoShape() const; // nothing until a photo or the operator has told
    void hold(bool held);                         // while it shoots, another one that appears is not taken

    void warmUp();       // shortly before a shot; a failure shows at the shot
    void cancelWarmUp(); // no shot will come

    // The photo as the camera made it. Waits first until the camera is done with the guest before, and takes none if
    // this one has left meanwhile.
    QCoro::Task<QByteArray> shoot();

signals:
    void changed();

private:
    void choose();
    QCoro::Task<> finishLastShot();

    CameraHub &cameras_;
    CameraConfigStore &config_;
    QString key_;
    bool standsIn_ = false; // it is not the one that the operator wants: that one is taken as soon as it is there
    bool searching_ = true;
    bool held_ = false;
    int press_ = 0; // raised whenever one begins or ends
    SingleFlight<QByteArray> shot_;
    QString shapeKey_; // the camera of the last photo
    PhotoShape shape_;
};
