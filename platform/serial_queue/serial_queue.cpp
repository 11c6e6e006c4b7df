/*
 * Keeps work in a map sorted by due time, from which one thread takes the earliest entry or sleeps
 * until there is something to do. Posting and ending change the state under the mutex and then
 * wake that thread.
 */
#include "platform/serial_queue/serial_queue.h"

// The thread is the last member, so the mutex and the map exist before work() touches them.
SerialQueue::SerialQueue() : thread_([this] { work(); }) {}

SerialQueue::~SerialQueue() {
    {
        const std::lock_guard lock(mutex_);
        ending_ = true;
    }
    changed_.notify_one();
    thread_.join();
}

void SerialQueue::postAfter(std::chrono::milliseconds delay, Work work) {
    {
        const std::lock_guard lock(mutex_);
        waiting_.emplace(Clock::now() + delay, std::move(work));
    }
    changed_.notify_one();
}

void SerialQueue::work() {
    std::unique_lock lock(mutex_);
    for (;;) {
        if (waiting_.empty()) {
            if (ending_) return;
            changed_.wait(lock);
            continue;
        }
        const auto next = waiting_.begin();
        if (next->first > Clock::now()) {
            if (ending_) return;
            changed_.wait_until(lock, Clock::time_point(next->first));
            continue;
        }
        const Work work = std::move(next->second);
        waiting_.erase(next);
        // Unlocked while the work runs, so that it can post more itself.
        lock.unlock();
        work();
        lock.lock();
    }
}
