/*
 * Exercises the pool through its public functions only: how ranges are cut, what an exception
 * does, calls made during static destruction, and many callers with nested ranges. The number of
 * pieces depends on the machine's threads, so an exact count for a long range is checked only
 * where eight threads share it.
 */
#include "platform/worker_pool/worker_pool.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <stdexcept>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

// Passed as an lvalue, so RowFunction points at this one object and all threads append to the same
// vector; hence the lock.
struct Pieces {
    std::mutex lock;
    std::vector<std::pair<int, int>> taken;
    void operator()(int begin, int end) {
        const std::scoped_lock held(lock);
        taken.emplace_back(begin, end);
    }
};

std::vector<std::pair<int, int>> pieces_of(int begin, int end) {
    Pieces pieces;
    parallel_rows(begin, end, pieces);
    // Pieces arrive in whatever order the threads get the lock, so neighbours can be compared only
    // after sorting.
    std::ranges::sort(pieces.taken);
    return pieces.taken;
}

} // namespace

TEST(WorkerPool, CutsRangesIntoPiecesThatCoverThemOnce) {
    EXPECT_TRUE(pieces_of(5, 5).empty());
    EXPECT_TRUE(pieces_of(9, 2).empty());
    EXPECT_EQ(pieces_of(3, 50), (std::vector<std::pair<int, int>>{{3, 50}}));

    for (const auto &[begin, end] : {std::pair{0, 48}, {7, 1007}, {0, 4000}}) {
        const auto pieces = pieces_of(begin, end);
        int next = begin;
        for (const auto &[from, to] : pieces) {
            EXPECT_EQ(from, next);
            EXPECT_TRUE(to - from >= 16 || to == end);
            next = to;
        }
        EXPECT_EQ(next, end);
        if (parallel_width() == 8 && end == 4000) {
            // 4000 rows over 8 threads: a share is 500, a piece (500 + 3) / 4 = 125, and 4000 /
            // 125 gives 32.
            EXPECT_EQ(pieces.size(), 32u);
        }
    }
}

TEST(WorkerPool, FinishesTheRangeAndThrowsToTheCaller) {
    std::atomic<int> rows = 0;
    const auto run = [&] {
        parallel_rows(0, 1000, [&](int begin, int end) {
            // Counted before the throw, so the failing piece is in the total, too.
            rows += end - begin;
            if (begin == 0) throw std::runtime_error("first piece");
        });
    };
    EXPECT_THROW(run(), std::runtime_error);
    EXPECT_EQ(rows, 1000);
    EXPECT_EQ(pieces_of(0, 40).size(), 1u); // the pool goes on working
}

// A thread may still be at a photo while the process ends: what it makes must be whole.
TEST(WorkerPool, WorksAloneAfterItsEnd) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto end_the_process = [] {
        // Built before the pool's own statics and so destroyed after them; by then the workers are
        // joined, and a single thread adds to the plain int.
        static const struct Late {
            ~Late() {
                int parts = 0;
                parallel_parts(5, [&](int part, int) { parallel_rows(0, 100, [&](int, int) { parts += part; }); });
                _exit(parts);
            }
        } late;
        parallel_width(); // starts the pool, which therefore ends before
        std::exit(0);
    };
    EXPECT_EXIT(end_the_process(), testing::ExitedWithCode(1 + 2 + 3 + 4), "");
}

TEST(WorkerPool, ServesManyCallersAndCallsFromInside) {
    std::atomic<long> sum = 0;
    std::vector<std::thread> callers;
    for (int i = 0; i < 8; ++i) {
        callers.emplace_back([&] {
            for (int round = 0; round < 500; ++round) {
                parallel_parts(
                    4, [&](int, int) { parallel_rows(0, 100, [&](int begin, int end) { sum += end - begin; }); });
            }
        });
    }
    for (std::thread &caller : callers)
        caller.join();
    EXPECT_EQ(sum, 8L * 500 * 4 * 100);
}
