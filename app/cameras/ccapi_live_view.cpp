/*
 * Runs a loop of single questions for live frames. goOn() starts a one-shot timer, the timer runs
 * step(), and step() switches the live view on if needed, fetches a frame, hands it to the
 * audience and sets the timer again. Without an audience step() switches the live view off, and a
 * pause or a failure leaves the timer unset until goOn() is called. isAsking_ keeps a second step
 * from starting while one is waiting for the camera.
 */
#include "cameras/ccapi_live_view.h"

#include <QDebug>

using namespace std::chrono_literals;

namespace {

constexpr int shortestPause = 33; // ms from question to question

QJsonObject sized(const QString &size, const QString &display) {
    return {{"liveviewsize", size}, {"cameradisplay", display}};
}

} // namespace

CcapiLiveView::CcapiLiveView(CcapiClient &camera, const QString &deviceKey) : camera_(camera), deviceKey_(deviceKey) {
    next_.setSingleShot(true);
    next_.setTimerType(Qt::PreciseTimer);
    connect(&next_, &QTimer::timeout, this, [this] {
        if (!isAsking_) async::detach(this, step(), [this](const Problem &problem) { fail(problem); });
    });
    connect(&audience_, &LiveAudience::wanted, this, &CcapiLiveView::goOn);
    connect(&audience_, &LiveAudience::abandoned, this, &CcapiLiveView::goOn); // turns it off
}

void CcapiLiveView::pause(bool on) {
    isPaused_ = on;
    // The clock starts anew at both ends of a pause, so the time without frames doesn't count
    // towards the two seconds in fetch().
    sinceFrame_.start();
    goOn();
}

void CcapiLiveView::goOn() {
    if (!isAsking_) next_.start(0);
}

QCoro::Task<> CcapiLiveView::step() {
    isAsking_ = true;
    // Also runs when a step throws; with the flag left set, goOn() would never start the loop
    // again.
    const auto end = qScopeGuard([this] { isAsking_ = false; });
    QElapsedTimer asked;
    asked.start();
    const auto isWatched = [this] { return !audience_.deviceKey().isEmpty(); };
    if (!isWatched()) {
        // Cleared before the camera is asked, so a watcher who comes in meanwhile makes the next
        // step switch it on again.
        if (!std::exchange(isOn_, false)) co_return;
        auto switching = switchOff();
        co_await switching;
        // Needed because goOn() does nothing while this step is still running.
        if (isWatched()) next_.start(0); // somebody came in meanwhile
        co_return;
    }
    if (isPaused_) co_return;
    auto fetching = fetch();
    co_await fetching;
    // The time already spent counts: after a fetch of 20 ms it waits 13 ms, after one of 50 ms it
    // goes on at once.
    next_.start(int(std::max<qint64>(0, shortestPause - asked.elapsed())));
}

QCoro::Task<> CcapiLiveView::switchOn() {
    auto switching = camera_.changeWhenFree("POST", "/shooting/liveview", sized("medium", "keep"));
    co_await switching;
    isOn_ = true;
    sinceFrame_.start();
}

QCoro::Task<> CcapiLiveView::fetch() {
    if (!isOn_) {
        auto switching = switchOn();
        co_await switching;
    }
    std::optional<Problem> problem;
    QByteArray frame;
    try {
        const HttpRequest patience{.limit = 500ms};
        auto reading = camera_.readPicture("/shooting/liveview/flip", patience);
        frame = co_await reading;
    } catch (const Problem &failure) {
        problem = failure;
    }
    if (problem) {
        // A frame may be lost. After more, the camera was away or off: it is asked for its live view anew.
        if (isPaused_ || !sinceFrame_.hasExpired(2000)) co_return;
        // The next step will then call switchOn() first. The exception skips the timer in step(),
        // so the loop rests until goOn() is called.
        isOn_ = false;
        throw Problem(*problem);
    }
    sinceFrame_.start();
    audience_.show(frame);
}

QCoro::Task<> CcapiLiveView::switchOff() {
    try {
        auto switching = camera_.change("POST", "/shooting/liveview", sized("off", "on"));
        co_await switching;
    } catch (const Problem &problem) {
        qInfo().noquote() << "[CanonCcapiDriver] live view off:" << problem.logged();
    }
}

void CcapiLiveView::fail(const Problem &problem) {
    qInfo().noquote() << "[CanonCcapiDriver] LV 拉帧失败:" << problem.logged();
    audience_.fail(problem);
}
