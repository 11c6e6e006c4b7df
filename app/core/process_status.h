#pragma once

#include <QtGlobal>
#include <chrono>
#include <optional>

// Resident memory of this program in bytes.
struct ProcessMemory {
    qint64 resident = 0, peak = 0;
};
std::optional<ProcessMemory> readProcessMemory();

// The time since this program was started, which is more than the time since main().
std::chrono::milliseconds processAge();
