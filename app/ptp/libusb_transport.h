/*
 * Fits a pipe into the transport interface, with events passing through a collector.
 */
#pragma once

#include "ptp/ptp_event_collector.h"

#include <memory>

// A camera on a USB cable.
class LibusbTransport : public PtpTransport {
public:
    explicit LibusbTransport(std::unique_ptr<PtpPipe> pipe);

    PtpAnswer transact(const PtpOperation &operation, const std::stop_token &stop) override;
    std::optional<PtpEvent> nextEvent(Limit limit, const std::stop_token &stop) override {
        return events_.next(limit, stop);
    }
    PtpSessionRule sessionRule() const override { return pipe_->sessionRule(); }

private:
    // Declared before events_, whose reader uses it, so it is built first and destroyed last.
    const std::unique_ptr<PtpPipe> pipe_;
    PtpEventCollector events_;
};
