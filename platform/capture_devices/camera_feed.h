#pragma once

#include "base/async.h"

#include <QImage>
#include <QMutex>
#include <QObject>
#include <QTimer>

struct CaptureDevice {
    QString uniqueId; // the same whenever it is plugged in at this place
    QString name, modelId, manufacturer;
    QString serialNumber, usbPort; // empty: unknown
    bool operator==(const CaptureDevice &) const = default;
};

// An opened webcam. A device opens once, so all who want its picture share this object; it runs while anybody has
// started it. Lives on the GUI thread, while pictures are made in a thread of the device.
class CameraFeed : public QObject {
    Q_OBJECT

public:
    explicit CameraFeed(CaptureDevice device);

    const CaptureDevice &device() const { return device_; }

    // Ends with the first picture. Throws with a message for the operator; then it doesn't run for this caller.
    QCoro::Task<> start();
    void stop(); // one for each start that ended well
    bool isRunning() const { return hasPicture_; }

    QImage picture() const; // the newest one, BGRA in memory
    std::chrono::steady_clock::time_point pictureTime() const;

    virtual QCoro::Task<QByteArray> takePhoto() = 0; // as JPEG, in the device's largest size

signals:
    void pictureArrived(); // whoever is late gets only the newest
    void interrupted(const QString &reason);
    void resumed();
    void stopped(); // by the last one who had started it

protected:
    virtual void switchOn() = 0;
    virtual void switchOff() = 0;

    // From any thread.
    void deliver(const QImage &picture);
    void fail(const QString &reason);

private:
    void announce();
    void settle(const QString &problem);
    void interrupt(const QString &reason);

    const CaptureDevice device_;
    int users_ = 0;
    bool hasPicture_ = false;
    QTimer silence_;
    std::shared_ptr<QPromise<QString>> opening_; // its problem, or nothing

    mutable QMutex mutex_; // guards what follows
    QImage newest_;
    std::chrono::steady_clock::time_point newestTime_;
    bool announced_ = false;
};
