#pragma once

#include "base/async.h"
#include "cameras/core/camera_types.h"

#include <QHash>

// One listener of a camera's live picture. Whoever holds it listens; letting go of it ends that. The driver runs one
// live view for all listeners of a camera.
class LiveFrames : public QObject {
    Q_OBJECT

public:
    // The code of a camera's failure that has no live picture at all, and shoots all the same.
    static constexpr const char *unsupported = "LIVE_VIEW_UNSUPPORTED";

signals:
    void frame(const QByteArray &jpeg);
    void failed(const Problem &problem); // no frame comes after it
    void ended();                        // nor after this
    void takenOver();                    // nor after this: another camera uses the only live view there is
};

// How long the operations of a camera may take. After that it counts as silent, and is connected anew.
struct CameraTimeouts {
    std::chrono::milliseconds open{8000}, close{5000}, prepare{15000}, capture{45000}, rebuild{10000};
    std::chrono::milliseconds listing{10000}; // of all that the driver has
    std::chrono::milliseconds retry{500};     // before the second attempt to connect
};

// How a photo shall be taken.
struct ShotWish {
    QString id;                 // comes back with a photo that is late
    bool copyOnCard = false;    // as well, where the camera can do that: see copyOnCardTold()
    bool stopsLiveView = false; // while it is taken
};

// A photo that nobody waits for any more: its shot had failed, or had taken too long.
struct LatePhoto {
    QString deviceKey;
    QString shotId; // as capture() got it; empty: none of ours, somebody has pressed the camera's own button
    QByteArray jpeg;
};

// One setting by its maker's own name, with the words that the body has for its values.
struct BrandParam {
    struct Option {
        qint64 value = 0;
        QString label;
        QString key = {}; // instead of it, where the word is one of the pages' texts
    };
    QString name;
    qint64 current = 0;
    bool isWritable = false; // in the body's present mode
    QList<Option> options = {};
};

// What a driver offers beside the common settings, where its maker's software tells names and words by itself.
class BrandParamAccess {
public:
    virtual ~BrandParamAccess() = default;
    virtual QCoro::Task<QList<BrandParam>> parameters(QString deviceKey) = 0;
    virtual QCoro::Task<BrandParam> setParameter(QString deviceKey, QString name, qint64 value) = 0; // as it is then
};

// A kind of camera. Device keys begin with the driver's id and a colon, where it doesn't say otherwise. Everything
// lives on the GUI thread; an operation throws a Problem, and each one ends by itself, also when the camera is silent.
class CameraDriver : public QObject {
    Q_OBJECT

public:
    virtual QString id() const = 0;
    virtual QString displayName() const = 0;
    virtual bool serves(const QString &deviceKey) const { return deviceKey.startsWith(id() + ':'); }
    virtual CameraTimeouts timeouts() const { return {}; }

    virtual QCoro::Task<CameraList> listDevices() = 0; // may answer from what is known already
    virtual QCoro::Task<CameraList> discover() = 0;    // looks anew

    virtual QCoro::Task<> connectCamera(QString deviceKey) = 0;
    virtual QCoro::Task<> disconnectCamera(QString) { co_return; } // others may have it then
    virtual QCoro::Task<> rebuild(QString) { co_return; } // after a failure, when it has been left: ends what is stuck

    virtual std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) = 0;
    virtual QCoro::Task<> stopLiveView(QString) { co_return; } // where it doesn't end with its last listener

    virtual QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) = 0; // the photo as JPEG
    virtual QCoro::Task<> takeBack(QString, QString) { co_return; } // a shot given up: if it can, it fires no more

    // Warm-up before a shot, and its end without one.
    virtual QCoro::Task<> prepareCapture(QString) { co_return; }
    virtual QCoro::Task<> cancelPrepare(QString) { co_return; }
    virtual QCoro::Task<> resumeLiveView(QString) { co_return; } // after a shot, where the camera needs it

    // Settings of this very camera by their code, as they are now, for the device page and the calibration. Only
    // drivers that can do it answer more than nothing. Where a camera tells all at once, that is one question for it.
    virtual bool hasParamAccess(const QString &) const { return false; }
    virtual QCoro::Task<QHash<quint32, CameraProperty>> getAllProperties(QString) { co_return {}; }
    virtual QCoro::Task<CameraProperty> getProperty(QString, quint32) { co_return CameraProperty(); }
    // Throws with this code when the camera has answered and still has another value.
    static constexpr const char *notApplied = "NOT_APPLIED";
    virtual QCoro::Task<> setProperty(QString, quint32 code, qint64) {
        throw CameraError("UNSUPPORTED", camera::ErrorKind::protocol, "setProperty", false,
                          QString("属性 0x%1 不支持").arg(code, 0, 16));
        co_return;
    }
    virtual BrandParamAccess *brandParams() { return nullptr; } // null: it has none

signals:
    void devicesChanged(const CameraList &cameras);
    void photoCameLate(const LatePhoto &photo);
    void copyOnCardTold(const QString &deviceKey, bool works); // after a photo that was wished so
};
