#pragma once

#include "base/async.h"

// For a task whose value nobody needs.
template <class T>
QCoro::Task<> discarded(QCoro::Task<T> task) {
    co_await task;
}

// An operation of which one run is enough: whoever asks while it runs gets that run's outcome.
template <class T>
class SingleFlight {
public:
    // `make` starts the operation when none runs. It counts as running before that, since it may lead back here.
    template <class Make>
    QCoro::Task<T> run(Make make) {
        if (isRunning()) return join();
        auto promise = std::make_shared<QPromise<T>>();
        promise->start();
        running_ = promise->future();
        auto result = join();
        async::fulfil(make(), promise);
        return result;
    }

    bool isRunning() const { return running_.isValid() && !running_.isFinished(); }
    void forget() { running_ = {}; } // it goes on, but the next one who asks starts anew

    QCoro::Task<T> join() const {
        QFuture<T> result = running_;
        co_return co_await result;
    }

    // Ends with the present run, whatever its outcome.
    QCoro::Task<> settled() const {
        if (!isRunning()) co_return;
        QFuture<T> result = running_;
        try {
            co_await result;
        } catch (const std::exception &) {
        }
    }

private:
    QFuture<T> running_;
};
