#pragma once

#include "base/chain.h"
#include "platform/serial_queue/serial_queue.h"

#include <QDeadlineTimer>
#include <QPromise>
#include <optional>

// A thread for photos in a library that may hang, one after another. One that isn't done `limit` after it was asked for
// fails, but the thread is left alone with its run: stopped inside the library, it would lock it for ever. Until that
// run ends after all, every other fails at once.
class WatchedThread {
public:
    explicit WatchedThread(std::optional<std::chrono::milliseconds> limit) : limit_(limit) {}

    // `limit`: of this photo, if not the usual one. Those with a shorter limit don't wait longer behind it.
    template <class Result>
    QCoro::Task<Result> run(std::function<Result()> job, std::optional<std::chrono::milliseconds> limit = {}) {
        if (!limit) limit = limit_;
        const QDeadlineTimer end = limit ? QDeadlineTimer(*limit) : QDeadlineTimer(QDeadlineTimer::Forever);
        auto turn = jobs_.run([this, job, end] { return runNow(job, end); });
        return limit ? async::withTimeout(std::move(turn), *limit) : std::move(turn);
    }

    // After the running job.
    void post(std::function<void()> work) {
        if (queue_) queue_->post(std::move(work));
    }

private:
    template <class Result>
    QCoro::Task<Result> runNow(std::function<Result()> job, QDeadlineTimer end) {
        if (end.hasExpired()) throw async::TimedOut("操作超时，请重试"); // nobody waits for it any more
        if (!latest_.isFinished()) throw Problem("引擎仍停在之前的一张照片上");
        if (!queue_) queue_ = std::make_unique<SerialQueue>();
        const auto promise = std::make_shared<QPromise<Result>>();
        promise->start();
        latest_ = QFuture<void>(promise->future());
        queue_->post([job, promise] {
            try {
                promise->addResult(job());
            } catch (...) {
                promise->setException(std::current_exception());
            }
            promise->finish();
        });

        const auto answer = [](QFuture<Result> future) -> QCoro::Task<Result> { co_return co_await future; };
        auto result = answer(promise->future());
        if (end.isForever()) co_return co_await result;
        auto limited = async::withTimeout(std::move(result), std::chrono::milliseconds(end.remainingTime()));
        co_return co_await limited;
    }

    const std::optional<std::chrono::milliseconds> limit_;
    async::Chain jobs_;
    std::unique_ptr<SerialQueue> queue_;
    QFuture<void> latest_; // the run that the thread was given last
};
