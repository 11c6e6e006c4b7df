/*
 * Reads the memory and age of this process from Linux's /proc.
 */
#include "core/process_status.h"

#include <QFile>
#include <QRegularExpression>
#include <ctime>
#include <unistd.h>

std::optional<ProcessMemory> readProcessMemory() {
    QFile file("/proc/self/status");
    if (!file.open(QFile::ReadOnly)) return {};
    const QString status = file.readAll();
    const auto bytes = [&](const QString &name) {
        const QRegularExpression line(name + R"(:\s+(\d+) kB)");
        // "VmRSS: 2048 kB" gives 2097152; a missing line gives 0.
        return line.match(status).captured(1).toLongLong() * 1024;
    };
    return ProcessMemory{bytes("VmRSS"), bytes("VmHWM")};
}

std::chrono::milliseconds processAge() {
    QFile file("/proc/self/stat");
    if (!file.open(QFile::ReadOnly)) return {};
    const QByteArray stat = file.readAll();
    // The program's name may hold blanks and brackets, so counting starts after the last ')'. The
    // start time is entry 19 from there.
    const qint64 startTicks = stat.mid(stat.lastIndexOf(')') + 2).split(' ').value(19).toLongLong();
    timespec now;
    ::clock_gettime(CLOCK_BOOTTIME, &now);
    // Both count from boot; 500 ticks at 100 a second are 5000 ms.
    return std::chrono::milliseconds(now.tv_sec * 1000 + now.tv_nsec / 1'000'000 -
                                     startTicks * 1000 / ::sysconf(_SC_CLK_TCK));
}
