#pragma once

#include "platform/ptp_usb/ptp_data.h"
#include "platform/ptp_usb/ptp_usb_pipe.h"

#include <optional>
#include <stop_token>

// One operation as a session sends it, on whatever road.
struct PtpOperation {
    uint16_t code = 0;
    std::vector<uint32_t> parameters = {};
    PtpView data = {};          // to the camera
    PtpPipe::Limit limit{3000}; // how long the camera may be silent
    uint32_t transactionId = 0; // the session counts them
};

// The road to one camera: a USB cable, or a network. It blocks, and belongs to the thread that works with the camera.
// With its end the camera is free for others.
class PtpTransport {
public:
    using Limit = PtpPipe::Limit;

    virtual ~PtpTransport() = default;

    // The whole exchange. Never throws: an answer that isn't `completed` is no word of the camera. After that the next
    // operation starts clean. Ends at once when the stop is asked for.
    virtual PtpAnswer transact(const PtpOperation &operation, const std::stop_token &stop) = 0;

    // Events are collected all the time, and none is lost between two calls.
    virtual std::optional<PtpEvent> nextEvent(Limit limit, const std::stop_token &stop) = 0;

    virtual PtpSessionRule sessionRule() const { return {}; }

    // A device from before the standard for networks: it has a live picture of its own.
    virtual bool isOldFashioned() const { return false; }
};
