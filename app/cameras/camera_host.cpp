/*
 * Drives one camera, named by its key, through CameraService. Opening, closing and the live
 * picture go one of two ways, chosen anew at each call: to the camera's driver if one serves it,
 * else to the runner by way of the service. Warming up and taking a photo are left to the service
 * in both cases. Besides, it watches the service's list and tells when its camera leaves or comes
 * back.
 */
#include "cameras/camera_host.h"

using namespace camera;

ServiceCameraHost::ServiceCameraHost(QString deviceKey, CameraService &service)
    : deviceKey_(std::move(deviceKey)), service_(service), wasPresent_(isPresent()) {
    connect(&service_, &CameraService::devicesChanged, this, [this] {
        const bool present = isPresent();
        // The list changes for other cameras too, so only a change of this one's presence is told:
        // true to true ends here, true to false goes on to lost().
        if (std::exchange(wasPresent_, present) == present) return;
        if (present) return emit found();
        emit lost(CameraError("DEVICE_LOST", ErrorKind::connectionLost, "runtime", true, "相机已断开: " + deviceKey_));
    });
}

bool ServiceCameraHost::isPresent() const { return idsOf(service_.devices()).contains(deviceKey_); }

QString ServiceCameraHost::kind() const { return driver() ? driver()->id() : "avf"; }

QCoro::Task<> ServiceCameraHost::open() {
    if (CameraDriver *own = driver()) {
        auto connection = own->connectCamera(deviceKey_);
        co_await connection;
        co_return;
    }
    auto connection = service_.connectCamera(deviceKey_);
    if (!co_await connection)
        throw CameraError("CONNECT_FAILED", ErrorKind::connectionLost, "open", true, "相机连接失败: " + deviceKey_);
}

QCoro::Task<> ServiceCameraHost::close() {
    // With a driver the connection is left as it is; only the runner's is ended.
    if (driver()) co_return;
    auto end = service_.disconnectCamera();
    co_await end;
}

QCoro::Task<> ServiceCameraHost::prepare(CommandContext context) {
    auto warmUp = service_.prepareForCapture(deviceKey_, context.requestId);
    co_await warmUp;
}

std::unique_ptr<LiveFrames> ServiceCameraHost::startPreview() {
    if (CameraDriver *own = driver()) return own->liveViewFrames(deviceKey_);
    auto frames = std::make_unique<LiveFrames>();
    const QPointer<LiveFrames> listener = frames.get();
    connect(&service_, &CameraService::previewChanged, frames.get(), [listener](bool running) {
        if (running)
            emit listener->started();
        else
            emit listener->ended();
    });
    async::detach(frames.get(), startRunnerPreview(listener),
                  [listener](const Problem &problem) { emit listener->failed(problem.text()); });
    return frames;
}

QCoro::Task<> ServiceCameraHost::startRunnerPreview(QPointer<LiveFrames> listener) {
    auto start = service_.startPreview();
    const bool started = co_await start;
    // The caller owns the frames and may have dropped them while the runner started, so the
    // pointer is looked at again after the wait.
    if (!started && listener) emit listener->failed("预览启动失败: " + deviceKey_);
}

QCoro::Task<> ServiceCameraHost::stopPreview() {
    if (CameraDriver *own = driver()) {
        service_.endPreview(deviceKey_);
        auto stop = own->stopLiveView(deviceKey_);
        co_await stop;
        co_return;
    }
    auto stop = service_.stopPreview();
    co_await stop;
}

QCoro::Task<QByteArray> ServiceCameraHost::capture(CommandContext context) {
    auto shot = service_.takePicture(deviceKey_, context.requestId);
    co_return co_await shot;
}
