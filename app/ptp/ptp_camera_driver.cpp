/*
 * Turns the callers' coroutines into blocking work for the one worker thread, and brings frames,
 * late photos and failures back. Commands to the camera first go through connectCamera(), which
 * does nothing when that camera is already connected, and then hand a lambda to ask().
 * connectedKey_ is set only after a successful open and cleared when the camera is let go, so an
 * empty one makes the next command connect anew. The live view is begun and ended by the signals
 * of audience_.
 */
#include "ptp/ptp_camera_driver.h"

#include <QCoreApplication>
#include <QDebug>
#include <QScopeGuard>

using namespace std::chrono_literals;

static void noteProblem(const Problem &problem) { qInfo().noquote() << "[PtpCameraDriver]" << problem.logged(); }

PtpCameraDriver::PtpCameraDriver() : worker_(workerEvents()) {
    connect(&audience_, &LiveAudience::wanted, this,
            [this](const QString &deviceKey) { async::detach(this, showLive(deviceKey), noteProblem); });
    connect(&audience_, &LiveAudience::abandoned, this, [this] {
        const auto stop = [](NativePtpWorker &worker) { worker.stopLiveView(); };
        async::detach(this, ask("stopLiveView", stop), noteProblem);
    });
    // Ends a blocking call to the camera, which could otherwise go on to its limit while the
    // program quits.
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { worker_.interrupt(); });
}

// On the worker's thread. Frames that wait for a busy page would only make it busier.
NativePtpWorker::Events PtpCameraDriver::workerEvents() {
    // Queues the work for this object's thread, where the audience and the keys may be touched.
    // keepFile_ is called right on the worker's thread instead.
    const auto here = [this](auto work) { QMetaObject::invokeMethod(this, std::move(work), Qt::QueuedConnection); };
    return {.frame =
                [this, here](const QByteArray &jpeg) {
                    constexpr int mostOnTheWay = 2;
                    // Only the worker's thread counts up, so the check and the step after it can't
                    // let a third frame through.
                    if (framesOnTheWay_ >= mostOnTheWay) return;
                    ++framesOnTheWay_;
                    here([this, jpeg] {
                        --framesOnTheWay_;
                        // The audience may have moved to another camera while the frame was
                        // queued.
                        if (audience_.deviceKey() == connectedKey_) audience_.show(jpeg);
                    });
                },
            .liveViewFailed = [this, here](const Problem &problem) { here([this, problem] { endLiveView(problem); }); },
            .photoCameLate =
                [this, here](const QString &key, const QString &shotId, const QByteArray &photo) {
                    here([=, this] { emit photoCameLate({key, shotId, photo}); });
                },
            .keepFile = [this](const QString &name, const QByteArray &file) { keepFile_(name, file); }};
}

// The next one to watch or to shoot connects a camera anew that has fallen silent. A shot under way may yet go well.
void PtpCameraDriver::endLiveView(const Problem &problem) {
    if (problem.code() == PtpProblem::silent && !isConnecting() && !isShooting_) letGo();
    audience_.fail(problem);
}

CameraTimeouts PtpCameraDriver::timeouts() const { return {.open = 20s}; }

// While a connection is under way connectedKey_ is empty, so the camera being connected is told by
// connectingKey_.
bool PtpCameraDriver::isUsing(const QString &deviceKey) const {
    return deviceKey == connectedKey_ || (connecting_.isRunning() && deviceKey == connectingKey_);
}

void PtpCameraDriver::lose(const QString &deviceKey) {
    if (!isUsing(deviceKey)) return;
    letGo();
    audience_.end();
}

void PtpCameraDriver::letGo() {
    // Before close() is queued, for that has to wait until the running work ends.
    worker_.interrupt();
    connectedKey_.clear();
    async::detach(this, worker_.run([](NativePtpWorker &worker) { worker.close(); }), noteProblem);
}

QCoro::Task<> PtpCameraDriver::left() {
    // Work runs in the order it was posted, so this empty one ends after the close() that letGo()
    // posted.
    return worker_.run([](NativePtpWorker &) {});
}

QCoro::Task<> PtpCameraDriver::connectCamera(QString deviceKey) {
    if (connectedKey_ == deviceKey) co_return;
    if (connecting_.isRunning() && connectingKey_ != deviceKey)
        throw Problem("另一台相机正在连接，请稍候再试", deviceBusy, deviceKey);
    connectingKey_ = deviceKey;
    auto connection = connecting_.run([this, deviceKey] { return connectNow(deviceKey); });
    co_await connection;
}

QCoro::Task<> PtpCameraDriver::connectNow(QString deviceKey) {
    // First of all, since it throws when no road is there, and the camera connected so far then
    // stays untouched.
    const NativePtpWorker::Connect road = roadTo(deviceKey);
    connectedKey_.clear();
    if (!audience_.deviceKey().isEmpty() && audience_.deviceKey() != deviceKey)
        audience_.fail(Problem("预览已切换到另一台相机"));
    worker_.interrupt(); // the one before
    const auto open = [deviceKey, road](NativePtpWorker &worker) {
        worker.open(deviceKey, road);
        // A copy, since info() refers to what belongs to the worker's thread.
        return PtpDeviceInfo(worker.info());
    };
    auto opening = ask("open", open);
    const PtpDeviceInfo info = co_await opening;
    connectedKey_ = deviceKey;
    learn(deviceKey, info);
    note("已连接 " + deviceKey);
}

QCoro::Task<> PtpCameraDriver::disconnectCamera(QString deviceKey) {
    if (connectedKey_ != deviceKey) co_return;
    connectedKey_.clear();
    audience_.end();
    worker_.interrupt();
    const auto close = [](NativePtpWorker &worker) { worker.close(); };
    auto closing = ask("close", close);
    co_await closing;
}

QCoro::Task<> PtpCameraDriver::showLive(QString deviceKey) {
    std::optional<Problem> problem;
    try {
        auto connection = connectCamera(deviceKey);
        co_await connection;
        // The viewers may have left or changed cameras while it connected.
        if (audience_.deviceKey() != deviceKey) co_return;
        const auto start = [](NativePtpWorker &worker) { worker.startLiveView(); };
        auto starting = ask("startLiveView", start);
        co_await starting;
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    if (!problem || audience_.deviceKey() != deviceKey) co_return;
    note("startLiveView 失败: " + problem->logged());
    audience_.fail(*problem);
}

QCoro::Task<QByteArray> PtpCameraDriver::capture(QString deviceKey, ShotWish wish) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    isShooting_ = true;
    // Also when the shot throws; left set, it would keep endLiveView() from letting a silent
    // camera go.
    const auto end = qScopeGuard([this] { isShooting_ = false; });
    const auto shoot = [id = wish.id](NativePtpWorker &worker) { return worker.capture(id); };
    auto shot = ask("capture", shoot);
    co_return co_await shot;
}

QCoro::Task<> PtpCameraDriver::takeBack(QString, QString shotId) {
    // Not queued: behind the running capture it would come too late to hold back the shutter.
    worker_.takeBack(shotId);
    co_return;
}

QCoro::Task<> PtpCameraDriver::prepareCapture(QString deviceKey) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto focus = [](NativePtpWorker &worker) { return worker.autoFocus(); };
    auto focusing = ask("autoFocus", focus);
    co_await focusing;
}
