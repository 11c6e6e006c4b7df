#pragma once

#include <QtGlobal>
#include <optional>

// Resident memory of this program in bytes.
struct ProcessMemory {
    qint64 resident = 0, peak = 0;
};
std::optional<ProcessMemory> readProcessMemory();
