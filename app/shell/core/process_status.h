#pragma once

#include <QtGlobal>
#include <chrono>
#include <optional>

// Resident memory of this program in bytes.
struct ProcessMemory {
    qint64 resident = 0, peak = 0;
};
std::optional<ProcessMemory> readProcessMemory();

// Gives back to the system what large photos have left scattered over the heap. Takes some 100 ms.
void returnFreeMemory();

// The time since this program was started, which is more than the time since main().
std::chrono::milliseconds processAge();
