#pragma once

#include "platform/ptp_usb/ptp_container.h"
#include "platform/ptp_usb/ptp_interface.h"
#include "platform/ptp_usb/ptp_session_rule.h"

#include <chrono>
#include <functional>
#include <memory>
#include <stdexcept>

// A camera's bulk pipes. Transfers answer the number of bytes moved, 0 for an empty packet, or a negative libusb error
// when nothing was moved.
class PtpPipe {
public:
    using Limit = std::chrono::milliseconds;
    static constexpr int timedOut = -7;

    virtual ~PtpPipe() = default;
    virtual int write(PtpView bytes, Limit limit) = 0;
    virtual int read(std::span<uint8_t> bytes, Limit limit) = 0;
    // The next event of the camera, as a whole container; empty when none came in time. May be asked for on a thread of
    // its own beside the transactions.
    virtual PtpBytes readEvent(Limit limit) = 0;
    // Makes the camera drop a transaction that got stuck, so that the next one starts clean.
    virtual void cancelTransaction(uint32_t transactionId) = 0;
    // As if it were plugged out and in: for a camera that says nothing any more. This pipe is of no use afterwards.
    virtual void reset() {}
    virtual PtpSessionRule sessionRule() const { return {}; } // for a new session with this camera
};

// What was opened is no camera, though it may come from a maker of cameras.
struct NoPtpInterface : std::runtime_error {
    NoPtpInterface() : std::runtime_error("no PTP interface") {}
};

// Another program has the camera, or this one has no right to it.
struct PtpCameraTaken : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A camera claimed over libusb. It is this process's alone until the object dies. One thread at a time but for events.
class PtpUsbPipe : public PtpPipe {
public:
    // Throws one of the above, or another std::runtime_error when the camera is gone or can't be used.
    PtpUsbPipe(uint8_t busNumber, uint8_t deviceAddress);
    ~PtpUsbPipe() override;

    int write(PtpView bytes, Limit limit) override;
    int read(std::span<uint8_t> bytes, Limit limit) override;
    PtpBytes readEvent(Limit limit) override;
    void cancelTransaction(uint32_t transactionId) override;
    void reset() override;
    PtpSessionRule sessionRule() const override { return rule_; }
    int request(PtpView bytes, Limit limit); // over the control pipe, in place of a write

    const PtpUsbEndpoints &endpoints() const { return endpoints_; }

private:
    void clearHalts();
    int transfer(uint8_t endpoint, uint8_t *bytes, size_t size, Limit limit);

    struct Usb;
    std::unique_ptr<Usb> usb_;
    PtpUsbEndpoints endpoints_;
    PtpSessionRule rule_;
};

struct PtpAnswer {
    uint16_t code = PtpCode::GeneralError;
    std::vector<uint32_t> parameters;
    PtpBytes data;
    PtpBytes response;      // the response container as received
    bool completed = false; // false: the exchange itself failed, and `code` is no word of the camera
};

// One whole transaction: command, data out (if any), data in (if any), response. Every transfer gets the limit.
// `keepWaiting` is asked each time the camera stayed silent for that long; without it, silence ends the transaction.
PtpAnswer ptpTransact(PtpPipe &pipe, uint16_t operation, uint32_t transactionId, std::span<const uint32_t> parameters,
                      PtpView dataOut, PtpPipe::Limit limit, const std::function<bool()> &keepWaiting = {});
