/*
 * A thread reads events in slices of 100 ms into events_, from which next() takes the oldest
 * first.
 */
#include "ptp/ptp_event_collector.h"

using namespace std::chrono_literals;

std::optional<PtpEvent> PtpEventCollector::next(Limit limit, const std::stop_token &stop) {
    std::unique_lock lock(mutex_);
    // An event that already waits is returned even after the stop.
    if (!changed_.wait_for(lock, stop, limit, [this] { return !events_.empty(); })) return {};
    PtpEvent event = std::move(events_.front());
    events_.pop_front();
    return event;
}

void PtpEventCollector::collect(const std::stop_token &stop) {
    constexpr auto slice = 100ms;
    constexpr size_t mostKept = 1000; // of a camera that nobody listens to
    while (!stop.stop_requested()) {
        const auto begun = std::chrono::steady_clock::now();
        // Unlocked, so that next() isn't held up.
        auto event = read_(slice, stop);
        std::unique_lock lock(mutex_);
        if (event) {
            events_.push_back(std::move(*event));
            if (events_.size() > mostKept) events_.pop_front();
            changed_.notify_all();
        } else if (std::chrono::steady_clock::now() < begun + slice / 2) {
            // A read that is back empty within 50 ms didn't wait; without this rest the loop would
            // spin.
            changed_.wait_for(lock, stop, slice, [] { return false; }); // only the end is worth waking up for
        }
    }
}
