#include "ui/countdown_ticker.h"

#include <algorithm>

CountdownTicker::CountdownTicker(std::chrono::milliseconds second) {
    timer_.setInterval(second);
    timer_.setTimerType(Qt::PreciseTimer);
    timer_.callOnTimeout([this] { advance(); });
}

void CountdownTicker::start(int seconds, Tick tick, std::function<void()> finished) {
    cancel();
    ++run_;
    remaining_ = std::clamp(seconds, 0, 600);
    tick_ = tick;
    finished_ = std::move(finished);
    if (remaining_ > 0) timer_.start();
    tick(remaining_); // it may cancel or start anew
}

// The callbacks may start a new countdown, so they are called on copies.
void CountdownTicker::advance() {
    const quint64 run = run_;
    const Tick tick = tick_;
    const auto finished = finished_;
    tick(--remaining_);
    if (remaining_ > 0 || run != run_ || !timer_.isActive()) return;
    timer_.stop();
    finished();
}
