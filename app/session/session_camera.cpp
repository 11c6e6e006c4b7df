#include "session/session_camera.h"

SessionCamera::SessionCamera(CameraHub &cameras, CameraConfigStore &config) : cameras_(cameras), config_(config) {
    connect(&cameras_, &CameraHub::devicesChanged, this, &SessionCamera::choose);
}

QCoro::Task<> SessionCamera::find() {
    co_await config_.load();
    if (!held_) key_.clear(); // a better one may have come since the last guest
    choose();
    if (!key_.isEmpty()) co_return;
    searching_ = true;
    emit changed();
    try {
        co_await cameras_.listDevices();
    } catch (const std::exception &error) {
        qWarning().noquote() << "[SessionFlow] 相机检测失败:" << error.what();
    }
    searching_ = false;
    choose();
}

void SessionCamera::choose() {
    const CameraList &cameras = cameras_.service().devices();
    const auto isThere = [&] { return idsOf(cameras).contains(key_); };
    if (held_ && isThere()) return;
    const CameraDescriptor *camera =
        pickSessionCamera(cameras, isThere() ? key_ : QString(), config_.current().cameraName);
    const QString key = camera ? camera->id : QString();
    if (camera) searching_ = false;
    if (key != key_ && camera) {
        const auto remember = [name = camera->name](CameraConfig &config) { config.cameraName = name; };
        async::detach(this, config_.change(remember), [](const QString &) {});
    }
    key_ = key;
    emit changed();
}

ShotView SessionCamera::view() const {
    return {int(config_.current().photoRotation), config_.current().previewMirrored};
}

void SessionCamera::warmUp() {
    if (key_.isEmpty()) return;
    async::detach(this, cameras_.warmUp(key_),
                  [](const QString &problem) { qWarning().noquote() << "[SessionFlow] 对焦准备失败:" << problem; });
}

QCoro::Task<QByteArray> SessionCamera::shoot() { return cameras_.capture(key_); }

QByteArray SessionCamera::lastLiveFrame() const { return cameras_.service().frames().frame(key_); }
