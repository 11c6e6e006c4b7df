#include "cameras/makers/host_live_view.h"

HostLiveView::HostLiveView(Fetch fetch) : fetch_(std::move(fetch)) {
    next_.setSingleShot(true);
    next_.setTimerType(Qt::PreciseTimer);
    connect(&next_, &QTimer::timeout, this, [this] { async::detach(this, showNext(run_), [](const Problem &) {}); });
    connect(&listeners_, &LiveListeners::lastLeft, this, &HostLiveView::stop);
}

std::unique_ptr<LiveFrames> HostLiveView::listen(const QString &deviceKey) {
    if (std::exchange(deviceKey_, deviceKey) != deviceKey) {
        stop();
        listeners_.takeOver();
    }
    auto frames = listeners_.add();
    start();
    return frames;
}

void HostLiveView::start() {
    if (isRunning_ || isPaused_ || listeners_.isEmpty()) return;
    isRunning_ = true;
    ++run_;
    next_.start(0);
}

void HostLiveView::stop() {
    isRunning_ = false;
    ++run_;
    next_.stop();
}

void HostLiveView::pause() {
    isPaused_ = true;
    stop();
}

void HostLiveView::resume() {
    isPaused_ = false;
    start();
}

void HostLiveView::end() {
    stop();
    listeners_.end();
}

QCoro::Task<> HostLiveView::showNext(int run) {
    constexpr int interval = 40; // ms
    QElapsedTimer time;
    time.start();
    std::optional<Problem> problem;
    try {
        auto fetching = fetch_(deviceKey_);
        const QByteArray jpeg = co_await fetching;
        if (run != run_) co_return;
        listeners_.tellFrame(jpeg);
        if (run == run_) next_.start(std::max(0, interval - int(time.elapsed())));
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    if (!problem || run != run_) co_return;
    stop();
    listeners_.fail(*problem);
    emit failed();
}
