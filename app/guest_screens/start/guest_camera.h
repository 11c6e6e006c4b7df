/*
 * Presents the session's camera to QML together with the progress of two searches, the first one
 * and any rescan. The id and the mirroring are read from the session camera on each call, so
 * nothing here can go stale, and one signal announces every change. The live view and the camera
 * are borrowed and must outlive the object.
 */
#pragma once

#include "cameras/live_cameras.h"
#include "session/session_camera.h"

// The camera that will take the photos, in which guests see themselves on a page, and the search for one.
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
    GuestCamera(LiveCameras &live, SessionCamera &camera);

    LiveCameras *live() const { return &live_; }
    const QString &cameraId() const { return camera_.key(); }
    // A camera that is known before the first search ends already stops the waiting display.
    bool isSearching() const { return searching_ && cameraId().isEmpty(); }
    bool isRescanning() const { return rescanning_; }
    bool isMirrored() const { return camera_.view().mirror; }

    Q_INVOKABLE void rescan();

signals:
    void changed();

private:
    static QCoro::Task<> find(SessionCamera *camera, QPointer<GuestCamera> self);
    static QCoro::Task<> lookAnew(CameraHub *cameras, QPointer<GuestCamera> self);

    LiveCameras &live_;
    SessionCamera &camera_;
    // Searching starts as true because the constructor launches the search.
    bool searching_ = true, rescanning_ = false;
};
