#pragma once

#include "base/worker.h"

#include <sys/resource.h>

// Runs work on files and pictures beside everything that guests wait for: its thread gets what the others leave.
template <class Work>
QCoro::Task<std::invoke_result_t<Work>> quietly(Work work) {
    const auto quiet = [work = std::move(work)] {
        ::setpriority(PRIO_PROCESS, 0, 10); // of this thread alone
        return work();
    };
    return async::inOwnThread(quiet);
}
