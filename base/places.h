#pragma once

#include "base/async.h"

#include <deque>

namespace async {

// For work of which only so much may run at once. Whoever comes when all places are taken waits in line.
class Places {
public:
    explicit Places(int free) : free_(free) {}

    using Taken = std::shared_ptr<void>; // until it is gone
    QCoro::Task<Taken> take() {
        if (free_ > 0) {
            --free_;
        } else {
            auto turn = std::make_shared<QPromise<void>>();
            turn->start();
            waiting_.push_back(turn);
            QFuture<void> called = turn->future();
            co_await called;
        }
        co_return Taken(nullptr, [this](void *) { leave(); });
    }

private:
    void leave() {
        if (waiting_.empty()) {
            ++free_;
            return;
        }
        const auto next = waiting_.front(); // gets this place
        waiting_.pop_front();
        next->finish();
    }

    int free_;
    std::deque<std::shared_ptr<QPromise<void>>> waiting_;
};

} // namespace async
