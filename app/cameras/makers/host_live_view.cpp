#include "cameras/makers/host_live_view.h"

HostLiveView::HostLiveView(Fetch fetch) : fetch_(std::move(fetch)) {
    next_.setSingleShot(true);
    next_.setTimerType(Qt::PreciseTimer);
    connect(&next_, &QTimer::timeout, this, [this] { async::detach(this, showNext(run_), [](const Problem &) {}); });
    connect(&audience_, &LiveAudience::wanted, this, &HostLiveView::start);
    connect(&audience_, &LiveAudience::abandoned, this, &HostLiveView::stop);
}

void HostLiveView::start() {
    stop();
    if (!isPaused_ && !audience_.deviceKey().isEmpty()) next_.start(0);
}

void HostLiveView::stop() {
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
    audience_.end();
}

QCoro::Task<> HostLiveView::showNext(int run) {
    constexpr int interval = 40; // ms
    QElapsedTimer time;
    time.start();
    std::optional<Problem> problem;
    try {
        auto fetching = fetch_(audience_.deviceKey());
        const QByteArray jpeg = co_await fetching;
        if (run != run_) co_return;
        audience_.show(jpeg);
        if (run == run_) next_.start(std::max(0, interval - int(time.elapsed())));
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    if (!problem || run != run_) co_return;
    stop();
    audience_.fail(*problem);
    emit failed();
}
