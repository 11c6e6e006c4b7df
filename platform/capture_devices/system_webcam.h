#pragma once

#include "platform/capture_devices/webcam_stream.h"

#include <QMutex>
#include <QObject>
#include <QPromise>
#include <chrono>
#include <optional>

// An open webcam in a thread of its own, since opening and closing block, and for ever if the driver hangs. So nobody
// waits for this object: it ends by itself after end(). Photos have the camera's largest size: where it is too slow for
// a live picture, the stream changes to it for a moment.
class SystemWebcam : public QObject {
public:
    using Device = std::shared_ptr<GstDevice>;
    using Photo = std::shared_ptr<QPromise<QByteArray>>;
    struct Listener { // called in threads of the webcam
        std::function<void(const QImage &)> picture;
        std::function<void(const QString &)> failure;
    };

    explicit SystemWebcam(Listener listener);

    void open(const Device &device);
    void close();
    void takePhoto(const Photo &photo);
    void pictureBrokeOff(const QString &reason);
    void end(); // the listener hears nothing more

private:
    void openNow(const Device &device);
    void closeNow();
    void stream(const WebcamFormat &format);
    void takePhotoNow(const Photo &photo);
    void failPhotos(const QString &reason);
    bool leavePhotoFormat();
    void backToLive();
    void onFrame(const QImage &picture, const QByteArray &jpeg);
    void onFailure(int number, const QString &reason);

    Device device_; // from here on only in the thread
    WebcamFormat live_, photo_;
    std::unique_ptr<WebcamStream> stream_;
    int streams_ = 0;

    QMutex mutex_; // guards what follows
    Listener listener_;
    std::vector<Photo> photos_;
    bool forPhoto_ = false; // the stream has the photos' format, which isn't the live picture's
    std::optional<std::chrono::steady_clock::time_point> firstFrame_;
};
