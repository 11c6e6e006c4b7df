#pragma once

#include "base/async.h"
#include "cameras/core/camera_types.h"

// One listener of a camera's live picture. Whoever holds it listens; letting go of it ends that. The driver runs one
// live view for all listeners of a camera.
class LiveFrames : public QObject {
    Q_OBJECT

signals:
    void frame(const QByteArray &jpeg);
    void started();                    // the picture runs, but is drawn by the runner: no frames will come
    void failed(const QString &error); // no frame comes after it
    void ended();                      // nor after this
    void takenOver();                  // nor after this: another camera uses the only live view there is
};

// A kind of camera. Device keys begin with the driver's id and a colon, where it doesn't say otherwise. Everything
// lives on the GUI thread; an operation throws with a message for the operator, and each one ends by itself, also when
// the camera is silent.
class CameraDriver : public QObject {
    Q_OBJECT

public:
    virtual QString id() const = 0;
    virtual QString displayName() const = 0;
    virtual bool serves(const QString &deviceKey) const { return deviceKey.startsWith(id() + ':'); }

    virtual QCoro::Task<CameraList> listDevices() = 0; // may answer from what is known already
    virtual QCoro::Task<CameraList> discover() = 0;    // looks anew

    virtual QCoro::Task<> connectCamera(QString deviceKey) = 0;
    virtual std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) = 0;
    virtual QCoro::Task<> stopLiveView(QString) { co_return; }      // where it doesn't end with its last listener
    virtual QCoro::Task<QByteArray> capture(QString deviceKey) = 0; // the photo as JPEG

    // Warm-up before a shot, and its end without one.
    virtual QCoro::Task<> prepareCapture(QString) { co_return; }
    virtual QCoro::Task<> cancelPrepare(QString) { co_return; }
    virtual QCoro::Task<> resumeLiveView(QString) { co_return; } // after a shot, where the camera needs it

    // Parameters by their code. Only drivers that can do it answer more than nothing.
    virtual bool hasParamAccess(const QString &) const { return false; }
    virtual QCoro::Task<std::optional<qint64>> getProperty(QString, quint32) { co_return std::nullopt; }
    virtual QCoro::Task<std::vector<qint64>> getPropertyOptions(QString, quint32) { co_return {}; }
    virtual QCoro::Task<> setProperty(QString, quint32 code, qint64) {
        throw CameraError("UNSUPPORTED", camera::ErrorKind::protocol, "setProperty", false,
                          QString("属性 0x%1 不支持").arg(code, 0, 16));
        co_return;
    }

signals:
    void devicesChanged(const CameraList &cameras);
};
