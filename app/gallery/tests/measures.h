#pragma once

#include "core/process_status.h"

#include <QElapsedTimer>
#include <QFile>
#include <functional>
#include <malloc.h>

// Uses memory as the booth does.
inline void becomeBooth() {
    constexpr int large = 4 << 20;
    ::mallopt(M_MMAP_THRESHOLD, large);
    ::mallopt(M_TRIM_THRESHOLD, 2 * large);
    ::mallopt(M_ARENA_MAX, 4);
}

inline double secondsOf(const std::function<void()> &work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

// MB that this process has held at most, since the last call of forget().
struct Memory {
    static double most() { return double(readProcessMemory()->peak) / (1 << 20); }
    static void forget() {
        QFile file("/proc/self/clear_refs");
        if (file.open(QIODevice::WriteOnly)) file.write("5");
    }
};
