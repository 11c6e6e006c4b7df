/*
 * Times a piece of work, takes the median of five runs and prints it beside its goal, which a
 * value equal to it still meets.
 */
#pragma once

#include <QElapsedTimer>
#include <algorithm>
#include <array>
#include <cstdio>
#include <functional>

// Milliseconds.
inline double timeOf(const std::function<void()> &work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

// Sorts its own copy, so the caller's order stays. 9, 1, 2, 30, 3 gives 3, and the one slow run
// doesn't count.
inline double median(std::array<double, 5> times) {
    std::sort(times.begin(), times.end());
    return times[2];
}
inline double median(const std::function<void()> &work) {
    std::array<double, 5> times;
    for (double &time : times)
        time = timeOf(work);
    return median(times);
}

// As all benchmarks tell their figures.
inline void tell(const char *name, double value, double goal) {
    std::printf("printing %s %.2f ms %.0f %s\n", name, value, goal, value <= goal ? "met" : "missed");
    std::fflush(stdout);
}
