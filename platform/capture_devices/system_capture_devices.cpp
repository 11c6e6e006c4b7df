#include "base/files.h"
#include "platform/capture_devices/capture_devices.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QCamera>
#include <QCameraDevice>
#include <QFileInfo>
#include <QImageCapture>
#include <QMediaCaptureSession>
#include <QMediaDevices>
#include <QTemporaryDir>
#include <QThread>
#include <QVideoFrame>
#include <QVideoSink>

namespace {

QCameraDevice find(const QString &uniqueId) {
    for (const QCameraDevice &device : QMediaDevices::videoInputs())
        if (QString::fromUtf8(device.id()) == uniqueId) return device;
    return {};
}

// The largest pictures of up to 1080 lines, at 25 a second or more if the camera has such a format.
QCameraFormat chooseFormat(const QCameraDevice &device) {
    const auto rank = [](const QCameraFormat &format) {
        const QSize size = format.resolution();
        return std::tuple(size.height() <= 1080, format.maxFrameRate() >= 25, size.width() * size.height());
    };
    const auto formats = device.videoFormats();
    const auto best = std::max_element(formats.begin(), formats.end(),
                                       [&](const auto &one, const auto &other) { return rank(one) < rank(other); });
    return best == formats.end() ? QCameraFormat() : *best;
}

QImage toPicture(QVideoFrame frame) {
    if (frame.pixelFormat() != QVideoFrameFormat::Format_Jpeg)
        return frame.toImage().convertToFormat(QImage::Format_RGB32);
    if (!frame.map(QVideoFrame::ReadOnly)) return {};
    const auto end = qScopeGuard([&frame] { frame.unmap(); });
    try {
        const auto *jpeg = reinterpret_cast<const char *>(frame.bits(0));
        return decodeLiveFrame(QByteArray::fromRawData(jpeg, frame.mappedBytes(0)), frame.width()).picture;
    } catch (const std::exception &) {
        return {}; // one damaged picture among many
    }
}

// The camera with its outputs. All of it lives in the feed's thread, since opening and closing block.
struct Pipeline : QObject {
    QCamera camera;
    QVideoSink sink;
    QImageCapture stills;
    QMediaCaptureSession session;

    explicit Pipeline(const QCameraDevice &device) : camera(device) {
        camera.setCameraFormat(chooseFormat(device));
        stills.setFileFormat(QImageCapture::JPEG);
        stills.setQuality(QImageCapture::VeryHighQuality);
        session.setCamera(&camera);
        session.setVideoSink(&sink);
        session.setImageCapture(&stills);
    }
};

class SystemFeed : public CameraFeed {
public:
    explicit SystemFeed(const CaptureDevice &device) : CameraFeed(device) {
        worker_.moveToThread(&thread_);
        thread_.start();
    }
    ~SystemFeed() override {
        switchOff();
        thread_.quit();
        thread_.wait();
    }

    QCoro::Task<QByteArray> takePhoto() override {
        const auto promise = std::make_shared<QPromise<QByteArray>>();
        promise->start();
        QMetaObject::invokeMethod(&worker_, [this, promise] { shoot(promise); });
        QFuture<QByteArray> photo = promise->future();
        co_return co_await photo;
    }

protected:
    void switchOn() override {
        QMetaObject::invokeMethod(&worker_, [this] {
            const QCameraDevice device = find(this->device().uniqueId);
            if (device.isNull()) return fail("摄像头已断开");
            pipeline_ = std::make_unique<Pipeline>(device);
            QObject::connect(&pipeline_->sink, &QVideoSink::videoFrameChanged, &worker_,
                             [this](const QVideoFrame &frame) {
                                 const QImage picture = toPicture(frame);
                                 if (!picture.isNull()) deliver(picture);
                             });
            QObject::connect(
                &pipeline_->camera, &QCamera::errorOccurred, &worker_,
                [this](QCamera::Error, const QString &text) { fail("摄像头无法使用，可能正被其他程序占用：" + text); });
            pipeline_->camera.start();
        });
    }
    void switchOff() override {
        QMetaObject::invokeMethod(&worker_, [this] { pipeline_.reset(); });
    }

private:
    void shoot(const std::shared_ptr<QPromise<QByteArray>> &promise) {
        const auto finish = [promise](const QByteArray &photo) {
            if (promise->future().isFinished()) return;
            promise->addResult(photo);
            promise->finish();
        };
        const auto refuse = [promise](const QString &reason) {
            if (promise->future().isFinished()) return;
            promise->setException(std::make_exception_ptr(std::runtime_error(reason.toStdString())));
            promise->finish();
        };
        if (!pipeline_) return refuse("摄像头未打开");
        const auto folder = std::make_shared<QTemporaryDir>(); // readable by this user only
        QImageCapture &stills = pipeline_->stills;
        const int id = stills.captureToFile(folder->filePath("photo.jpg"));
        QObject::connect(&stills, &QImageCapture::imageSaved, &worker_, [=](int saved, const QString &path) {
            if (saved == id) finish(readFile(path));
        });
        QObject::connect(&stills, &QImageCapture::errorOccurred, &worker_,
                         [=](int failed, QImageCapture::Error, const QString &text) {
                             if (failed == id) refuse(text);
                         });
        if (id < 0) refuse("摄像头尚未准备好拍照");
    }

    QThread thread_;
    QObject worker_;
    std::unique_ptr<Pipeline> pipeline_; // belongs to the thread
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

    std::vector<CaptureDevice> cameras() const override {
        std::vector<CaptureDevice> devices;
        for (const QCameraDevice &device : QMediaDevices::videoInputs())
            devices.push_back({QString::fromUtf8(device.id()), device.description(), device.description(), {}});
        return devices;
    }

    // A webcam that this user may not open is listed all the same.
    Permission permission() const override {
        for (const auto &device : cameras())
            if (device.uniqueId.startsWith("/dev/") && !QFileInfo(device.uniqueId).isReadable()) return Denied;
        return Authorized;
    }

protected:
    std::shared_ptr<CameraFeed> makeFeed(const CaptureDevice &device) override {
        return std::make_shared<SystemFeed>(device);
    }

private:
    QMediaDevices media_;
    std::vector<CaptureDevice> known_;
};

} // namespace

std::unique_ptr<CaptureDevices> systemCaptureDevices() { return std::make_unique<SystemCaptureDevices>(); }
