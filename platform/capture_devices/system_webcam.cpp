/*
 * Runs one webcam in a thread of its own. The public methods just queue work there, in the order
 * of the calls, so none of them waits for the driver. Pictures and failures come from the stream's
 * threads: pictures are handled on the spot under the mutex, while whatever replaces the stream is
 * queued to the object's thread. A photo is a promise in a list, which the next suitable picture
 * fulfils; if the camera's photo format is larger than the live one, the stream changes over and
 * back for it.
 */
#include <gst/gst.h> // before Qt, whose keywords are names in GLib

#include "platform/capture_devices/system_webcam.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QThread>

using namespace std::chrono_literals;

// When the thread has finished, the object and the thread delete themselves. The object must have
// no parent, or Qt would refuse to move it, and must not be deleted from outside.
SystemWebcam::SystemWebcam(Listener listener) : listener_(std::move(listener)) {
    auto *thread = new QThread;
    connect(thread, &QThread::finished, this, &QObject::deleteLater);
    connect(thread, &QThread::finished, thread, &QObject::deleteLater);
    moveToThread(thread);
    thread->start();
}

void SystemWebcam::open(const Device &device) {
    QMetaObject::invokeMethod(this, [this, device] { openNow(device); });
}

void SystemWebcam::close() {
    QMetaObject::invokeMethod(this, [this] { closeNow(); });
}

void SystemWebcam::takePhoto(const Photo &photo) {
    QMetaObject::invokeMethod(this, [this, photo] { takePhotoNow(photo); });
}

// Gives up the waiting photos. If the silence came in the photo format, the live format is tried
// instead, and later photos use it too.
void SystemWebcam::pictureBrokeOff(const QString &reason) {
    QMetaObject::invokeMethod(this, [this, reason] {
        failPhotos(reason);
        if (leavePhotoFormat()) stream(live_);
    });
}

void SystemWebcam::end() {
    {
        // onFrame() and onFailure() call the listener with this mutex held, so end() waits for a
        // call that is under way, and none follows. For the same reason the listener itself must
        // not call end(): the mutex isn't recursive.
        const QMutexLocker lock(&mutex_);
        listener_ = {};
    }
    // Closing may hang, but in the webcam's thread and not the caller's. The object may be gone as
    // soon as this has run, so nobody may use it after end().
    QMetaObject::invokeMethod(this, [this] {
        closeNow();
        thread()->quit();
    });
}

void SystemWebcam::openNow(const Device &device) {
    closeNow(); // the one that fell silent would keep the new one out
    // Formats are worked out once per device object, so a photo size found not to work stays given
    // up when the same webcam is stopped and started. The held pointer keeps the old address from
    // being used again for another device.
    if (device_ != device) {
        device_ = device;
        GstCaps *offered = gst_device_get_caps(device.get());
        live_ = liveFormat(offered);
        photo_ = photoFormat(offered);
        if (offered) gst_caps_unref(offered);
    }
    stream(live_);
}

void SystemWebcam::closeNow() {
    stream_.reset();
    failPhotos("摄像头已停止");
}

void SystemWebcam::stream(const WebcamFormat &format) {
    stream_.reset(); // a webcam has one at a time
    {
        const QMutexLocker lock(&mutex_);
        // With 1280×720 live and 2560×1440 for photos, 3686400 pixels exceed 921600 and this is
        // true; with equal sizes it stays false. It is set before the stream exists, whose threads
        // may deliver at once.
        forPhoto_ = format.pixels() > live_.pixels();
        firstFrame_.reset();
    }
    stream_ = std::make_unique<WebcamStream>(
        device_.get(), format,
        WebcamStream::Listener{
            .frame = [this](const QImage &picture, const QByteArray &jpeg) { onFrame(picture, jpeg); },
            .failure = [this, number = ++streams_](const QString &reason) { onFailure(number, reason); }});
}

void SystemWebcam::takePhotoNow(const Photo &photo) {
    const bool isOpen = stream_ != nullptr;
    bool changes = false;
    {
        const QMutexLocker lock(&mutex_);
        // A stream already in the photo format is left as it is, and the new photo joins those
        // waiting. With equal sizes there is no change either: the next live picture is the photo.
        changes = isOpen && !forPhoto_ && photo_.pixels() > live_.pixels();
    }
    if (changes) stream_.reset(); // first, or a live picture would pass for the photo
    {
        const QMutexLocker lock(&mutex_);
        photos_.push_back(photo);
    }
    if (!isOpen) return failPhotos("摄像头已停止");
    if (changes) stream(photo_);
}

// Whoever swaps the list out under the mutex owns its promises, so none is finished twice. They
// are finished after unlocking, so code that waits for them doesn't run under the mutex.
void SystemWebcam::failPhotos(const QString &reason) {
    std::vector<Photo> photos;
    {
        const QMutexLocker lock(&mutex_);
        photos.swap(photos_);
    }
    for (const Photo &photo : photos) {
        photo->setException(std::make_exception_ptr(std::runtime_error(reason.toStdString())));
        photo->finish();
    }
}

// True: the camera promised a size that it doesn't deliver. From now on its live pictures have to do.
bool SystemWebcam::leavePhotoFormat() {
    const QMutexLocker lock(&mutex_);
    if (!forPhoto_ || !stream_) return false;
    // With both formats equal, takePhotoNow() no longer changes the stream. A caller who gets true
    // has to start the live stream; the photos still waiting stay in the list for it.
    photo_ = live_;
    return true;
}

void SystemWebcam::backToLive() {
    {
        const QMutexLocker lock(&mutex_);
        // If another photo was asked for since the last one was given, the stream stays large and
        // its next picture serves that one; going back is then queued again.
        if (!forPhoto_ || !stream_ || !photos_.empty()) return;
    }
    stream(live_);
}

// In a thread of the stream, as the next one.
void SystemWebcam::onFrame(const QImage &picture, const QByteArray &jpeg) {
    constexpr auto untilExposureSettles = 400ms;
    std::vector<Photo> photos;
    bool wasForPhoto = false;
    {
        const QMutexLocker lock(&mutex_);
        if (listener_.picture) listener_.picture(picture);
        const auto now = std::chrono::steady_clock::now();
        if (!firstFrame_) firstFrame_ = now;
        // Pictures of this time are shown but don't become photos. At ten pictures a second those
        // at 0, 100, 200 and 300 ms are passed over, and the one at 400 ms is taken.
        if (forPhoto_ && now - *firstFrame_ < untilExposureSettles) return;
        photos.swap(photos_);
        wasForPhoto = forPhoto_;
    }
    if (photos.empty()) return;
    // The camera's own JPEG is handed on unchanged; only a picture that came without one is
    // encoded here, outside the mutex.
    const QByteArray photo = jpeg.isEmpty() ? encodeLiveFrame(picture, 95) : jpeg;
    for (const Photo &waiting : photos) {
        waiting->addResult(photo);
        waiting->finish();
    }
    // Queued, because going back destroys the stream, which is still in the middle of this call.
    if (wasForPhoto)
        QMetaObject::invokeMethod(
            this, [this] { backToLive(); }, Qt::QueuedConnection);
}

// The number tells a late report from a current one: if stream 3 fails but stream 4 runs by the
// time this is handled, 3 ≠ 4 and the report is dropped. The comparison is made in the object's
// thread, where the count changes.
void SystemWebcam::onFailure(int number, const QString &reason) {
    const auto tell = [this, number, reason] {
        if (number != streams_) return;               // that one is given up already
        if (leavePhotoFormat()) return stream(live_); // whose next picture is the photo
        const QMutexLocker lock(&mutex_);
        if (listener_.failure) listener_.failure("摄像头无法使用，可能正被其他程序占用：" + reason);
    };
    QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
}
