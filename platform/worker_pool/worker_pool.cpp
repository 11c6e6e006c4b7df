/*
 * Shares a range between the calling thread and up to seven waiting workers. run() publishes the
 * range, raises generation_ to wake the workers and takes pieces itself; each thread draws its
 * next piece from the counter next_ until the range is used up. The caller then closes the range
 * and waits until inside_ is 0, since the row function need not outlive the call. The thread-local
 * inside_range makes nested calls run directly, because a second run() from within a piece would
 * wait for its turn forever.
 */
#include "platform/worker_pool/worker_pool.h"

#include "platform/worker_pool/own_thread.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <exception>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

namespace {

constexpr int smallest_range = 48, smallest_piece = 16, most_threads = 8;
thread_local bool inside_range = false;

void pause_briefly() {
#if defined(__x86_64__)
    __builtin_ia32_pause();
#else
    std::this_thread::yield();
#endif
}

// Passes follow each other within microseconds, so waking a sleeper each time would cost more than the pass.
template <class Condition>
bool spin_until(Condition met) {
    const auto limit = std::chrono::steady_clock::now() + std::chrono::microseconds(50);
    do {
        for (int i = 0; i < 64; ++i) {
            if (met()) return true;
            pause_briefly();
        }
    } while (std::chrono::steady_clock::now() < limit);
    return met();
}

class WorkerPool {
public:
    WorkerPool() {
        // hardware_concurrency() may give 0: no worker starts then and threads_ stays 1. With 4
        // cores there are 3 workers and threads_ is 4.
        const int cores = int(std::thread::hardware_concurrency());
        try {
            for (int i = 1; i < std::min(cores, most_threads); ++i) {
                workers_.emplace_back([this] { serve(); });
                ++threads_;
            }
        } catch (...) {
            // Destroying a joinable std::thread would end the program, so those already started
            // are joined first.
            stop();
            throw;
        }
    }

    int threads() const { return threads_; }

    void run(int begin, int end, int piece, RowFunction rows) {
        const std::scoped_lock turn(dispatch_);
        rows_ = &rows;
        end_ = end;
        piece_ = piece;
        next_ = begin;
        failure_ = nullptr;
        // Opened only after the fields above are set: a worker that sees open_ reads them without
        // a lock.
        open_ = true;
        ++generation_;
        generation_.notify_all();
        take_pieces();
        // Whoever enters from now on finds the range closed; those inside are still at work on it.
        open_ = false;
        if (!spin_until([this] { return inside_ == 0; })) {
            for (int busy = inside_; busy != 0; busy = inside_)
                inside_.wait(busy);
        }
        if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
    }

    void stop() {
        const std::scoped_lock turn(dispatch_);
        stopping_ = true;
        // Wakes the sleepers to see stopping_. threads_ keeps its value, so later ranges still go
        // through run(), where the caller takes every piece.
        ++generation_;
        generation_.notify_all();
        for (std::thread &worker : workers_)
            worker.join();
        workers_.clear();
    }

private:
    void serve() {
        for (int seen = 0;;) {
            if (!spin_until([&] { return generation_ != seen; })) generation_.wait(seen);
            seen = generation_;
            if (stopping_) return;
            // Counted in before open_ is read. Either the caller sees this worker in inside_ and
            // waits, or the worker finds the range closed and leaves rows_ alone.
            ++inside_;
            if (open_) take_pieces();
            if (--inside_ == 0) inside_.notify_all();
        }
    }

    void take_pieces() {
        inside_range = true;
        for (int begin = next_.fetch_add(piece_); begin < end_; begin = next_.fetch_add(piece_)) {
            try {
                (*rows_)(begin, std::min(begin + piece_, end_));
            } catch (...) {
                const std::scoped_lock lock(failure_lock_);
                if (!failure_) failure_ = std::current_exception();
            }
        }
        inside_range = false;
    }

    std::vector<std::thread> workers_;
    int threads_ = 1;
    std::mutex dispatch_; // one range at a time
    std::atomic<int> generation_ = 0, inside_ = 0, next_ = 0;
    std::atomic<bool> open_ = false, stopping_ = false;
    const RowFunction *rows_ = nullptr; // this and the next two change only while nobody is inside an open range
    int end_ = 0, piece_ = 1;
    std::mutex failure_lock_;
    std::exception_ptr failure_;
};

// The pool's memory outlives its threads: a caller that is still at work while the process ends goes on alone.
WorkerPool &pool() {
    static WorkerPool *const pool = new WorkerPool;
    static const struct Stopper {
        ~Stopper() { pool->stop(); }
    } stopper;
    return *pool;
}

} // namespace

// Keeping the former value lets these objects nest, or stand inside a piece. The flag is
// thread-local, so construction and destruction belong on one thread.
OnOwnThread::OnOwnThread() : before_(std::exchange(inside_range, true)) {}

OnOwnThread::~OnOwnThread() { inside_range = before_; }

int parallel_width() { return inside_range ? 1 : pool().threads(); }

void parallel_rows(int begin, int end, RowFunction rows) {
    if (begin >= end) return;
    const int count = end - begin;
    if (count < smallest_range || inside_range || parallel_width() == 1) return rows(begin, end);
    // A piece is about a quarter of a share, so quick threads can take more. 100 rows on 8
    // threads: 6 parts, share 17, piece 16, and the last piece has 4 rows.
    const int parts = std::min(count / smallest_piece, parallel_width());
    const int share = (count + parts - 1) / parts;
    pool().run(begin, end, std::max(smallest_piece, (share + 3) / 4), rows);
}

void parallel_parts(int count, RowFunction part) {
    if (count > 1 && !inside_range && parallel_width() > 1) return pool().run(0, count, 1, part);
    for (int i = 0; i < count; ++i)
        part(i, i + 1);
}
