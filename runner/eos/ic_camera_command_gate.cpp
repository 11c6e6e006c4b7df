/*
 * Follows a command by its ticket from begin through markSubmitted to accept or expire. One mutex
 * guards all the state, so when an answer and a time limit race, whichever comes first clears the
 * pending ticket and the other gets false. A reset moves the generation on, which outdates every
 * ticket given out before.
 */
#include "runner/eos/ic_camera_command_gate.h"

#include <utility>

std::optional<ICCameraCommandGate::Ticket> ICCameraCommandGate::begin(std::optional<uint64_t> expectedEpoch,
                                                                      std::function<void()> onInvalidate) {
    const std::lock_guard lock(lock_);
    if (expectedEpoch && *expectedEpoch != generation_) return {};
    if (quarantined_ || pending_) return {};
    pending_ = Ticket{generation_, ++tickets_};
    submitted_ = false;
    cancellation_ = std::move(onInvalidate);
    return pending_;
}

bool ICCameraCommandGate::markSubmitted(const Ticket &ticket) {
    const std::lock_guard lock(lock_);
    if (!isCurrent(ticket) || quarantined_) return false;
    submitted_ = true;
    return true;
}

bool ICCameraCommandGate::accept(const Ticket &ticket, const std::function<void()> &record) {
    const std::lock_guard lock(lock_);
    if (!isCurrent(ticket) || quarantined_) return false;
    // Runs under the lock, so the function must not call the gate: the mutex isn't recursive.
    record();
    pending_.reset();
    cancellation_ = {};
    return true;
}

bool ICCameraCommandGate::expire(const Ticket &ticket) {
    const std::lock_guard lock(lock_);
    if (pending_ != ticket) return false;
    // A command that was never handed over leaves the gate open for the next one; one that was may
    // still be answered late.
    quarantined_ = submitted_;
    pending_.reset();
    cancellation_ = {};
    return true;
}

void ICCameraCommandGate::reset() {
    std::function<void()> cancellation;
    {
        const std::lock_guard lock(lock_);
        ++generation_;
        pending_.reset();
        quarantined_ = false;
        cancellation = std::exchange(cancellation_, {});
    }
    if (cancellation) cancellation(); // without the lock: it may ask the gate
}

uint64_t ICCameraCommandGate::generation() const {
    const std::lock_guard lock(lock_);
    return generation_;
}

bool ICCameraCommandGate::quarantined() const {
    const std::lock_guard lock(lock_);
    return quarantined_;
}
