#pragma once

#include "base/async.h"

namespace async {

// Work that is needed once, however many ask for it: all of them wait for the same run. After a failure the next one
// who asks tries anew.
class Once {
public:
    // `start` returns the task. It is called only when there is nothing to wait for.
    template <class Start>
    QCoro::Task<> run(Start start) {
        const bool hasFailed = run_ && run_->future().isCanceled();
        if (!run_ || hasFailed) run_.emplace(start());
        const QFuture<void> end = run_->future();
        co_await end;
    }

private:
    std::optional<Shared<void>> run_;
};

} // namespace async
