/*
 * Reads current and peak resident memory from Linux's /proc/self/status.
 */
#include "shell/core/process_memory.h"

#include <QFile>
#include <QRegularExpression>

std::optional<ProcessMemory> readProcessMemory() {
    QFile file("/proc/self/status");
    if (!file.open(QFile::ReadOnly)) return {};
    const QString status = file.readAll();
    const auto bytes = [&](const QString &name) {
        const QRegularExpression line(name + R"(:\s+(\d+) kB)");
        // "2048 kB" gives 2097152; a line that isn't found gives 0, not an empty result.
        return line.match(status).captured(1).toLongLong() * 1024;
    };
    return ProcessMemory{bytes("VmRSS"), bytes("VmHWM")};
}
