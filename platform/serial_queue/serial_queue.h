#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <thread>

// One thread that runs what it is given, one thing after another. Work must not throw, except in run().
class SerialQueue {
public:
    using Work = std::function<void()>;
    using Clock = std::chrono::steady_clock;

    SerialQueue();
    ~SerialQueue(); // runs what was posted before; drops what was posted for later
    SerialQueue(const SerialQueue &) = delete;
    SerialQueue &operator=(const SerialQueue &) = delete;

    void post(Work work) { postAfter({}, std::move(work)); }
    void postAfter(std::chrono::milliseconds delay, Work work);

    // Runs work on the queue and returns its result, or throws what it threw. On the queue itself it runs at once.
    template <class Function>
    auto run(Function function) -> std::invoke_result_t<Function> {
        if (isCurrent()) return function();
        std::packaged_task<std::invoke_result_t<Function>()> task(std::move(function));
        auto result = task.get_future();
        post([&task] { task(); });
        return result.get();
    }

    bool isCurrent() const { return std::this_thread::get_id() == thread_.get_id(); }

private:
    void work();

    std::mutex mutex_;
    std::condition_variable changed_;
    std::multimap<Clock::time_point, Work> waiting_; // equal times keep their order
    bool ending_ = false;
    std::thread thread_;
};
