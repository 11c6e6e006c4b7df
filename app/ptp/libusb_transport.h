#pragma once

#include "ptp/ptp_transport.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

// A camera on a USB cable. A thread of its own always waits for the camera's events.
class LibusbTransport : public PtpTransport {
public:
    explicit LibusbTransport(std::unique_ptr<PtpPipe> pipe);

    PtpAnswer transact(const PtpOperation &operation, const std::stop_token &stop) override;
    std::optional<PtpEvent> nextEvent(Limit limit, const std::stop_token &stop) override;

private:
    void collectEvents(const std::stop_token &stop);

    const std::unique_ptr<PtpPipe> pipe_;
    std::mutex mutex_;
    std::condition_variable_any changed_;
    std::deque<PtpEvent> events_;
    std::jthread collector_;
};
