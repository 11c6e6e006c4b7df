/*
 * Carries out the service's commands: the runner is called over a method channel, and a camera
 * with a driver is warmed up and shot through that driver. Most calls are wrapped in traced(),
 * which logs how they ended, and report their progress by setStage(). takePicture() chooses the
 * road: shootWithDriver() waits for one capture within a time limit, while shootWithRunner() goes
 * step by step through connecting, preview, capture and reading the file. Failures of the channel
 * become a false result, an empty path or a log line, and the photo roads turn theirs into
 * exceptions.
 */
#include "cameras/camera_service.h"

#include "base/files.h"
#include "base/worker.h"

#include <QDebug>
#include <QDir>

using namespace camera;
using namespace std::chrono_literals;

namespace {

void note(const QString &line) { qInfo().noquote() << "[CameraService]" << line; }
void noteProblem(const Problem &problem) { note(problem.logged()); }

// Writes how the work ended, and passes its outcome on.
template <class T>
QCoro::Task<T> traced(OpTimer timer, QCoro::Task<T> work) {
    try {
        // A void result cannot be kept in a variable, so it needs a branch of its own.
        if constexpr (std::is_void_v<T>) {
            co_await work;
            timer.ok();
        } else {
            T value = co_await work;
            timer.ok();
            co_return std::move(value);
        }
    } catch (const std::exception &) {
        timer.failed(std::current_exception());
        // Passed on unchanged, so that callers can still catch by type, as the ChannelError
        // handlers below do.
        throw;
    }
}

QString messageOr(const ChannelError &error, const QString &fallback) {
    const QString message = QString::fromUtf8(error.what());
    return message.isEmpty() ? fallback : message;
}

} // namespace

OpLogContext CameraService::logContext(const QString &command, const QString &deviceKey,
                                       const QString &requestId) const {
    const CameraDriver *driver = driverFor(deviceKey);
    return {requestId, deviceKey, {}, {}, driver ? driverToken(driver->id()) : "avf", command};
}

QCoro::Task<QVariantMap> CameraService::callRunner(QString method, QVariantMap arguments) {
    // Without arguments a null value is sent and not an empty map. An answer that is no map turns
    // into an empty one, so a missing "success" reads as false in connectCamera().
    auto call = channels_.cameraMethods.call(method, arguments.isEmpty() ? QVariant() : QVariant(arguments));
    co_return (co_await call).toMap();
}

QCoro::Task<bool> CameraService::connectCamera(QString deviceKey) {
    countCompatCall("connectCamera");
    setStage(ServiceStage::connecting);
    try {
        auto connection = traced(OpTimer(logContext("connectCamera", deviceKey), CommandKind::open),
                                 callRunner("connectCamera", {{"deviceId", deviceKey}}));
        const QVariantMap answer = co_await connection;
        // The runner can refuse in two ways, by an answer without success or by a ChannelError.
        // Both set the error stage and give false; other exceptions pass through to the caller.
        if (!answer.value("success").toBool()) {
            setStage(ServiceStage::error, CameraEventError{"CONNECT_FAILED", "连接失败", "connect"});
            co_return false;
        }
        const auto listed =
            std::find_if(merged_.begin(), merged_.end(), [&](const auto &camera) { return camera.id == deviceKey; });
        // A listed camera is copied with all that is known of it. For one that is not in the list
        // a descriptor is built from the key and the name in the answer.
        current_ = listed == merged_.end() ? CameraDescriptor() : *listed;
        if (listed == merged_.end()) {
            current_->id = deviceKey;
            current_->name = answer.value("deviceName", "USB Camera").toString();
            current_->transport = Transport::native;
        }
        current_->status = Availability::connected;
        setStage(ServiceStage::idle);
        co_return true;
    } catch (const ChannelError &error) {
        note("connectCamera 失败: " + QString::fromUtf8(error.what()));
        setStage(ServiceStage::error, CameraEventError{error.code, messageOr(error, "连接失败"), "connect"});
    }
    co_return false;
}

QCoro::Task<bool> CameraService::startPreview() {
    countCompatCall("startPreview");
    if (!current_) {
        setStage(ServiceStage::error, CameraEventError{"NO_DEVICE", "没有连接的相机", "preview"});
        co_return false;
    }
    setStage(ServiceStage::previewStarting); // the runner tells when it runs
    try {
        auto start = traced(OpTimer(logContext("startPreview", currentKey()), CommandKind::startPreview),
                            callRunner("startPreview"));
        co_await start;
        co_return true;
    } catch (const ChannelError &error) {
        note("startPreview 失败: " + QString::fromUtf8(error.what()));
        setStage(ServiceStage::error,
                 CameraEventError{"PREVIEW_START_FAILED", messageOr(error, "预览启动失败"), "preview"});
    }
    co_return false;
}

QCoro::Task<> CameraService::stopPreview() {
    countCompatCall("stopPreview");
    try {
        auto stop = traced(OpTimer(logContext("stopPreview", currentKey()), {}), callRunner("stopPreview"));
        co_await stop;
        // Reached only when the runner has answered; after a ChannelError the stage stays as it
        // was.
        setStage(ServiceStage::stopped);
    } catch (const ChannelError &error) {
        note("stopPreview 失败: " + QString::fromUtf8(error.what()));
    }
}

QCoro::Task<> CameraService::disconnectCamera() {
    countCompatCall("disconnectCamera");
    try {
        auto end = traced(OpTimer(logContext("disconnectCamera", currentKey()), CommandKind::disconnect),
                          callRunner("disconnectCamera"));
        co_await end;
        // Forgotten only after the runner has confirmed the end. If the call fails, the camera
        // still counts as the current one.
        current_.reset();
        setStage(ServiceStage::stopped);
    } catch (const ChannelError &error) {
        note("disconnectCamera 失败: " + QString::fromUtf8(error.what()));
    }
}

QCoro::Task<> CameraService::prepareForCapture(QString deviceKey, QString requestId) {
    countCompatCall("prepareForCapture");
    CameraDriver *driver = driverFor(deviceKey);
    if (!driver) co_return;
    // Gives the log line an id even when the caller has none.
    if (requestId.isEmpty()) requestId = newRequestId();
    try {
        auto warmUp =
            traced(OpTimer(logContext("prepareForCapture", deviceKey, requestId), CommandKind::prepareCapture),
                   driver->prepareCapture(deviceKey));
        co_await warmUp;
    } catch (const std::exception &error) {
        // A warm-up is only a preparation, so its failure is logged and ends here, and the caller
        // can go on to the shot.
        note("⚠️ prepareForCapture 预热失败: " + QString::fromUtf8(error.what()));
    }
}

QCoro::Task<> CameraService::cancelPreFocus(QString deviceKey) {
    CameraDriver *driver = driverFor(deviceKey);
    if (!driver) co_return;
    try {
        auto end = driver->cancelPrepare(deviceKey);
        co_await end;
    } catch (const std::exception &) {
    }
}

bool CameraService::isShooting() const {
    // A driver's capture counts as long as it runs, even after shootWithDriver() has stopped
    // waiting for it.
    return runnerShoots_ ||
           std::any_of(shots_.begin(), shots_.end(), [](const auto &shot) { return shot.second.isRunning(); });
}

QCoro::Task<QByteArray> CameraService::takePicture(QString deviceKey, QString requestId) {
    countCompatCall("takePicture");
    CameraDriver *driver = driverFor(deviceKey);
    auto shot = traced(OpTimer(logContext("takePicture", deviceKey, requestId), CommandKind::shutter),
                       driver ? shootWithDriver(driver, deviceKey) : shootWithRunner(deviceKey));
    co_return co_await shot;
}

QCoro::Task<QByteArray> CameraService::shootWithDriver(CameraDriver *driver, QString deviceKey) {
    auto &shot = shots_[deviceKey];
    // The check is made for each camera key, so two cameras may shoot at once. It stands before
    // setStage(), so a refused call does not disturb the stage of the shot that runs.
    if (shot.isRunning())
        throw CameraError("CAPTURE_BUSY", ErrorKind::busy, "shutter", true, "相机仍在处理上一张照片，请稍候再拍");
    setStage(ServiceStage::capturePreparing);
    auto running =
        async::withTimeout(shot.run([driver, deviceKey] { return driver->capture(deviceKey); }), captureLimit_);
    std::optional<CameraError> problem;
    QByteArray photo;
    try {
        photo = co_await running;
    } catch (const CameraError &error) {
        problem = error;
    } catch (const async::TimedOut &error) {
        // Tells the two timeouts apart: still running means that the limit here was hit, while a
        // capture that has ended brought the driver's own timeout, whose text is then kept.
        const bool gaveUp = shot.isRunning(); // else the driver had a limit of its own
        problem.emplace("CAPTURE_TIMEOUT", ErrorKind::timeout, "shutter", true,
                        gaveUp ? "拍照超时(40s)：相机未响应，请重新扫描后再拍" : QString::fromUtf8(error.what()));
    } catch (const std::exception &error) {
        const QString text = QString::fromUtf8(error.what());
        problem = classify(std::current_exception(), "shutter", deviceKey);
        // Listeners get the raw text under one fixed code, while the caller gets the error as
        // classify() sorted it. The stage goes back to previewRunning after a failure too, so the
        // next shot is not held up by it.
        setStage(ServiceStage::previewRunning, CameraEventError{"DRIVER_CAPTURE_FAILED", text, "capture"});
        throw CameraError(*problem);
    }
    if (problem) {
        setStage(ServiceStage::previewRunning, CameraEventError{problem->code, problem->message(), "capture"});
        throw CameraError(*problem);
    }
    setStage(ServiceStage::previewRunning);
    // Not awaited: the photo is handed over at once, and a live view that does not resume is only
    // logged.
    async::detach(this, driver->resumeLiveView(deviceKey), noteProblem);
    co_return std::move(photo);
}

QCoro::Task<QString> CameraService::capturePhoto() {
    // An empty path is the sign of failure here: a wrong stage, a ChannelError and an answer
    // without "rawPath" all lead to it.
    if (stage_ != ServiceStage::previewRunning) {
        note("当前状态不允许拍照: " + nameOf(stage_));
        co_return QString();
    }
    setStage(ServiceStage::capturePreparing);
    try {
        auto capture = callRunner("capturePhoto");
        const QVariantMap answer = co_await capture;
        setStage(ServiceStage::previewRunning);
        co_return answer.value("rawPath").toString();
    } catch (const ChannelError &error) {
        note("capturePhoto 失败: " + QString::fromUtf8(error.what()));
        setStage(ServiceStage::previewRunning, CameraEventError{error.code, messageOr(error, "拍照失败"), "capture"});
    }
    co_return QString();
}

QCoro::Task<QByteArray> CameraService::shootWithRunner(QString deviceKey) {
    // Tests and sets the flag in one step. The guard is made only after the throw, so a refused
    // call cannot clear the flag of the shot that is running.
    if (std::exchange(runnerShoots_, true))
        throw CameraError("CAPTURE_BUSY", ErrorKind::busy, "shutter", true, "相机仍在处理上一张照片，请稍候再拍");
    const auto end = qScopeGuard([this] { runnerShoots_ = false; });
    // The runner works with one current camera, so a shot for another key connects that one first.
    if (currentKey() != deviceKey) {
        auto connection = connectCamera(deviceKey);
        if (!co_await connection) throw Problem("拍照失败: " + lastError_->message);
    }
    if (stage_ != ServiceStage::previewRunning) {
        auto start = startPreview();
        // The result is not looked at, because the stage decides: capturePhoto() needs
        // previewRunning, which comes from the runner and may take a moment. If it has not come
        // after 500 ms, the path is empty and the shot fails below.
        co_await start;
        const auto moment = 500ms;
        co_await QCoro::sleepFor(moment);
    }
    auto capture = capturePhoto();
    const QString path = co_await capture;
    if (path.isEmpty()) throw Problem("拍照失败");
    // Read in a worker, so that the disk does not hold up this thread.
    auto reading = async::inWorker([path] { return readFile(path); });
    QByteArray photo = co_await reading;
    // An empty file counts as a failed shot, so a caller that gets a result has bytes in it.
    if (photo.isEmpty()) throw Problem("拍照失败");
    co_return std::move(photo);
}

QCoro::Task<QString> CameraService::saveToLocal(QByteArray photo) {
    countCompatCall("saveToLocal");
    lastPhotoName_ = std::max(QDateTime::currentMSecsSinceEpoch(), lastPhotoName_ + 1);
    // The worker gets copies of the folder, the name and the photo, and so does not touch the
    // service's members from another thread.
    auto writing = async::inWorker([photo, folder = photoFolder_, name = lastPhotoName_] {
        if (!QDir().mkpath(folder)) throw Problem("无法创建文件夹 " + folder);
        QString path;
        for (qint64 number = name; path.isEmpty() || QFileInfo::exists(path); ++number)
            path = folder + QString("/capture_%1.jpg").arg(number);
        replaceFile(path, photo);
        return path;
    });
    co_return co_await writing;
}
