#include "session/session_camera.h"

#include "photos/jpeg_header.h"

using namespace std::chrono_literals;

static PhotoShape shapeOf(const JpegHeader &header, int rotation) {
    static constexpr int turnsByTag[] = {0, 0, 0, 2, 2, 1, 1, 3, 3};
    const int turns = rotation ? rotation / 90 : turnsByTag[std::clamp(header.orientation.value_or(1), 1, 8)];
    const double aspect = double(header.width) / header.height;
    return {turns, turns % 2 ? 1 / aspect : aspect};
}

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
    const bool stays = isThere() && !standsIn_;
    if (held_ && stays) return;
    const CameraDescriptor *camera = pickSessionCamera(cameras, stays ? key_ : QString(), config_.current().cameraName);
    standsIn_ = !camera; // better than none, until the operator's own camera is back
    if (standsIn_) camera = pickSessionCamera(cameras, isThere() ? key_ : QString(), {});
    const QString key = camera ? camera->id : QString();
    if (camera) searching_ = false;
    if (key != key_ && camera && !standsIn_) {
        const auto remember = [name = camera->name](CameraConfig &config) { config.cameraName = name; };
        async::detach(this, config_.change(remember), [](const Problem &) {});
    }
    key_ = key;
    emit changed();
}

ShotView SessionCamera::view() const {
    return {int(config_.current().photoRotation), config_.current().previewMirrored};
}

void SessionCamera::warmUp() {
    if (key_.isEmpty()) return;
    async::detach(this, cameras_.warmUp(key_), [](const Problem &problem) {
        qWarning().noquote() << "[SessionFlow] 对焦准备失败:" << problem.logged();
    });
}

void SessionCamera::cancelWarmUp() {
    if (!key_.isEmpty()) async::detach(this, cameras_.service().cancelPreFocus(key_), [](const Problem &) {});
}

void SessionCamera::hold(bool held) {
    held_ = held;
    ++press_;
}

QCoro::Task<> SessionCamera::finishLastShot() {
    if (!shot_.isRunning()) co_return;
    auto ending = async::withTimeout(shot_.settled(), 45s, "相机仍在处理上一张照片");
    co_await ending;
}

QCoro::Task<QByteArray> SessionCamera::shoot() {
    const int press = press_;
    auto waiting = finishLastShot();
    co_await waiting;
    if (press != press_) throw Problem("客人已离开");
    const QString key = key_;
    auto shooting = shot_.run([this, key] { return cameras_.capture(key, newRequestId()); });
    const QByteArray photo = co_await shooting;
    if (const JpegHeader header = readJpegHeader(photo); header.width > 0 && header.height > 0) {
        shapeKey_ = key;
        shape_ = shapeOf(header, view().rotation);
        emit changed();
    }
    co_return photo;
}

std::optional<PhotoShape> SessionCamera::photoShape() const {
    const int turns = view().rotation / 90;
    if (shapeKey_ == key_ && !key_.isEmpty() && (turns == 0 || turns == shape_.quarterTurns)) return shape_;
    return turns ? std::optional(PhotoShape{turns}) : std::nullopt;
}
