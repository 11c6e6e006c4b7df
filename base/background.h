#pragma once

#include "base/worker.h"

#include <unistd.h>

namespace async {

// For work beside all that guests wait for: in a thread of its own, which takes what the booth's other work leaves.
template <class Work>
QCoro::Task<std::invoke_result_t<Work>> inBackground(Work work) {
    return inOwnThread([work = std::move(work)]() mutable {
        (void)!::nice(10); // this thread only
        return work();
    });
}

} // namespace async
