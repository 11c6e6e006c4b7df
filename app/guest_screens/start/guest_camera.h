#pragma once

#include "cameras/live_cameras.h"
#include "session/session_camera.h"

// The camera in which guests see themselves on a page, and the search for one.
class GuestCamera : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the page's model")
    Q_PROPERTY(LiveCameras *live READ live CONSTANT)
    Q_PROPERTY(QString cameraId READ cameraId NOTIFY changed) // empty: none
    Q_PROPERTY(bool searching READ isSearching NOTIFY changed)
    Q_PROPERTY(bool rescanning READ isRescanning NOTIFY changed)
    Q_PROPERTY(bool mirrored READ isMirrored NOTIFY changed)

public:
    using Choose = std::function<QString()>;

    // Without `choose` it is the one that will take the photos.
    GuestCamera(LiveCameras &live, SessionCamera &camera, Choose choose = {});

    LiveCameras *live() const { return &live_; }
    QString cameraId() const { return choose_(); }
    bool isSearching() const { return searching_ && cameraId().isEmpty(); }
    bool isRescanning() const { return rescanning_; }
    bool isMirrored() const { return camera_.view().mirror; }

    Q_INVOKABLE void rescan();

signals:
    void changed();

private:
    static QCoro::Task<> find(SessionCamera *camera, QPointer<GuestCamera> self);
    static QCoro::Task<> lookAnew(CameraService *cameras, QPointer<GuestCamera> self);

    LiveCameras &live_;
    SessionCamera &camera_;
    const Choose choose_;
    bool searching_ = true, rescanning_ = false;
};
