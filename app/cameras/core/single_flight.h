#pragma once

#include "base/async.h"

// An operation of which one run is enough: whoever asks while it runs gets that run's outcome.
template <class T>
class SingleFlight {
public:
    // `make` starts the operation when none runs.
    template <class Make>
    QCoro::Task<T> run(Make make) {
        if (!isRunning()) running_.emplace(make());
        QFuture<T> result = running_->future();
        co_return co_await result;
    }

    bool isRunning() const { return running_ && !running_->future().isFinished(); }
    void forget() { running_.reset(); } // it goes on, but the next one who asks starts anew

    // Ends with the present run, whatever its outcome.
    QCoro::Task<> settled() const {
        if (!isRunning()) co_return;
        QFuture<T> result = running_->future();
        try {
            co_await result;
        } catch (const std::exception &) {
        }
    }

private:
    std::optional<async::Shared<T>> running_;
};
