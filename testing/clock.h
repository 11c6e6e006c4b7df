#pragma once

#include <QDateTime>

#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

// The clock of a test program. It is for one of its files: these take the place of the system's functions.
inline qint64 clockAhead = 0; // in seconds

extern "C" int clock_gettime(clockid_t clock, timespec *time) noexcept {
    const long result = syscall(SYS_clock_gettime, clock, time);
    if (clock == CLOCK_REALTIME) time->tv_sec += clockAhead;
    return int(result);
}

extern "C" int gettimeofday(timeval *time, void *) noexcept {
    timespec now{};
    const int result = clock_gettime(CLOCK_REALTIME, &now);
    *time = {now.tv_sec, now.tv_nsec / 1000};
    return result;
}

// While it lives, the time is what the test says.
class Clock {
public:
    ~Clock() { clockAhead = 0; }
    void moveTo(const QDateTime &time) { clockAhead += QDateTime::currentDateTime().secsTo(time); }
};
