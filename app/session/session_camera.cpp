/*
 * Decides which camera serves the guest, takes photos with it and learns from each how the photos
 * lie to the live picture. find() starts the choice for a new guest, and choose() repeats it
 * whenever the hub's devices change, which covers a camera that slips off its cable and comes
 * back. shoot() takes one photo at a time and remembers the latest shots, so that a photo which
 * arrives late still finds the callback of its shot.
 */
#include "session/session_camera.h"

#include "cameras/core/network_cameras.h"
#include "platform/photo_jpeg/photo_jpeg.h"

using namespace std::chrono_literals;

// Nothing for what is no photo: the session finds that out by itself.
static std::optional<PhotoShape> shapeOf(const QByteArray &photo, int rotation) try {
    static constexpr int turnsByTag[] = {0, 0, 0, 2, 2, 1, 1, 3, 3};
    const photo_jpeg::Info info = photo_jpeg::read_info(photo_jpeg::view_of(photo));
    // A rotation set by the operator beats the photo's own tag: 270 gives 3 turns, whatever the
    // tag says.
    const int turns = rotation ? rotation / 90 : turnsByTag[int(info.turn)];
    const double aspect = double(info.stored.width) / info.stored.height;
    // An odd number of turns swaps the sides: 3000 x 2000 stored, turned once, has an aspect of
    // 0.67 instead of 1.5.
    return PhotoShape{turns, turns % 2 ? 1 / aspect : aspect};
} catch (const photo_jpeg::Error &) {
    return {};
}

static bool isWebcam(const QString &key) { return key.startsWith("webcam:"); }

SessionCamera::SessionCamera(CameraHub &cameras, CameraConfigStore &config) : cameras_(cameras), config_(config) {
    connect(&cameras_, &CameraHub::devicesChanged, this, &SessionCamera::choose);
    connect(&cameras_, &CameraHub::photoCameLate, this, &SessionCamera::keepLatePhoto);
}

QCoro::Task<> SessionCamera::find() {
    co_await config_.load();
    knowsChoice_ = true;
    mirror_.reset();
    if (!held_) { // a better one may have come since the last guest
        key_.clear();
        slipped_.clear();
    }
    // Cameras already known are enough to start with; the search below runs only if they yield
    // none.
    choose();
    if (!key_.isEmpty()) co_return;
    searching_ = true;
    emit changed();
    try {
        co_await cameras_.listDevices();
    } catch (const std::exception &error) {
        qWarning().noquote() << "[SessionFlow] 相机检测失败:" << error.what();
    }
    // Cleared before choose(), whose signal then shows the end of the search even if nothing was
    // found or the search failed.
    searching_ = false;
    choose();
}

// A cable may slip between two of the guest's photos.
void SessionCamera::followSlip(const QStringList &cameras) {
    if (!key_.isEmpty() && !standsIn_ && slipped_.isEmpty() && !cameras.contains(key_)) slipped_ = key_;
    if (!cameras.contains(slipped_)) return;
    key_ = std::exchange(slipped_, {});
    standsIn_ = false;
}

void SessionCamera::choose() {
    if (!knowsChoice_) return;
    const CameraList &cameras = cameras_.service().devices();
    const QString before = key_;
    followSlip(idsOf(cameras));
    const CameraDescriptor *present = findCamera(cameras, key_);
    const bool stays = present && !standsIn_;
    // Nothing has changed for the guest who is shooting, so nobody is told.
    if (held_ && stays && key_ == before) return;
    const CameraDescriptor *camera = stays ? present : pickSessionCamera(cameras, {}, config_.current());
    standsIn_ = !camera; // better than none, until the operator's own camera is back
    if (standsIn_) camera = present ? present : anyCamera(cameras);
    key_ = camera ? camera->id : QString();
    if (camera) searching_ = false;
    // A webcam serves where there is nothing better, and shall not be preferred to a camera that comes later.
    if (key_ != before && camera && !standsIn_ && slipped_.isEmpty() && !isWebcam(key_)) remember(camera->name);
    emit changed();
}

// Stores the camera for later guests without making this one wait. A failed write is only logged,
// as key_ already holds the choice. choose() doesn't come here while a slipped camera is awaited,
// so its replacement isn't stored.
void SessionCamera::remember(const QString &name) {
    const auto edit = [name](CameraConfig &config) { config.cameraName = name; };
    async::detach(this, config_.change(edit), [](const Problem &problem) {
        qWarning().noquote() << "[CameraConfig] 写 camera.cfg 失败:" << problem.logged();
    });
}

ShotView SessionCamera::view() const {
    return {int(config_.current().photoRotation), mirror_.value_or(config_.current().previewMirrored)};
}

void SessionCamera::setMirror(bool mirror) {
    mirror_ = mirror;
    emit changed();
}

void SessionCamera::pick(QString key) {
    const CameraList &cameras = cameras_.service().devices();
    if (held_ || !findCamera(cameras, key)) return;
    const bool isWorse = isWebcam(key) && std::ranges::any_of(cameras, [this](const CameraDescriptor &camera) {
                             return !isWebcam(camera.id) && mayServe(camera, config_.current());
                         });
    key_ = key;
    // Otherwise followSlip() would undo the pick as soon as the slipped camera came back.
    slipped_.clear();
    standsIn_ = false;
    emit changed();
    if (isWorse) return; // perhaps a child's tap
    async::detach(this, cameras_.chooseForGuests(key), [](const Problem &problem) {
        qWarning().noquote() << "[CameraConfig] 写 camera.cfg 失败:" << problem.logged();
    });
}

void SessionCamera::warmUp() {
    if (key_.isEmpty()) return;
    async::detach(this, cameras_.warmUp(key_), [](const Problem &problem) {
        qWarning().noquote() << "[SessionFlow] 对焦准备失败:" << problem.logged();
    });
}

void SessionCamera::cancelWarmUp() {
    if (!key_.isEmpty()) async::detach(this, cameras_.cancelWarmUp(key_), [](const Problem &) {});
}

void SessionCamera::hold(bool held) {
    held_ = held;
    // Counts both the beginning and the end of a hold, so a shoot() that still waits for the
    // camera notices either.
    ++press_;
}

QCoro::Task<QByteArray> SessionCamera::shoot(KeepLate keepLate) {
    const int press = press_;
    auto waiting = shot_.settled();
    co_await waiting;
    if (press != press_) throw Problem("客人已离开");
    // The key is read after the wait, so the shot goes to the camera that serves now.
    const Shot shot{newRequestId(), key_, std::move(keepLate)};
    constexpr int mostRemembered = 10;
    // Noted before the capture, because a failed capture may still deliver its photo. With an
    // eleventh shot the oldest is forgotten, and a late photo of that one goes out through
    // photoFound.
    latestShots_.prepend(shot);
    if (latestShots_.size() > mostRemembered) latestShots_.removeLast();
    auto shooting = shot_.run([this, shot] { return cameras_.capture(shot.cameraKey, shot.id); });
    const QByteArray photo = co_await shooting;
    if (const auto shape = shapeOf(photo, view().rotation)) {
        shapeKey_ = shot.cameraKey;
        shape_ = *shape;
        emit changed();
    }
    co_return photo;
}

void SessionCamera::keepLatePhoto(const LatePhoto &photo) {
    const auto shot = std::ranges::find(latestShots_, photo.shotId, &Shot::id);
    if (shot == latestShots_.end()) return emit photoFound(photo.deviceKey, photo.jpeg);
    // A copy, so that the callback stays alive even if latestShots_ changes while it runs.
    const KeepLate keepLate = shot->keepLate;
    keepLate(photo.jpeg);
}

std::optional<PhotoShape> SessionCamera::photoShape() const {
    const int turns = view().rotation / 90;
    // What the last photo taught holds only for its own camera, and only while the operator's
    // rotation is 0 or agrees. If it showed 1 turn and the rotation is now 180, the answer is 2
    // turns with the aspect unknown.
    if (shapeKey_ == key_ && !key_.isEmpty() && (turns == 0 || turns == shape_.quarterTurns)) return shape_;
    return turns ? std::optional(PhotoShape{turns}) : std::nullopt;
}
