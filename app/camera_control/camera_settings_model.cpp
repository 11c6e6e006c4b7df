/*
 * Shows one camera's settings as rows and writes what the user picks. A choice is numbered and put
 * into pending_, waits in the queue, is written by applyNow(), and once nothing is pending
 * reload() fetches the camera's own values again. Readings and changes carry numbers, so that an
 * answer overtaken by a newer one is not shown. When the camera leaves, lose() ends all this for
 * good.
 */
#include "camera_control/camera_settings_model.h"

using namespace std::chrono_literals;
using namespace camera_param;

static QString nameOf(const CameraControl &control, const QString &deviceKey) {
    const CameraDescriptor *camera = findCamera(control.live.service().devices(), deviceKey);
    return camera ? camera->name : deviceKey;
}

static std::unique_ptr<BrandParamsModel> brandOf(const CameraControl &control, const QString &deviceKey) {
    if (!BrandParamsModel::serves(control.center, deviceKey)) return {};
    return std::make_unique<BrandParamsModel>(control.center, control.locale, deviceKey);
}

CameraSettingsModel::CameraSettingsModel(const CameraControl &control, QString deviceKey)
    : control_(control), deviceKey_(std::move(deviceKey)), cameraName_(nameOf(control, deviceKey_)),
      isThere_(control.center.watch(deviceKey_)), brand_(brandOf(control, deviceKey_)),
      calibration_(control.center, control.beauty, control.locale) {
    // DeviceCenter listens to the same signal and was connected first, so its count of losses is
    // up to date when isThere_() asks.
    connect(&control_.center.hub(), &CameraHub::devicesChanged, this, [this] {
        if (connected_ && !isThere_()) lose();
    });
    connect(&control_.live.bright(), &BrightPreviewStore::changed, this, &CameraSettingsModel::changed);
    connect(&calibration_, &SceneCalibration::changed, this, &CameraSettingsModel::changed);
    connect(&calibration_, &SceneCalibration::told, this, &CameraSettingsModel::say);
    connect(&calibration_, &SceneCalibration::applied, this, &CameraSettingsModel::reload);
    updateRows();
    reload();
}

void CameraSettingsModel::say(const QString &status) {
    status_ = status;
    emit changed();
}

// Nothing sets connected_ back, so a camera that returns needs a new model. Clearing pending_ lets
// isIdle() become true again.
void CameraSettingsModel::lose() {
    connected_ = reading_ = false;
    queue_.drop();
    pending_.clear();
    params_.reset();
    updateRows();
    say(control_.locale.text("params_camera_gone"));
}

void CameraSettingsModel::reload() {
    // While a change is pending the camera may still tell the old value; applyNow() calls again
    // after each change, and the last one gets through.
    if (!connected_ || !pending_.isEmpty() || !hasParams() || brand_) return;
    reading_ = true;
    emit changed();
    // Raised before readNow() is called, because that takes its own number from readings_.
    const int reading = ++readings_;
    async::detach(this, readNow(), [this, reading](const Problem &problem) {
        if (!connected_ || reading != readings_) return;
        reading_ = false;
        say(control_.locale.text("params_read_failed", {{"problem", problem.text()}}));
    });
}

QCoro::Task<> CameraSettingsModel::readNow() {
    const QPointer self = this;
    const int number = readings_;
    auto reading = control_.center.readAll(deviceKey_);
    const CameraParams params = co_await reading;
    // The model may be deleted during the wait, so self is checked before any member.
    if (!self || !connected_ || number != readings_) co_return;
    reading_ = false;
    params_ = params;
    updateRows();
    emit changed();
}

void CameraSettingsModel::updateRows() {
    QList<ParamRow> rows;
    const CameraParams params = params_.value_or(CameraParams());
    QStringList names = namesOf(Setting::Steps);
    std::ranges::reverse(names); // the sensitivity is changed most often
    for (const QString &name : names + namesOf(Setting::Modes)) {
        // A pending code wins over the one last read, or the control would jump back until the
        // camera has confirmed.
        const auto value = pending_.contains(name) ? pending_.value(name).code : params.value(name);
        if (name != focus || !params.choices(name).empty()) rows << paramRow(params, name, value, control_.locale);
    }
    rows_ = rows;
    emit rowsChanged();
}

// DeviceCenter drops temperatures of 1000 or less, so those show as 0 too.
int CameraSettingsModel::kelvin() const { return params_ ? int(params_->value(camera_param::kelvin).value_or(0)) : 0; }

bool CameraSettingsModel::isKelvinMode() const {
    return params_ && params_->value(whiteBalance) == camera_param::kelvinMode;
}

// Also while another change is written: its list was open already.
void CameraSettingsModel::choose(const QString &name, int index) {
    const auto code = paramChoice(params_.value_or(CameraParams()), name, index);
    if (!code) return;
    DeviceCenter &center = control_.center;
    schedule(name, code, [&center, camera = deviceKey_, name, code] { return center.apply(camera, name, *code); });
}

void CameraSettingsModel::chooseKelvin(int value) {
    if (isBusy()) return;
    DeviceCenter &center = control_.center;
    // No code to show meanwhile: the new temperature appears with the reading that follows.
    schedule(camera_param::kelvin, {},
             [&center, camera = deviceKey_, value] { return center.applyKelvin(camera, value); });
}

void CameraSettingsModel::schedule(const QString &name, std::optional<qint64> code, const Write &write) {
    if (calibration_.stage() != SceneCalibration::Idle || !connected_) return;
    // Two quick choices of one setting get numbers 1 and 2, for example. When 1 ends, pending_
    // holds 2, so the entry stays and reload() holds back; when 2 ends, the entry is taken out and
    // the camera is read.
    const int number = ++lastChange_;
    pending_[name] = {number, code};
    updateRows();
    say(control_.locale.text("params_waiting"));
    // The job reports to the model; write alone knows only the center, and so can run without the
    // model.
    const auto job = [self = QPointer(this), name, number, write] { return applyNow(self, name, number, write); };
    queue_.schedule(name, 450ms, job, write);
}

QCoro::Task<> CameraSettingsModel::applyNow(QPointer<CameraSettingsModel> self, QString name, int number, Write write) {
    self->applying_ = true;
    emit self->changed();
    std::optional<Problem> problem;
    auto writing = write();
    try {
        co_await writing;
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    if (!self) co_return;
    self->applying_ = false;
    if (!self->connected_) co_return;
    const LocaleService &locale = self->control_.locale;
    if (self->pending_.value(name).number == number) {
        const auto code = self->pending_.take(name).code;
        // If another change is still pending, no reading follows yet, and rows made until then
        // show the confirmed code from here.
        if (!problem && code && self->params_) self->params_->settings[name].current = code;
    }
    self->say(problem ? locale.text("params_not_applied", {{"problem", problem->text()}})
                      : locale.text("params_applied"));
    // After a failure too: the reading puts the camera's own value back into the row.
    self->reload();
}

void CameraSettingsModel::brighten(bool on) {
    if (!isIdle()) return;
    async::detach(this, control_.live.bright().setOn(deviceKey_, on), [this](const Problem &problem) {
        say(control_.locale.text("bright_preview_failed", {{"problem", problem.text()}}));
    });
}

void CameraSettingsModel::calibrate() {
    if (!isIdle() || !connected_) return;
    // The callback lets the calibration wait for the queue; while its stage isn't Idle, schedule()
    // turns new changes away.
    calibration_.begin(deviceKey_, [self = QPointer(this)] { return self->queue_.writeAllAndWait(); });
}
