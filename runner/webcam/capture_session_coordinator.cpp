/*
 * Starts and stops a feed through a Session that the pending coroutine shares. When use() changes
 * the feed during a start, that start still finds its own session, no longer wanted, and stops its
 * own feed.
 */
#include "runner/webcam/capture_session_coordinator.h"

namespace runner {

void CaptureSessionCoordinator::use(std::shared_ptr<CameraFeed> feed) {
    stop();
    session_.reset();
    if (!feed) return;
    session_ = std::make_shared<Session>();
    session_->feed = std::move(feed);
}

QCoro::Task<> CaptureSessionCoordinator::start() {
    const auto session = session_;
    if (!session) co_return;
    session->wanted = true;
    if (isRunning()) co_return;
    // Callers that come during a start await the same one; a finished start, even a failed one,
    // gives way to a new attempt.
    if (!session->starting || session->starting->future().isFinished()) session->starting.emplace(startNow(session));
    QFuture<void> starting = session->starting->future();
    co_await starting;
}

QCoro::Task<> CaptureSessionCoordinator::startNow(std::shared_ptr<Session> session) {
    if (std::exchange(session->started, false)) session->feed->stop(); // its picture broke off
    auto start = session->feed->start();
    co_await start;
    // A stop() during the wait found started still false and left the feed alone, so it is stopped
    // here.
    if (session->wanted)
        session->started = true;
    else
        session->feed->stop();
}

void CaptureSessionCoordinator::stop() {
    if (!session_) return;
    session_->wanted = false;
    if (std::exchange(session_->started, false)) session_->feed->stop();
}

} // namespace runner
