/*
 * Tries the photo chain step by step and logs each step: a test shot, saving, composing a print,
 * saving that print, printing. run() starts runAll(), which takes the steps from stepsOf() and
 * awaits them in order until one throws. They share one Results object: composing fills the image
 * that the last two steps need, and the paths and job id go into the closing entry. Listing the
 * cameras is a separate path, from list() to await(), that meets the test only in the selected id.
 * The model is reached through a QPointer that is checked after each wait.
 */
#include "console_screens/devices/hardware_test_model.h"

#include "cameras/mock_camera_driver.h"
#include "printing/printer_choice.h"

using namespace std::chrono_literals;

// In which guests' photos are laid now: the present event's usual template, else the booth's first one.
static Template presentDesign(const TemplateService &templates, const EventOfToday &today) {
    // An event without a matching template falls through to the first template, just as no event
    // does. The result is a copy, so the caller keeps it whatever happens to the list while it
    // waits.
    const Event *const event = today.event();
    const Template *const design = event ? templates.findTemplate(event->activeTemplateId) : nullptr;
    // Has to come before first(), which needs a list that is not empty. The exception ends the
    // compose step as a failure with this text.
    if (!design && templates.templates().isEmpty()) throw Problem("没有可用的模板");
    return design ? *design : templates.templates().first();
}

// Held by shared_ptr, so it lives until the last step has let go of it, even if the model is
// deleted meanwhile. A member is empty until its step has succeeded.
struct HardwareTestModel::Results {
    QByteArray print;
    QString photoPath, printPath, jobId;
};

HardwareTestModel::HardwareTestModel(const Chain &chain, Navigator &navigator, const LocaleService &locale)
    : chain_(chain), navigator_(navigator), locale_(locale) {
    connect(&chain_.hub, &CameraHub::devicesChanged, this, &HardwareTestModel::changed);
    // The first listing starts with the model, so loading_ can be true before the page reads it.
    list(chain_.hub.listDevices());
}

QList<TestCamera> HardwareTestModel::cameras() const {
    QList<TestCamera> cameras;
    for (const CameraDescriptor &camera : chain_.hub.service().devices())
        cameras << TestCamera{camera.id, camera.name, camera.manufacturer};
    return cameras;
}

// The id is not compared with cameras(). An empty one is allowed and makes run() use the mock
// camera.
void HardwareTestModel::select(const QString &id) {
    selectedId_ = id;
    emit changed();
}

void HardwareTestModel::detect() { list(chain_.hub.lookAnew()); }

// Clears the old error, so that it doesn't stand beside a new attempt. Success ends in await() and
// failure in the handler here, and both have to reset loading_.
void HardwareTestModel::list(Listing listing) {
    loading_ = true;
    error_.clear();
    emit changed();
    async::detach(this, await(std::move(listing), this), [this](const Problem &problem) {
        loading_ = false;
        error_ = problem.text();
        emit changed();
    });
}

QCoro::Task<> HardwareTestModel::await(Listing listing, QPointer<HardwareTestModel> self) {
    // The list that the task returns is dropped. It is awaited for its end and its exceptions, and
    // the choice below asks the hub afterwards.
    co_await listing;
    if (!self) co_return;
    const CameraList cameras = self->chain_.hub.familiarCameras();
    self->loading_ = false;
    // Emits changed(), which also announces the loading_ reset above, so that line has to come
    // first. Each listing that succeeds replaces the selection, or empties it if there is no
    // familiar camera.
    self->select(cameras.empty() ? QString() : cameras.front().id);
}

void HardwareTestModel::clearLog() {
    log_.clear();
    emit logChanged();
}

void HardwareTestModel::add(const LoopLogEntry &entry) {
    log_ << entry;
    emit logChanged();
}

void HardwareTestModel::finishLast(StepState state, const QString &detail, qint64 milliseconds) {
    LoopLogEntry &entry = log_.last();
    entry.state = state;
    entry.detail = detail;
    // Narrowed to the int of the property, which holds about 24 days of milliseconds.
    entry.milliseconds = int(milliseconds);
    emit logChanged();
}

void HardwareTestModel::run() {
    if (running_) return;
    // Set before clearLog(), whose logChanged() also announces the running state.
    running_ = true;
    clearLog();
    const QString camera = selectedId_.isEmpty() ? QString(MockCameraDriver::deviceKey) : selectedId_;
    async::detach(this, runAll(this, chain_, camera), [](const Problem &) {}); // the log tells
}

// Each of the first three takes a photo of its own, as a guest's session does.
std::vector<std::pair<const char *, HardwareTestModel::Step>> HardwareTestModel::stepsOf(const Chain &chain,
                                                                                         const QString &camera) {
    // These lambdas are coroutines, so they capture nothing and take all they need as parameters
    // by value. Parameters are copied into the coroutine's frame, while captures would stay in the
    // lambda object, which is gone once stepsOf() returns.
    const auto shoot = [](Chain chain, QString camera, std::shared_ptr<Results>) -> QCoro::Task<QString> {
        auto shooting = chain.hub.takeTestShot(camera);
        const QByteArray photo = co_await shooting;
        co_return QString("生成 %1 bytes").arg(photo.size());
    };
    const auto save = [](Chain chain, QString camera, std::shared_ptr<Results> results) -> QCoro::Task<QString> {
        auto shooting = chain.hub.takeTestShot(camera);
        const QByteArray photo = co_await shooting;
        auto saving = chain.hub.service().saveToLocal(photo);
        results->photoPath = co_await saving;
        co_return QString(results->photoPath);
    };
    const auto compose = [](Chain chain, QString camera, std::shared_ptr<Results> results) -> QCoro::Task<QString> {
        auto shooting = chain.hub.takeTestShot(camera);
        const QByteArray photo = co_await shooting;
        co_await chain.templates.ensureLoaded();
        // Must be awaited before presentDesign(), which throws if the list of templates is still
        // empty.
        const Template design = presentDesign(chain.templates, chain.today);
        // The one photo fills each slot: a design with 4 slots gets it 4 times, and one with none
        // still gets it once, as max(1, 0) is 1.
        const QList<QByteArray> photos(std::max(1, photoSlotCount(design.elements)), photo);
        const PrintOptions options{.reserveNumber = false, .previewMode = true};
        auto composing = chain.composer.composeWithCodes(design, photos, options);
        results->print = co_await composing;
        co_return QString("%1 · %2 bytes").arg(design.name).arg(results->print.size());
    };
    // Takes no photo and needs results->print, so it has to follow the compose step.
    const auto savePrint = [](Chain chain, std::shared_ptr<Results> results) -> QCoro::Task<QString> {
        auto saving = chain.hub.service().saveToLocal(results->print);
        results->printPath = co_await saving;
        co_return QString(results->printPath);
    };
    // The order matters, since the last two steps use what the third has made. These outer lambdas
    // are no coroutines: they hold copies of chain and camera and hand them on as arguments, and
    // runAll() keeps them in its vector during the run.
    return {{"loop_shoot", [=](auto results) { return shoot(chain, camera, results); }},
            {"loop_save", [=](auto results) { return save(chain, camera, results); }},
            {"loop_compose", [=](auto results) { return compose(chain, camera, results); }},
            {"loop_save_print", [=](auto results) { return savePrint(chain, results); }},
            {"loop_print", [=](auto results) { return print(chain, results); }}};
}

QCoro::Task<QString> HardwareTestModel::print(Chain chain, std::shared_ptr<Results> results) {
    auto looking = chain.desk.service.printers().refresh();
    co_await looking;
    // A reference into the service's own list, as is the iterator found in it. Both are used only
    // up to the profile below, before the next wait gives the list a chance to change.
    const QList<PrinterInfo> &printers = chain.desk.service.printers().printers();
    const auto printer = std::ranges::find_if(printers, [](const PrinterInfo &one) { return !one.isVirtual(); });
    if (printer == printers.end()) throw Problem("未检测到可用打印机，请先在系统设置中连接打印机");
    PrintRequest request;
    request.image = results->print;
    request.profiles = {plainProfile(*printer)};
    request.templateName = "照片待打印";
    auto printing = printTest(chain.desk.service, request);
    const TestPrint test = co_await printing;
    // Comes before the job id is stored: if it throws, the step fails and jobId stays empty.
    chain.desk.requirePrinted(test);
    results->jobId = test.job;
    co_return QString(results->jobId);
}

// Gets the camera id as a copy, so another selection during the run doesn't change the camera of
// the later steps.
QCoro::Task<> HardwareTestModel::runAll(QPointer<HardwareTestModel> self, Chain chain, QString camera) {
    const auto results = std::make_shared<Results>();
    const auto steps = stepsOf(chain, camera);
    QString failure;
    // A failure text ends the loop. If the second step fails, the log holds two step entries and
    // the closing one, and the other three steps never start.
    for (size_t i = 0; i < steps.size() && failure.isEmpty(); ++i) {
        // Asked before each step: one that has begun runs to its end after the model is deleted,
        // but the next is not started.
        if (!self) co_return; // nobody looks any more, and no paper is wanted
        self->add({self->locale_.text(steps[i].first), self->locale_.text("loop_running"), Running});
        QElapsedTimer time;
        time.start();
        auto step = steps[i].second(results);
        QString detail;
        try {
            detail = co_await step;
        } catch (const std::exception &error) {
            failure = Problem::of(error).text();
        }
        // A step that threw has left detail empty, so the sum is either the result or the failure
        // text.
        if (self) self->finishLast(failure.isEmpty() ? Success : Failure, detail + failure, time.elapsed());
    }
    if (!self) co_return;
    // Reset before the closing add(), whose logChanged() tells QML of both.
    self->running_ = false;
    if (failure.isEmpty())
        self->add({self->locale_.text("loop_done"),
                   QString("jobId=%1\n原片=%2\n成片=%3").arg(results->jobId, results->photoPath, results->printPath),
                   Success});
    else
        self->add({self->locale_.text("loop_failed"), failure, Failure});
}
