/*
 * Runs tasks one after the other on a single detached thread and lets callers wait for them for a
 * limited time. A task is shared by its caller and the queue or worker, so either may let go
 * first. One mutex guards the queue and the tasks' states, and one condition variable reports new
 * work as well as changed states.
 */
#include "camera_sdk_helper/edsdk_dispatch.h"

#include "camera_sdk_helper/bridge_state.h"

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>

namespace edsdk_dispatch {

namespace {

struct Task {
    std::function<void()> work;
    enum { Waiting, Running, Done } state = Waiting;
    std::atomic<bool> given_up = false;
};

class Worker {
public:
    Worker() {
        std::thread([this] { run(); }).detach();
    }

    void post(std::shared_ptr<Task> task) {
        const std::lock_guard lock(mutex_);
        queue_.push_back(std::move(task));
        changed_.notify_all();
    }

    Outcome call(std::function<void()> work, Limits limits, bool surely) {
        const auto task = std::make_shared<Task>(std::move(work));
        post(task);
        std::unique_lock lock(mutex_);
        // The worker may have begun or even ended the task before this lock was taken. The
        // condition is looked at before the first wait, so that isn't missed.
        if (!changed_.wait_for(lock, limits.start, [&] { return task->state != Task::Waiting; })) {
            // Happens under the lock, so the worker can't take the task in between: it surely
            // never runs. With `surely` it stays queued and runs later.
            if (!surely) std::erase(queue_, task);
            return Outcome::NeverStarted;
        }
        if (changed_.wait_for(lock, limits.run, [&] { return task->state == Task::Done; })) return Outcome::Done;
        // Atomic, because the running task reads it through need_caller() without the lock.
        if (!surely) task->given_up = true;
        say("[EDSDK_DBG] edsdk_dispatch::call timed out (%ldms)\n", long(limits.run.count()));
        return Outcome::StillRunning;
    }

    // Only for code that runs inside a task: the worker changes this pointer, and it is null
    // before the first task.
    const Task &current() const { return *current_; }

private:
    void run() {
        std::unique_lock lock(mutex_);
        for (;;) {
            changed_.wait(lock, [this] { return !queue_.empty(); });
            current_ = std::move(queue_.front());
            queue_.pop_front();
            current_->state = Task::Running;
            changed_.notify_all();
            lock.unlock();
            // Runs without the lock, so that others can post, or stop waiting, while it hangs. An
            // exception that left it would end the process.
            current_->work();
            current_->work = nullptr; // what it owns goes on this thread
            lock.lock();
            current_->state = Task::Done;
            changed_.notify_all();
        }
    }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<std::shared_ptr<Task>> queue_;
    std::shared_ptr<Task> current_; // the worker's own
};

// It lives as long as the process: its thread may hang in the SDK when the process ends.
Worker &worker() {
    static Worker *const only = new Worker;
    return *only;
}

} // namespace

Outcome call(std::function<void()> task, Limits limits) { return worker().call(std::move(task), limits, false); }
void call_surely(std::function<void()> task, Limits limits) { worker().call(std::move(task), limits, true); }

void post(std::function<void()> task) { worker().post(std::make_shared<Task>(std::move(task))); }

void need_caller() {
    // The task itself has to catch this, since run() doesn't.
    if (worker().current().given_up) throw GivenUp();
}

void pause(milliseconds time) {
    std::this_thread::sleep_for(time * pace);
    need_caller();
}

} // namespace edsdk_dispatch
