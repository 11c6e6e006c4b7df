#pragma once

#include <chrono>

// Time in seconds, as the driver counts it. Tests shorten every wait.
struct EosClock {
    double pace = 1;

    static double now(); // since the machine started
    std::chrono::milliseconds paced(double seconds) const;
    void pause(double seconds) const; // blocks

    // For how long to wait for what must come by itself: a test's camera may be fast, but its machine may be busy.
    double patience(double seconds) const;
};
