/*
 * Drives the page for whichever camera is shown. show() exchanges the camera, load() reads it, and
 * step() or choose() send a choice through the queue to writeNow(); after that checkNow() asks
 * what the camera really kept, and explain() gives a reason if it differs. The camera can be
 * exchanged during a wait, so show() raises the numbers of readings and changes, and the code
 * after a wait compares its number or its camera before it touches the page.
 */
#include "camera_control/device_params_model.h"

using namespace std::chrono_literals;
using namespace camera_param;

DeviceParamsModel::DeviceParamsModel(const CameraControl &control, NoticeService &notices)
    : control_(control), notices_(notices) {
    connect(&control_.center.hub(), &CameraHub::devicesChanged, this, [this] {
        if (!deviceKey_.isEmpty() && !isThere_()) show({});
    });
}

void DeviceParamsModel::show(const QString &deviceKey) {
    if (deviceKey == deviceKey_ && (deviceKey.isEmpty() || isThere_())) {
        if (state() == Unreadable) load(); // it may answer by now
        return;
    }
    // Must come before deviceKey_ changes, as writeNow() sends to the camera named there. Waiting
    // changes are still written if the old camera is there, and dropped if it has gone.
    isThere_() ? queue_.writeAll() : queue_.drop();
    deviceKey_ = deviceKey;
    isThere_ = control_.center.watch(deviceKey);
    ++reading_;
    for (int &change : changes_)
        ++change; // what runs was for the camera before
    loading_ = writesKelvin_ = false;
    params_ = {};
    // Kept alive past load(), whose changed() makes the page turn to the new model.
    std::unique_ptr<BrandParamsModel> before = std::move(brand_);
    if (BrandParamsModel::serves(control_.center, deviceKey))
        brand_ = std::make_unique<BrandParamsModel>(control_.center, control_.locale, deviceKey);
    load();
    if (before) before.release()->deleteLater(); // the page has let go of it by then
}

DeviceParamsModel::State DeviceParamsModel::state() const {
    if (brand_) return Brand;
    if (deviceKey_.isEmpty() || !control_.center.hasParams(deviceKey_)) return NoCamera;
    // A reading shows as Loading only while no values are known; a later one leaves the known
    // values on the page.
    if (loading_ && params_.settings.isEmpty()) return Loading;
    return params_.isAvailable() ? Ready : Unreadable;
}

void DeviceParamsModel::load() {
    const bool canRead = !brand_ && control_.center.hasParams(deviceKey_);
    if (canRead) {
        loading_ = true;
        async::detach(this, loadNow(++reading_), [this, reading = reading_](const Problem &problem) {
            qWarning().noquote() << "[DeviceCenter] 相机参数加载失败:" << problem.logged();
            if (reading != reading_) return;
            loading_ = false;
            emit changed();
        });
    }
    // Also when nothing can be read: show() relies on this to announce the new camera or that
    // there is none.
    emit changed();
}

QCoro::Task<> DeviceParamsModel::loadNow(int reading) {
    const QPointer self = this;
    auto running = control_.center.readAll(deviceKey_);
    const CameraParams params = co_await running;
    if (!self || reading != reading_) co_return;
    loading_ = false;
    params_ = params;
    emit changed();
}

QList<ParamRow> DeviceParamsModel::steps() const {
    QList<ParamRow> rows;
    for (const QString &name : namesOf(Setting::Steps)) {
        const auto choices = params_.choices(name);
        ParamRow row = paramRow(params_, name, params_.value(name), control_.locale, ParamStyle::Long);
        if (row.index < 0 && !choices.empty()) { // the nearest one
            const qint64 value = params_.value(name).value_or(0);
            // With choices 100 and 125, a value of 110 gives index 0, as 10 is less than 15; on a
            // tie the first one wins. A missing value was taken as 0.
            const auto nearest =
                std::ranges::min_element(choices, {}, [&](qint64 code) { return std::abs(code - value); });
            row.index = int(nearest - choices.begin());
        }
        rows << row;
    }
    return rows;
}

QList<ParamRow> DeviceParamsModel::modes() const {
    QList<ParamRow> rows;
    // Each row goes in front of the others, so the rows come in the reverse order of namesOf().
    for (const QString &name : namesOf(Setting::Modes))
        rows.prepend(paramRow(params_, name, params_.value(name), control_.locale, ParamStyle::Long));
    return rows;
}

void DeviceParamsModel::keep(const QString &name, std::optional<qint64> code) {
    params_.settings[name].current = code;
    emit changed();
}

void DeviceParamsModel::step(const QString &name, int index) { schedule(name, index, 600ms); }
void DeviceParamsModel::choose(const QString &name, int index) { schedule(name, index, 0ms); }

void DeviceParamsModel::schedule(const QString &name, int index, std::chrono::milliseconds pause) {
    const auto code = paramChoice(params_, name, index);
    if (!code || writesKelvin_) return;
    // Only step() shows the value before it is written; after choose() it shows once writeNow()
    // has it confirmed.
    if (pause > 0ms) keep(name, code); // the control stands there already
    // A newer change of the same setting raises the count and makes this one stale: if 5 follows
    // 4, the end of 4 shows nothing.
    const Change change{name, *code, ++changes_[name]};
    queue_.schedule(
        name, pause, [self = QPointer(this), change] { return writeNow(self, change); },
        [center = &control_.center, camera = deviceKey_, change] {
            return discarded(center->write(camera, change.name, change.code));
        });
}

QCoro::Task<> DeviceParamsModel::writeNow(QPointer<DeviceParamsModel> self, Change change) {
    // A copy, since show() may put the next camera's function into isThere_ during the wait.
    const auto isThere = self->isThere_;
    auto writing = self->control_.center.write(self->deviceKey_, change.name, change.code);
    bool isApplied = false, isRefused = false;
    try {
        isApplied = co_await writing;
    } catch (const std::exception &) { // the log has it
        isRefused = true;
    }
    if (!self || !isThere() || change.number != self->changes_.value(change.name)) co_return;
    if (isRefused) {
        // step() has shown the refused value already, so the camera's own values are read again.
        self->load();
        self->notices_.show(self->control_.locale.text("params_refused"), NoticeService::Problem, 2s);
        co_return;
    }
    if (isApplied) self->keep(change.name, change.code);
    if (isApplied && change.name == whiteBalance && change.code == kelvinMode)
        self->load(); // its colour temperature counts now
    if (isApplied && change.name == focus) co_return;
    const auto settling = isApplied ? 350ms : 0ms; // some cameras change their mind
    // With the model as context, the timer doesn't fire once the model is deleted.
    QTimer::singleShot(settling, self.data(), [self, change] {
        async::detach(self, checkNow(self, change), [](const Problem &) {}); // the camera has gone
    });
}

QCoro::Task<> DeviceParamsModel::checkNow(QPointer<DeviceParamsModel> self, Change change) {
    auto asking = self->control_.center.readKept(self->deviceKey_, change.name);
    const DeviceCenter::Kept kept = co_await asking;
    if (!self || change.number != self->changes_.value(change.name)) co_return;
    // No value, or the one that was written, leaves the page as it is.
    if (!kept.value || kept.value == change.code) co_return;
    self->keep(change.name, kept.value);
    self->explain(kept.mode);
}

// The dial stands on an automatic mode more often than anything else is wrong.
void DeviceParamsModel::explain(std::optional<qint64> mode) {
    const char *reason = "params_kept_by_dial";
    if (!mode) reason = "params_kept";
    // Mode 3, for example, gives params_kept_by_camera, 0 or 7 leave params_kept_by_dial, and a
    // missing mode keeps params_kept, as it counts as 0 here.
    if (mode.value_or(0) >= 1 && mode.value_or(0) <= 4) reason = "params_kept_by_camera";
    notices_.show(control_.locale.text(reason), NoticeService::Info, 3s);
}

void DeviceParamsModel::chooseKelvin(int value) {
    if (writesKelvin_ || loading_ || state() != Ready) return;
    queue_.schedule(
        camera_param::kelvin, 300ms, [self = QPointer(this), value] { return writeKelvinNow(self, value); },
        [center = &control_.center, camera = deviceKey_, value] { return center->applyKelvin(camera, value); });
}

QCoro::Task<> DeviceParamsModel::writeKelvinNow(QPointer<DeviceParamsModel> self, int value) {
    const QString camera = self->deviceKey_;
    // From now on schedule() takes no changes, until the result is in or show() has reset the
    // flag.
    self->writesKelvin_ = true;
    emit self->changed();
    std::optional<Problem> problem;
    auto writing = self->control_.center.applyKelvin(camera, value);
    try {
        co_await writing;
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    // After a move to another camera the flag belongs to that one; show() has cleared it already.
    if (!self || camera != self->deviceKey_) co_return;
    self->writesKelvin_ = false;
    const LocaleService &locale = self->control_.locale;
    emit self->told(problem ? locale.text("kelvin_not_applied", {{"problem", problem->text()}})
                            : locale.text("kelvin_applied", {{"kelvin", value}}));
    // The plan may have changed the white balance as well, so everything is read again, after a
    // failure too.
    self->load();
}
