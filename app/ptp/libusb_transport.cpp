#include "ptp/libusb_transport.h"

using namespace std::chrono_literals;

// How often a silent transfer looks whether it is still wanted.
static constexpr auto slice = 100ms;

LibusbTransport::LibusbTransport(std::unique_ptr<PtpPipe> pipe)
    : pipe_(std::move(pipe)), collector_([this](const std::stop_token &stop) { collectEvents(stop); }) {}

PtpAnswer LibusbTransport::transact(const PtpOperation &operation, const std::stop_token &stop) {
    const auto deadline = std::chrono::steady_clock::now() + operation.limit;
    const auto isPatient = [&] { return !stop.stop_requested() && std::chrono::steady_clock::now() < deadline; };
    auto answer = ptpTransact(*pipe_, operation.code, operation.transactionId, operation.parameters, operation.data,
                              std::min<Limit>(slice, operation.limit), isPatient);
    if (!answer.completed) pipe_->cancelTransaction(operation.transactionId);
    return answer;
}

std::optional<PtpEvent> LibusbTransport::nextEvent(Limit limit, const std::stop_token &stop) {
    std::unique_lock lock(mutex_);
    if (!changed_.wait_for(lock, stop, limit, [this] { return !events_.empty(); })) return {};
    const PtpEvent event = std::move(events_.front());
    events_.pop_front();
    return event;
}

void LibusbTransport::collectEvents(const std::stop_token &stop) {
    constexpr size_t mostKept = 1000; // of a camera that nobody listens to
    while (!stop.stop_requested()) {
        const auto begun = std::chrono::steady_clock::now();
        const PtpBytes container = pipe_->readEvent(slice);
        std::unique_lock lock(mutex_);
        if (!container.empty()) {
            events_.push_back(PtpEvent::parse(container));
            if (events_.size() > mostKept) events_.pop_front();
            changed_.notify_all();
        } else if (std::chrono::steady_clock::now() < begun + slice / 2) {
            // It has no such pipe, or has left. Nobody notifies for that, so this only waits for the end.
            changed_.wait_for(lock, stop, slice, [] { return false; });
        }
    }
}
