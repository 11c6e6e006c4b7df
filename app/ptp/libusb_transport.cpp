/*
 * Runs transactions over a pipe and parses the containers of its event channel. A transaction that
 * stays incomplete, whether stopped or out of time, is cancelled on the pipe under its own id
 * before the answer goes back.
 */
#include "ptp/libusb_transport.h"

using namespace std::chrono_literals;

LibusbTransport::LibusbTransport(std::unique_ptr<PtpPipe> pipe)
    : pipe_(std::move(pipe)), events_([this](Limit limit, const std::stop_token &) -> std::optional<PtpEvent> {
          const PtpBytes container = pipe_->readEvent(limit);
          if (container.empty()) return {};
          return PtpEvent::parse(container);
      }) {}

PtpAnswer LibusbTransport::transact(const PtpOperation &operation, const std::stop_token &stop) {
    constexpr Limit slice = 100ms; // how often a silent transfer looks whether it is still wanted
    const auto deadline = std::chrono::steady_clock::now() + operation.limit;
    const auto isPatient = [&] { return !stop.stop_requested() && std::chrono::steady_clock::now() < deadline; };
    // The slice never exceeds the operation's limit: 4 s gives slices of 100 ms, 30 ms gives one
    // of 30 ms.
    auto answer = ptpTransact(*pipe_, operation.code, operation.transactionId, operation.parameters, operation.data,
                              std::min<Limit>(slice, operation.limit), isPatient);
    if (!answer.completed) pipe_->cancelTransaction(operation.transactionId);
    return answer;
}
