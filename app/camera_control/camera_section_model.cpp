/*
 * Serves the camera section of the settings: switches and rotation go into CameraConfigStore,
 * while ISO goes straight to the camera through DeviceCenter. The setters keep no state of their
 * own; changes in the store or among the devices are passed on as changed(). When a write fails, a
 * notice appears and changed() is emitted as well, so that a control the user has moved falls back
 * to the value that holds.
 */
#include "camera_control/camera_section_model.h"

using namespace std::chrono_literals;

CameraSectionModel::CameraSectionModel(DeviceCenter &center, CameraConfigStore &config, NoticeService &notices,
                                       const LocaleService &locale)
    : center_(center), config_(config), notices_(notices), locale_(locale) {
    connect(&config_, &CameraConfigStore::changed, this, &CameraSectionModel::changed);
    connect(&center_.hub(), &CameraHub::devicesChanged, this, &CameraSectionModel::changed);
    // The answer itself is discarded and a failure stays silent, since this reading is not
    // something the user asked for.
    if (canSetIso()) // somebody may have turned it at the camera
        async::detach(this, discarded(center_.read(camera(), camera_param::iso)), [](const Problem &) {});
}

// Picked anew at each call, so it follows the connected devices and the configuration; empty when
// no camera fits.
QString CameraSectionModel::camera() const {
    const CameraDescriptor *camera = pickSessionCamera(center_.hub().service().devices(), {}, config_.current());
    return camera ? camera->id : QString();
}

void CameraSectionModel::change(const std::function<void(CameraConfig &)> &edit) {
    async::detach(this, config_.change(edit), [this](const Problem &problem) {
        qWarning().noquote() << "[CameraConfig] 写 camera.cfg 失败:" << problem.logged();
        notices_.show(locale_.text("settings_camera_unsaved"), NoticeService::Problem, 4s);
        emit changed(); // the page shows what holds
    });
}

void CameraSectionModel::setMirrored(bool on) {
    change([on](CameraConfig &config) { config.previewMirrored = on; });
}
void CameraSectionModel::setSaveToCard(bool on) {
    change([on](CameraConfig &config) { config.saveToCard = on; });
}
void CameraSectionModel::setStopLiveView(bool on) {
    change([on](CameraConfig &config) { config.takingPhotoTurnOffLiveView = on; });
}
void CameraSectionModel::setRotation(int degrees) {
    change([degrees](CameraConfig &config) { config.photoRotation = degrees; });
}

// The camera and the last ISO are taken now, so a later change of either doesn't redirect a switch
// already under way.
void CameraSectionModel::setAutoIso(bool on) {
    async::detach(this, switchIso(&center_, camera(), on, config_.current().capIso), [this](const Problem &problem) {
        const QString text = locale_.text("params_not_applied", {{"problem", problem.text()}});
        notices_.show(text, NoticeService::Problem, 4s);
        emit changed();
    });
}

// Back to the value before the camera chose by itself, if it still offers that.
QCoro::Task<> CameraSectionModel::switchIso(DeviceCenter *center, QString camera, bool isAuto, qint64 last) {
    constexpr qint64 iso400 = 88;
    // 0 hands the choice to the camera, so switching automatic on needs no reading first.
    qint64 code = 0;
    if (!isAuto) {
        auto reading = center->read(camera, camera_param::iso);
        const auto offered = (co_await reading).options;
        // 0 may be among the offered codes but would leave automatic on, hence the test for above
        // 0. With 96 remembered and offered, ISO 800 returns; with 0 or a code no longer offered,
        // it becomes 88, ISO 400.
        code = std::ranges::count(offered, last) && last > 0 ? last : iso400;
    }
    auto applying = center->apply(camera, camera_param::iso, code);
    co_await applying;
}
