/*
 * Carries a command from the calling thread to the GUI thread and waits for its answer. The caller
 * takes a ticket from the gate, queues the submission and sleeps on a Box; an answer gets into the
 * Box only if the gate accepts its ticket. A reset of the gate wakes the caller with Stale.
 */
#include "runner/eos/ic_camera_ptp_transport.h"

#include <QThread>
#include <condition_variable>

namespace {

using Clock = std::chrono::steady_clock;

// Shared by the waiting thread, the hand-over and the answer, whichever lives longest.
class Box {
public:
    void markSubmitted() {
        const std::lock_guard lock(mutex_);
        submittedAt_ = Clock::now();
        changed_.notify_all();
    }
    void set(quint16 code, const QByteArray &data) {
        const std::lock_guard lock(mutex_);
        code_ = code;
        data_ = data;
        completedAt_ = Clock::now();
        changed_.notify_all();
    }
    bool waitUntilSubmitted(std::chrono::milliseconds limit) {
        std::unique_lock lock(mutex_);
        // Completion counts too: a reset can end the command before it was handed over, and the
        // caller need not sleep out the limit then.
        return changed_.wait_for(lock, limit, [this] { return submittedAt_ || completedAt_; });
    }
    bool waitUntilCompleted(std::chrono::milliseconds limit) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, limit, [this] { return completedAt_.has_value(); });
    }
    ICCameraPTPTransport::Result result(bool timedOut) const {
        const std::lock_guard lock(mutex_);
        const auto end = completedAt_.value_or(Clock::now());
        const auto ms = [](Clock::duration time) {
            return std::chrono::duration_cast<std::chrono::milliseconds>(time).count();
        };
        // Without a hand-over the whole time counts as queueing: after 5000 ms queueMs is 5000 and
        // exchangeMs is 0.
        return {.code = code_,
                .data = data_,
                .timedOut = timedOut,
                .submitted = submittedAt_.has_value(),
                .queueMs = ms(submittedAt_.value_or(end) - queuedAt_),
                .exchangeMs = submittedAt_ ? ms(end - *submittedAt_) : 0};
    }

private:
    mutable std::mutex mutex_;
    std::condition_variable changed_;
    const Clock::time_point queuedAt_ = Clock::now();
    std::optional<Clock::time_point> submittedAt_;
    std::optional<Clock::time_point> completedAt_;
    quint16 code_ = ICPtpCode::NoAnswer;
    QByteArray data_;
};

} // namespace

ICCameraPTPTransport::Result ICCameraPTPTransport::exchange(std::shared_ptr<ICCameraCommandGate> gate, uint64_t epoch,
                                                            std::chrono::milliseconds limit, QObject *gui,
                                                            std::function<void(Answer)> submit) {
    // On the GUI thread the wait would block the very event loop that has to run the queued call.
    Q_ASSERT(QThread::currentThread() != gui->thread());
    const auto box = std::make_shared<Box>();
    const auto ticket = gate->begin(epoch, [box] { box->set(ICPtpCode::Stale, {}); });
    if (!ticket) return box->result(false);

    QMetaObject::invokeMethod(
        gui,
        [gate, box, ticket = *ticket, submit = std::move(submit)] {
            // The ticket may have expired or been reset while this call was queued; then the
            // camera must not get the command.
            if (!gate->markSubmitted(ticket)) return;
            box->markSubmitted();
            submit([gate, box, ticket](quint16 code, const QByteArray &data) {
                // The Box is filled under the gate's lock, before the ticket ends, so whoever
                // finds the ticket accepted finds the answer as well.
                return gate->accept(ticket, [&] { box->set(code, data); });
            });
        },
        Qt::QueuedConnection);

    if (box->waitUntilSubmitted(limit) && box->waitUntilCompleted(limit)) return box->result(false);
    // An answer accepted between the end of the wait and this call makes expire return false, and
    // the result then carries that answer instead of a time-out.
    const bool timedOut = gate->expire(*ticket);
    return box->result(timedOut);
}
