#pragma once

#include <QTimer>
#include <functional>

// Counts seconds down. A new start replaces the running one, of which nothing is heard any more.
class CountdownTicker {
public:
    using Tick = std::function<void(int remaining)>;

    explicit CountdownTicker(std::chrono::milliseconds second = std::chrono::seconds(1));

    // Tells the total at once, then every second what remains. `finished` comes once after the tick with 0; with a
    // total of 0 it never comes. The total is limited to 0 … 600.
    void start(int seconds, Tick tick, std::function<void()> finished);
    void cancel() { timer_.stop(); }
    bool isRunning() const { return timer_.isActive(); }

private:
    void advance();

    QTimer timer_;
    int remaining_ = 0;
    quint64 run_ = 0; // which start the callbacks belong to
    Tick tick_;
    std::function<void()> finished_;
};
