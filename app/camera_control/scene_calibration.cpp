/*
 * Leads the operator from a test shot to changed camera settings. The stages go from Options
 * through Region to Advice and back to Idle, with Working in between while a task runs. shootNow
 * takes and measures the picture, planNow settles what to measure and builds the plan, and
 * applyNow writes it. Tasks may outlive the run or the object that began them, so they carry the
 * run's number and check before they touch members again after waiting. Whatever a task throws
 * arrives in start, which ends the run with a message.
 */
#include "camera_control/scene_calibration.h"

#include "base/worker.h"
#include "beauty/metering_faces.h"
#include "camera_control/param_labels.h"
#include "pictures/photo_codec.h"

#include <QDebug>
#include <cmath>

using namespace camera_param;

namespace {

// The first is when a difference is mentioned at all, the second when what a plan leaves over
// earns a warning.
constexpr double worthSaying = 0.25, worthMending = 0.35; // stops

struct TestPicture {
    QImage photo;
    SceneAnalysis scene;
};

// Runs in a worker, so it takes all it needs as arguments. With a grey card faces aren't looked
// for, as the card alone is to be measured.
TestPicture look(const QByteArray &jpeg, bool greyCard) {
    constexpr int longSide = 960;
    TestPicture picture;
    try {
        picture.photo = decodePhoto(jpeg, longSide);
    } catch (const Problem &problem) {
        // People read this text; the decoder's own words go along for the log.
        throw Problem("试拍照片无法解码，请重试", {}, problem.logged());
    }
    const QList<QRectF> faces = greyCard ? QList<QRectF>() : detectMeteringFaces(picture.photo);
    picture.scene = analyseScene(picture.photo, {greyCard, faces, {}});
    return picture;
}

// The picture is only worth measuring if it was taken with the settings that the plan starts from.
// The stored colour temperature matters only in Kelvin mode, so elsewhere it may differ.
void requireSameSettings(const CameraParams &before, const CameraParams &after) {
    bool isSame = true;
    for (const QString &name : {aperture, shutterSpeed, iso, whiteBalance})
        isSame = isSame && before.value(name) == after.value(name);
    if (before.value(whiteBalance) == kelvinMode) isSame = isSame && before.value(kelvin) == after.value(kelvin);
    if (!isSame) throw Problem("试拍期间相机曝光或白平衡已改变，请保持参数不动后重试");
}

// Drops the sign, which the choice of text carries: -0.62 becomes "0.6".
QString oneDecimal(double value) { return QString::number(std::abs(value), 'f', 1); }

} // namespace

SceneCalibration::SceneCalibration(DeviceCenter &center, BeautySettings &beauty, const LocaleService &locale)
    : center_(center), beauty_(beauty), locale_(locale) {
    connect(&center_.hub(), &CameraHub::devicesChanged, this, [this] {
        // The stage is asked first, because isThere_ is only set once a run has begun.
        if (stage_ != Idle && !isThere_()) end(text("calibration_camera_gone"));
    });
}

void SceneCalibration::setStage(Stage stage) {
    stage_ = stage;
    emit changed();
}

void SceneCalibration::end(const QString &status) {
    // Comes before the signals, so that a task still waiting belongs to an old run by the time
    // anybody hears of the end.
    ++run_;
    setStage(Idle);
    if (!status.isEmpty()) emit told(status);
}

void SceneCalibration::begin(const QString &deviceKey, std::function<QCoro::Task<>()> pauseWrites) {
    if (stage_ != Idle) return;
    deviceKey_ = deviceKey;
    isThere_ = center_.watch(deviceKey);
    pauseWrites_ = std::move(pauseWrites);
    // Only the choices meant for one run go back to their defaults. Flash, group and the limits
    // stay as the operator last had them.
    const CalibrationOptions fresh;
    options_.autoWhiteBalance = fresh.autoWhiteBalance;
    options_.greyCard = fresh.greyCard;
    options_.keepFilm = fresh.keepFilm;
    scene_ = {};
    plan_.clear();
    photo_ = {};
    setStage(Options);
}

// The two limits of the shutter never cross: the one that was set last holds.
void SceneCalibration::setOptions(CalibrationOptions options) {
    // With both at 112, setting the flash limit to 104 pulls the slowest speed down to 104, while
    // setting the slowest speed to 120 lifts the flash limit to 120. If both change at once, the
    // flash limit holds.
    if (options.flashSync != options_.flashSync)
        options.slowestShutter = std::min(options.slowestShutter, options.flashSync);
    options.flashSync = std::max(options.flashSync, options.slowestShutter);
    if (options == options_) return;
    options_ = options;
    emit changed();
}

bool SceneCalibration::isFilmActive() const { return beauty_.choices().hasFilter(); }

void SceneCalibration::start(QCoro::Task<> task, int run) {
    // A failure is logged in any case, but one from an old run must not end the run that has begun
    // since.
    async::detach(this, std::move(task), [this, run](const Problem &problem) {
        qWarning().noquote() << "[SceneCalibration]" << problem.logged();
        if (run == run_) end(text("calibration_failed", {{"problem", problem.text()}}));
    });
}

void SceneCalibration::shoot() {
    if (stage_ != Options) return;
    setStage(Working);
    emit told(text("calibration_shooting"));
    start(shootNow(run_), run_);
}

QCoro::Task<> SceneCalibration::shootNow(int run) {
    // The object can go while the camera is being waited for. What is needed in between is copied
    // to locals first, and `self` is tested before members are used.
    const QPointer self = this;
    DeviceCenter &center = center_; // it outlives the page
    const QString camera = deviceKey_;
    const bool greyCard = options_.greyCard;
    auto pausing = pauseWrites_();
    // Changes still on their way are waited for before the settings are read, or one could reach
    // the camera between that reading and the shot.
    co_await pausing;
    if (!self || !isCurrent(run)) co_return;
    if (center.hub().service().isShooting()) throw Problem("相机正在拍摄，请结束当前拍摄后再调试");
    CameraParams before;
    if (center.hasParams(camera)) {
        auto reading = center.readAll(camera);
        before = co_await reading;
        if (!self || !isCurrent(run)) co_return;
    }
    auto shooting = center.hub().takeTestShot(camera);
    const QByteArray jpeg = co_await shooting;
    if (!self || !isCurrent(run)) co_return;
    if (jpeg.isEmpty()) throw Problem("相机未返回试拍照片");

    emit told(text("calibration_analysing"));
    QElapsedTimer time;
    time.start();
    // Started before the settings are read again, so that the measuring and the camera's answer
    // overlap instead of adding up.
    const async::Shared<TestPicture> looking(async::inWorker([jpeg, greyCard] { return look(jpeg, greyCard); }));
    if (center.hasParams(camera)) { // meanwhile
        auto reading = center.readAll(camera);
        const CameraParams after = co_await reading;
        if (!self || !isCurrent(run)) co_return;
        // Ends the run if somebody turned a dial during the shot, as `before` would then not
        // describe the picture.
        requireSameSettings(before, after);
    }
    QFuture<TestPicture> seen = looking.future();
    const TestPicture picture = co_await seen;
    if (!self || !isCurrent(run)) co_return;
    qInfo("[Timing] test shot to metering %lld ms", time.elapsed());
    // Stored only now that everything has succeeded, so the photo, its scene and its settings
    // belong together.
    params_ = before;
    photo_ = picture.photo;
    scene_ = picture.scene;
    setStage(Region);
}

void SceneCalibration::pick(double x, double y) {
    constexpr double width = 0.04, height = 0.06;
    // The point becomes the centre of a small region, pushed inwards at the borders so that it
    // keeps its size: x = 0.01 starts at 0, x = 0.99 at 0.96.
    const QRectF region(std::clamp(x - width / 2, 0.0, 1 - width), std::clamp(y - height / 2, 0.0, 1 - height), width,
                        height);
    if (stage_ != Region) return;
    setStage(Working);
    start(planNow(run_, region), run_);
}

void SceneCalibration::keepRegions() {
    if (stage_ != Region || scene_.needsRegion) return;
    setStage(Working);
    // The empty region tells planNow to keep the scene as it was measured.
    start(planNow(run_, {}), run_);
}

QCoro::Task<> SceneCalibration::planNow(int run, QRectF region) {
    const QPointer self = this;
    DeviceCenter &center = center_;
    const QString camera = deviceKey_;
    // Captures copies, since the worker must not read members that this thread may change
    // meanwhile.
    const auto analyse = [photo = photo_, wish = MeteringWish{options_.greyCard, {}, region}, known = scene_] {
        return wish.region.isEmpty() ? known : analyseScene(photo, wish);
    };
    const async::Shared<SceneAnalysis> analysing(async::inWorker(analyse));
    if (center.hasParams(camera)) { // meanwhile
        auto reading = center.readAll(camera);
        const CameraParams now = co_await reading;
        if (!self || !isCurrent(run)) co_return;
        // Compared with the settings of the test shot, however long the operator took to choose.
        // The fresh reading then replaces them, so that the plan uses the choices the camera
        // offers now.
        requireSameSettings(params_, now);
        params_ = now;
    }
    QFuture<SceneAnalysis> analysed = analysing.future();
    const SceneAnalysis scene = co_await analysed;
    if (!self || !isCurrent(run)) co_return;
    scene_ = scene;
    // Only a grey card can fail here, when the chosen region isn't neutral enough. The throw ends
    // the whole run, so it doesn't go back to Region.
    if (scene_.needsRegion) throw Problem("所选区域未通过参考检查，请重新选择或关闭灰卡模式使用人脸测光");
    plan_ = buildExposurePlan(scene_, options_, params_);
    qInfo().noquote() << QString("[SceneCalibration] metering=%1 ev=%2 gray=%3 conflict=%4 awb=%5 plan=%6")
                             .arg(meteringNote())
                             .arg(scene_.ev, 0, 'f', 2)
                             .arg(scene_.greyCardIsGood)
                             .arg(scene_.lightIsUneven)
                             .arg(options_.autoWhiteBalance)
                             .arg(describePlan().join("; "));
    setStage(Advice);
}

void SceneCalibration::apply() {
    if (stage_ != Advice || !canApply()) return;
    setStage(Working);
    start(applyNow(run_), run_);
}

QCoro::Task<> SceneCalibration::applyNow(int run) {
    const QPointer self = this;
    BeautySettings &beauty = beauty_;
    // The texts are made before the first wait, because the plan and the object may be gone when
    // they are needed.
    QStringList done = describePlan();
    const bool filmEnds = endsFilm();
    const QString filmEnded = text("calibration_film_off");
    auto applying = center_.applyPlan(deviceKey_, plan_);
    co_await applying;
    // Reached only if the camera took the plan, and done even if the page has gone since: the
    // check of `self` comes after it, so camera and film don't end up half changed.
    if (filmEnds) {
        const BeautySettings::Edit edit = [](BeautyChoices &choices) { choices.autoFilter = false; };
        auto saving = beauty.change(edit);
        const bool saved = co_await saving;
        if (!saved) throw Problem("成片自动滤镜未能关闭，请重试");
        done << filmEnded;
    }
    if (!self || !isCurrent(run)) co_return;
    end(text("calibration_applied", {{"changes", done.join(text("list_comma"))}}));
    emit applied();
}

// While Working or Idle this does nothing, so a task that runs can't be cancelled from here.
void SceneCalibration::cancel() {
    if (stage_ == Region) return end(text("calibration_cancelled"));
    if (stage_ == Advice) {
        const QString ev = evText();
        return end(text("calibration_kept") +
                   (ev.isEmpty() ? text("scene_light_right_sentence") : text("scene_advises_sentence", {{"ev", ev}})));
    }
    if (stage_ == Options) end();
}

// What people read.

QString SceneCalibration::describe(const ParamStep &step) const {
    if (step.name == whiteBalance) return text("change_wb", {{"to", paramLabel(locale_, step.name, step.to)}});
    // A code without a word is shown as its number, so that a step never reads blank.
    const auto word = [&](int code) {
        const QString known = wordFor(step.name, code);
        return known.isEmpty() ? QString::number(code) : known;
    };
    return locale_.text("change_" + step.name, {{"from", word(step.from)}, {"to", word(step.to)}});
}

QStringList SceneCalibration::describePlan() const {
    QStringList changes;
    for (const ParamStep &step : plan_)
        changes << describe(step);
    return changes;
}

QString SceneCalibration::evText() const {
    if (std::abs(scene_.ev) < worthSaying) return {};
    return text(scene_.ev > 0 ? "scene_more" : "scene_less", {{"stops", oneDecimal(scene_.ev)}});
}

QString SceneCalibration::meteringNote() const {
    return scene_.meteringNote.isEmpty() ? QString() : locale_.text(scene_.meteringNote, {{"count", scene_.people}});
}

QString SceneCalibration::headline() const {
    // Comes before the light, because the plan then mends only the shutter speed and the measured
    // stops aren't acted on yet.
    if (isOutOfSync()) return text("advice_sync_first");
    const QString ev = evText();
    return ev.isEmpty() ? text("scene_light_right") : text("scene_advises", {{"ev", ev}});
}

QList<AdviceLine> SceneCalibration::advice() const {
    if (stage_ != Advice) return {};
    QList<AdviceLine> lines;
    // Without readable settings there is no plan to show, so the advice is to set the camera by
    // hand and the lines on limits, temperature and steps are left out.
    const bool isOurs = center_.hasParams(deviceKey_);
    if (isOurs)
        addLimitLines(lines);
    else
        lines << AdviceLine{text("advice_by_hand")};
    lines << AdviceLine{meteringNote()};
    if (scene_.lightIsUneven) lines << AdviceLine{text("advice_uneven"), true};
    if (isOurs)
        addColourLines(lines);
    else if (!options_.autoWhiteBalance)
        lines << AdviceLine{locale_.text(scene_.colourNote)};
    if (isFilmActive()) lines << AdviceLine{text(options_.keepFilm ? "advice_film_kept" : "advice_film_ends")};
    lines << AdviceLine{text("advice_highlights", {{"part", oneDecimal(scene_.highlightShare * 100)}})};
    if (isOurs) addPlanLines(lines);
    lines << AdviceLine{text("advice_try_again")};
    return lines;
}

void SceneCalibration::addLimitLines(QList<AdviceLine> &lines) const {
    const auto word = [](const QString &name, int code) { return wordFor(name, code); };
    const QString flash =
        options_.useFlash ? text("advice_sync_limit", {{"speed", word(shutterSpeed, options_.flashSync)}}) : QString();
    lines << AdviceLine{
        text("advice_limits", {{"aperture", text(options_.groupPriority ? "advice_group" : "advice_pair")},
                               {"speed", word(shutterSpeed, options_.slowestShutter)},
                               {"iso", word(iso, options_.isoCeiling)},
                               {"flash", flash}})};
    // What the plan leaves over: 1.5 stops missing and 1 delivered leaves 0.5, which is above 0.35
    // and warns of a dark picture. Out of sync there is no warning, as the plan didn't try to mend
    // the light.
    const double gap = scene_.ev - deliveredStops(plan_, options_.useFlash);
    if (!isOutOfSync() && std::abs(scene_.ev) > worthSaying && std::abs(gap) > worthMending)
        lines << AdviceLine{text(gap > 0 ? "advice_too_dark" : "advice_too_bright", {{"stops", oneDecimal(gap)}}),
                            true};
}

void SceneCalibration::addColourLines(QList<AdviceLine> &lines) const {
    lines << AdviceLine{options_.autoWhiteBalance ? text("advice_awb") : locale_.text(scene_.colourNote)};
    const auto balances = params_.choices(whiteBalance);
    // The camera is asked for its automatic mode, isn't in it and doesn't offer it, so the plan
    // has no such step and the operator is told why.
    if (options_.autoWhiteBalance && params_.value(whiteBalance) != autoWhiteBalance &&
        !std::ranges::count(balances, autoWhiteBalance))
        lines << AdviceLine{text("advice_no_awb")};
    const auto temperature = params_.value(kelvin);
    // Outside Kelvin mode the temperature is only stored in the camera and doesn't act on the
    // picture, so it is worded differently.
    const char *mode = params_.value(whiteBalance) == kelvinMode ? "advice_kelvin_used" : "advice_kelvin_stored";
    lines << AdviceLine{temperature ? text(mode, {{"kelvin", *temperature}}) : text("advice_kelvin_unknown")};
}

void SceneCalibration::addPlanLines(QList<AdviceLine> &lines) const {
    const QStringList changes = describePlan();
    for (const QString &change : changes)
        lines << AdviceLine{"• " + change};
    // Stands when there are no steps and the light is right. An empty plan otherwise has a reason
    // to tell: no speed that suits the flash, or no setting that brings the light nearer.
    const char *remark = "advice_nothing";
    if (!changes.isEmpty())
        remark = isOutOfSync() ? "advice_only_sync" : "advice_plan";
    else if (isOutOfSync())
        remark = "advice_no_speed";
    else if (std::abs(scene_.ev) > worthSaying)
        remark = "advice_no_step";
    lines << AdviceLine{text(remark)};
}
