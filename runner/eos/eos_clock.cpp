/*
 * Gives the time in seconds and scales waits by pace.
 */
#include "runner/eos/eos_clock.h"

#include <algorithm>
#include <thread>

double EosClock::now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

std::chrono::milliseconds EosClock::paced(double seconds) const {
    return std::chrono::milliseconds(int64_t(seconds * 1000 * pace));
}

void EosClock::pause(double seconds) const { std::this_thread::sleep_for(paced(seconds)); }

double EosClock::patience(double seconds) const {
    constexpr double whatABusyMachineNeeds = 2;
    // At pace 0.01, 10 s become max(0.1, 2) = 2 s, while 1 s stays 1 s.
    return std::max(seconds * pace, std::min(seconds, whatABusyMachineNeeds));
}
