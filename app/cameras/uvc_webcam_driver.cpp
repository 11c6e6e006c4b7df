/*
 * Offers the computer's video devices as cameras with listing, photos and live pictures. The
 * driver keeps one session open at a time. Opening, closing and shooting are handed to work_,
 * where a release waits for a running photo. A counter per device in generations_ rises with each
 * release, so an opening begun before it fails instead of bringing the camera back.
 */
#include "cameras/uvc_webcam_driver.h"

#include "base/worker.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QDebug>

using namespace std::chrono_literals;

// A unique id may hold colons, too.
static QString keyOf(const QString &deviceKey) { return deviceKey.mid(deviceKey.startsWith("webcam:") ? 7 : 0); }

UvcWebcamDriver::UvcWebcamDriver(CaptureDevices &devices) : devices_(devices) {
    const auto lookAnew = [this] {
        async::detach(this, discarded(discover()),
                      [](const Problem &problem) { qWarning().noquote() << "[UvcWebcamDriver]" << problem.logged(); });
    };
    connect(&devices_, &CaptureDevices::attached, this, lookAnew);
    connect(&devices_, &CaptureDevices::detached, this, lookAnew);
}

UvcWebcamDriver::~UvcWebcamDriver() { closeSession(); }

QCoro::Task<CameraList> UvcWebcamDriver::listDevices() {
    CameraList cameras;
    for (const CaptureDevice &device : devices_.cameras()) {
        CameraDescriptor camera;
        // keyOf() takes this prefix off again, and just this one: webcam:usb:3 becomes usb:3.
        camera.id = "webcam:" + device.uniqueId;
        camera.name = device.name.isEmpty() ? QString("Webcam %1").arg(cameras.size() + 1) : device.name;
        camera.model = device.uniqueId;
        camera.manufacturer = device.manufacturer.isEmpty() ? "UVC" : device.manufacturer;
        camera.body = bodyOf(camera.manufacturer, device.serialNumber, device.usbPort);
        cameras.push_back(camera);
    }
    co_return std::move(cameras);
}

QCoro::Task<CameraList> UvcWebcamDriver::discover() {
    auto listing = listDevices();
    const CameraList cameras = co_await listing;
    emit devicesChanged(cameras);
    const QStringList ids = idsOf(cameras);
    QStringList gone;
    // The keys are collected first: release() suspends, and opening_ may change meanwhile, which
    // would break an iteration over it.
    for (const auto &[key, opening] : opening_)
        if (!ids.contains("webcam:" + key)) gone += key;
    for (const QString &key : std::as_const(gone)) {
        auto releasing = release(key);
        co_await releasing;
        opening_.erase(key);
    }
    auto present = listDevices(); // a release may have waited for a photo
    co_return co_await present;
}

QCoro::Task<UvcWebcamDriver::Session> UvcWebcamDriver::openSession(QString deviceKey) {
    const QString key = keyOf(deviceKey);
    auto session = opening_[key].run([this, key] {
        // The generation is noted when the work is handed over, not when it runs; a release in
        // between makes openNow() fail.
        return work_.run([this, key, generation = generations_.value(key)] { return openNow(key, generation); });
    });
    co_return co_await session;
}

void UvcWebcamDriver::requireCurrent(const QString &key, int generation) const {
    // A device that was never released has no entry and counts as generation 0.
    if (generations_.value(key) != generation) throw Problem("摄像头已停止或断开，请重新选择设备");
}

QCoro::Task<UvcWebcamDriver::Session> UvcWebcamDriver::openNow(QString key, int generation) {
    requireCurrent(key, generation);
    // A running session of the same device is used again. Otherwise the open one is closed first,
    // even if it belongs to another device.
    if (open_ && openKey_ == key && open_->isRunning()) co_return Session(open_);
    closeSession();
    if (devices_.permission() == CaptureDevices::Denied || devices_.permission() == CaptureDevices::Restricted)
        throw Problem("摄像头未返回预览画面，请检查系统相机权限");
    Session session = devices_.open(key);
    auto starting = session->start();
    co_await starting;
    // release() may have raised the counter while the camera started. The new session isn't in
    // open_ yet, so closeSession() couldn't stop it; it is stopped here before the exception.
    if (generations_.value(key) != generation) session->stop();
    requireCurrent(key, generation);
    openKey_ = key;
    open_ = session;
    emit opened("webcam:" + key);
    co_return std::move(session);
}

void UvcWebcamDriver::closeSession() {
    // open_ is emptied before stop() is called, so whatever stop() sets off finds no open session.
    if (const Session session = std::exchange(open_, nullptr)) session->stop();
    openKey_.clear();
}

QCoro::Task<> UvcWebcamDriver::release(QString deviceKey) {
    const QString key = keyOf(deviceKey);
    // Raised at once and not within work_, so openings that already wait there are outdated, too.
    ++generations_[key];
    auto closing = work_.run([this, key] { return closeNow(key); });
    co_await closing;
}

QCoro::Task<> UvcWebcamDriver::closeNow(QString key) {
    // By the time this runs, another device may have been opened; its session stays.
    if (openKey_ == key) closeSession();
    co_return;
}

QCoro::Task<> UvcWebcamDriver::connectCamera(QString deviceKey) {
    auto opening = openSession(deviceKey);
    co_await opening;
}

QCoro::Task<QByteArray> UvcWebcamDriver::capture(QString deviceKey, ShotWish) {
    auto opening = openSession(deviceKey);
    const Session session = co_await opening;
    auto shot = work_.run([this, key = keyOf(deviceKey), session] { return shootNow(key, session); });
    co_return co_await shot;
}

QCoro::Task<QByteArray> UvcWebcamDriver::shootNow(QString key, Session session) {
    // Between the opening and this step another request may have closed or replaced the session.
    // The same device opened anew counts as a different session, too.
    if (openKey_ != key || open_ != session) throw Problem("所选摄像头已切换");
    auto shot = async::withTimeout(session->takePhoto(), 20s);
    QByteArray photo;
    bool late = false;
    try {
        photo = co_await shot;
    } catch (const async::TimedOut &) {
        late = true;
    }
    if (late) throw async::TimedOut("摄像头拍照超时，请检查连接后重试");
    if (photo.isEmpty()) throw Problem("拍照返回空数据");
    co_return std::move(photo);
}

namespace {

// Pages draw a webcam's pictures themselves. This is for those who want JPEG: a few frames a second.
class WebcamFrames : public LiveFrames {
public:
    void follow(const UvcWebcamDriver::Session &session) {
        session_ = session;
        connect(session.get(), &CameraFeed::pictureArrived, this, [this] { encodeNewest(); });
        connect(session.get(), &CameraFeed::interrupted, this,
                [this](const QString &reason) { emit failed(Problem(reason)); });
        connect(session.get(), &CameraFeed::stopped, this, [this] { emit ended(); });
    }

private:
    void encodeNewest() {
        // Skipped pictures aren't kept. With one every 33 ms, the picture at 0 is encoded, those
        // up to 198 ms are dropped and the one at 231 ms is taken, provided the encoding is done.
        if (encoding_ || (last_.isValid() && last_.elapsed() < 200)) return;
        last_.start();
        encoding_ = true;
        async::detach(this, encode(session_->picture(), this),
                      [](const Problem &problem) { qWarning().noquote() << "[UvcWebcamDriver]" << problem.logged(); });
    }
    // The picture is handed over by value and the object through a QPointer, because the listener
    // may be gone before the worker has finished. Then the JPEG is dropped.
    static QCoro::Task<> encode(QImage picture, QPointer<WebcamFrames> self) {
        auto work = async::inWorker([picture] { return encodeLiveFrame(picture); });
        const QByteArray jpeg = co_await work;
        if (!self) co_return;
        self->encoding_ = false;
        emit self->frame(jpeg);
    }

    UvcWebcamDriver::Session session_;
    QElapsedTimer last_;
    bool encoding_ = false;
};

} // namespace

std::unique_ptr<LiveFrames> UvcWebcamDriver::liveViewFrames(const QString &deviceKey) {
    auto frames = std::make_unique<WebcamFrames>();
    // The frames object is returned without waiting for the camera to open; a failed opening
    // arrives through failed().
    async::detach(frames.get(), followSession(deviceKey, frames.get()),
                  [listener = frames.get()](const Problem &problem) { emit listener->failed(problem); });
    return frames;
}

QCoro::Task<> UvcWebcamDriver::followSession(QString deviceKey, QPointer<LiveFrames> listener) {
    auto opening = openSession(deviceKey);
    const Session session = co_await opening;
    // The listener may have been deleted while the camera opened. The cast holds because
    // liveViewFrames() passes a WebcamFrames.
    if (listener) static_cast<WebcamFrames *>(listener.get())->follow(session);
}
