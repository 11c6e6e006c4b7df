#include "platform/capture_devices/capture_devices.h"
#include "platform/capture_devices/video_picture.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QCamera>
#include <QCameraDevice>
#include <QDeadlineTimer>
#include <QDir>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QMutex>
#include <QPointer>
#include <QSet>
#include <QThread>
#include <QVideoSink>

namespace {

// Qt numbers the cameras anew each time they are plugged in. A unique id of ours is the camera's name, with a number
// for further ones of the same name; one that comes back gets the id that is free.
class UniqueIds {
public:
    QString of(const QCameraDevice &device) {
        forgetUnplugged();
        QString &id = ids_[device.id()];
        if (!id.isEmpty()) return id;
        QString free = device.description();
        for (int number = 2; ids_.values().contains(free); ++number)
            free = QString("%1 #%2").arg(device.description()).arg(number);
        return id = free;
    }
    QCameraDevice find(const QString &uniqueId) {
        for (const QCameraDevice &device : QMediaDevices::videoInputs())
            if (of(device) == uniqueId) return device;
        return {};
    }

private:
    void forgetUnplugged() {
        QSet<QByteArray> plugged;
        for (const QCameraDevice &device : QMediaDevices::videoInputs())
            plugged << device.id();
        ids_.removeIf([&](const auto &entry) { return !plugged.contains(entry.key()); });
    }

    QHash<QByteArray, QString> ids_;
};

// The largest pictures of up to 1080 lines, at 25 a second or more if the camera has such a format.
QCameraFormat chooseFormat(const QCameraDevice &device) {
    const auto rank = [](const QCameraFormat &format) {
        const QSize size = format.resolution();
        return std::tuple(canBecomePicture(format.pixelFormat()), size.height() <= 1080, format.maxFrameRate() >= 25,
                          size.width() * size.height());
    };
    const auto formats = device.videoFormats();
    const auto best = std::max_element(formats.begin(), formats.end(),
                                       [&](const auto &one, const auto &other) { return rank(one) < rank(other); });
    return best == formats.end() ? QCameraFormat() : *best;
}

struct Pipeline : QObject {
    QCamera camera;
    QVideoSink sink;
    QMediaCaptureSession session;

    explicit Pipeline(const QCameraDevice &device) : camera(device) {
        camera.setCameraFormat(chooseFormat(device));
        session.setVideoSink(&sink); // first: putting it into a stream that flows can stop that for good
        session.setCamera(&camera);
    }
};

// An open webcam in a thread of its own, since opening and closing block, and for ever if the driver hangs. So nobody
// waits for this object: it ends by itself after end().
class Webcam : public QObject {
public:
    using Photo = std::shared_ptr<QPromise<QByteArray>>;
    struct Listener { // called in the webcam's thread
        std::function<void(const QImage &)> picture;
        std::function<void(const QString &)> failure;
    };

    explicit Webcam(Listener listener) : listener_(std::move(listener)) {
        auto *thread = new QThread;
        connect(thread, &QThread::finished, this, &QObject::deleteLater);
        connect(thread, &QThread::finished, thread, &QObject::deleteLater);
        moveToThread(thread);
        thread->start();
    }

    void open(const QCameraDevice &device) {
        QMetaObject::invokeMethod(this, [this, device] { openNow(device); });
    }
    void close() {
        QMetaObject::invokeMethod(this, [this] { closeNow(); });
    }
    void takePhoto(const Photo &photo) {
        QMetaObject::invokeMethod(this, [this, photo] {
            photos_.push_back(photo);
            if (!pipeline_) closeNow();
        });
    }
    void failPhotos(const QString &reason) {
        QMetaObject::invokeMethod(this, [this, reason] { failPhotosNow(reason); });
    }
    void end() { // the listener hears nothing more
        {
            const QMutexLocker lock(&mutex_);
            listener_ = {};
        }
        QMetaObject::invokeMethod(this, [this] {
            closeNow();
            thread()->quit();
        });
    }

private:
    void openNow(const QCameraDevice &device) {
        closeNow(); // the one that fell silent would keep the new one out
        pipeline_ = std::make_unique<Pipeline>(device);
        connect(&pipeline_->sink, &QVideoSink::videoFrameChanged, this, [this](const QVideoFrame &frame) {
            const QImage picture = toPicture(frame);
            if (picture.isNull()) return;
            tell(&Listener::picture, picture);
            handOut(picture);
        });
        connect(&pipeline_->camera, &QCamera::errorOccurred, this, [this](QCamera::Error, const QString &text) {
            tell(&Listener::failure, "摄像头无法使用，可能正被其他程序占用：" + text);
        });
        pipeline_->camera.start();
    }
    void closeNow() {
        pipeline_.reset();
        failPhotosNow("摄像头已停止");
    }
    void failPhotosNow(const QString &reason) {
        for (const Photo &photo : std::exchange(photos_, {})) {
            photo->setException(std::make_exception_ptr(std::runtime_error(reason.toStdString())));
            photo->finish();
        }
    }
    template <class Value>
    void tell(std::function<void(const Value &)> Listener::*what, const Value &value) {
        const QMutexLocker lock(&mutex_);
        if (listener_.*what) (listener_.*what)(value);
    }
    void handOut(const QImage &picture) {
        const auto photos = std::exchange(photos_, {});
        if (photos.empty()) return;
        const QByteArray jpeg = encodeLiveFrame(picture, 95);
        for (const Photo &photo : photos) {
            photo->addResult(jpeg);
            photo->finish();
        }
    }

    QMutex mutex_;
    Listener listener_;
    std::unique_ptr<Pipeline> pipeline_; // belongs to the thread, as the photos that are waited for
    std::vector<Photo> photos_;
};

class SystemFeed : public CameraFeed {
public:
    SystemFeed(const CaptureDevice &device, std::shared_ptr<UniqueIds> ids) : CameraFeed(device), ids_(std::move(ids)) {
        connect(this, &CameraFeed::interrupted, this, [this](const QString &reason) { webcam_->failPhotos(reason); });
    }
    ~SystemFeed() override { webcam_->end(); }

    QThread *webcamThread() const { return webcam_->thread(); }

    // Webcams have no stills of their own here: QImageCapture, too, takes the next frame of the stream, and hangs. So
    // this is the next frame in full size, in the best quality.
    QCoro::Task<QByteArray> takePhoto() override {
        const auto promise = std::make_shared<QPromise<QByteArray>>();
        promise->start();
        webcam_->takePhoto(promise);
        QFuture<QByteArray> photo = promise->future();
        co_return co_await photo;
    }

protected:
    void switchOn() override {
        const QCameraDevice device = ids_->find(this->device().uniqueId);
        if (device.isNull()) return fail("摄像头已断开");
        webcam_->open(device);
    }
    void switchOff() override { webcam_->close(); }

private:
    const std::shared_ptr<UniqueIds> ids_;
    Webcam *const webcam_ = new Webcam({.picture = [this](const QImage &picture) { deliver(picture); },
                                        .failure = [this](const QString &problem) { fail(problem); }});
};

class SystemCaptureDevices : public CaptureDevices {
public:
    SystemCaptureDevices() : known_(cameras()) {
        connect(&media_, &QMediaDevices::videoInputsChanged, this, [this] {
            const auto before = std::exchange(known_, cameras());
            const auto tellMissing = [](const auto &some, const auto &others, const auto &tell) {
                for (const auto &device : some)
                    if (std::find(others.begin(), others.end(), device) == others.end()) tell(device.uniqueId);
            };
            tellMissing(before, known_, [this](const QString &id) { emit detached(id); });
            tellMissing(known_, before, [this](const QString &id) { emit attached(id); });
        });
    }
    // A webcam that still closes needs Qt, which ends soon.
    ~SystemCaptureDevices() override {
        const QDeadlineTimer deadline(3000);
        for (const QPointer<QThread> &thread : threads_)
            if (thread) thread->wait(deadline);
    }

    std::vector<CaptureDevice> cameras() const override {
        std::vector<CaptureDevice> devices;
        for (const QCameraDevice &device : QMediaDevices::videoInputs())
            devices.push_back({ids_->of(device), device.description(), device.description(), {}});
        return devices;
    }

    // A webcam that this user may not open may be listed all the same.
    Permission permission() const override {
        for (const QFileInfo &node : QDir("/dev").entryInfoList({"video*"}, QDir::System))
            if (!node.isReadable()) return Denied;
        return Authorized;
    }

protected:
    std::shared_ptr<CameraFeed> makeFeed(const CaptureDevice &device) override {
        const auto feed = std::make_shared<SystemFeed>(device, ids_);
        std::erase_if(threads_, [](const QPointer<QThread> &thread) { return !thread; });
        threads_.emplace_back(feed->webcamThread());
        return feed;
    }

private:
    const std::shared_ptr<UniqueIds> ids_ = std::make_shared<UniqueIds>();
    QMediaDevices media_;
    std::vector<CaptureDevice> known_;
    std::vector<QPointer<QThread>> threads_;
};

} // namespace

std::unique_ptr<CaptureDevices> systemCaptureDevices() {
    // GStreamer's PipeWire source takes a picture's memory away while we read it. Without it GStreamer asks the kernel.
    const char *ranks = "GST_PLUGIN_FEATURE_RANK";
    if (!qEnvironmentVariableIsSet(ranks)) qputenv(ranks, "pipewiredeviceprovider:NONE");
    return std::make_unique<SystemCaptureDevices>();
}
