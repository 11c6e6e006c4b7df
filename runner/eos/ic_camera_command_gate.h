#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

// Lets one PTP command through at a time. Its generation is the epoch of the session: a reset makes everything stale
// that began before. A command that reached the camera and got no answer puts the gate under quarantine, and nothing
// more is sent until a reset. Any thread.
class ICCameraCommandGate {
public:
    struct Ticket {
        uint64_t epoch = 0;
        uint64_t number = 0;
        bool operator==(const Ticket &) const = default;
    };

    // Nothing when another command is on its way, under quarantine, or when the epoch is over.
    std::optional<Ticket> begin(std::optional<uint64_t> expectedEpoch, std::function<void()> onInvalidate);
    bool markSubmitted(const Ticket &ticket);
    // Takes the answer to a command that is still wanted, and ends it.
    bool accept(const Ticket &ticket, const std::function<void()> &record);
    // Gives a command up. False: it has ended in the meantime.
    bool expire(const Ticket &ticket);
    void reset();

    uint64_t generation() const;
    bool quarantined() const;

private:
    bool isCurrent(const Ticket &ticket) const { return pending_ == ticket && ticket.epoch == generation_; }

    mutable std::mutex lock_;
    uint64_t generation_ = 0;
    uint64_t tickets_ = 0;
    std::optional<Ticket> pending_;
    std::function<void()> cancellation_;
    bool quarantined_ = false;
    bool submitted_ = false;
};
