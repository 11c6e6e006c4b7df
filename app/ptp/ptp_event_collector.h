#pragma once

#include "ptp/ptp_transport.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

// Always waits for a camera's events, on a thread of its own: none is lost while nobody asks for them.
class PtpEventCollector {
public:
    using Limit = PtpTransport::Limit;
    // Waits so long at most. It may have to go on without a result: where the camera has no events, or has left.
    using Read = std::function<std::optional<PtpEvent>(Limit limit, const std::stop_token &stop)>;

    explicit PtpEventCollector(Read read)
        : read_(std::move(read)), thread_([this](const std::stop_token &stop) { collect(stop); }) {}

    std::optional<PtpEvent> next(Limit limit, const std::stop_token &stop);

private:
    void collect(const std::stop_token &stop);

    const Read read_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<PtpEvent> events_;
    std::jthread thread_; // ends first
};
