#pragma once

#include "platform/microphone/microphones.h"

#include <atomic>

// A microphone that only exists in this program, for tests and for people who ask for it at the program's start.
class SimulatedMicrophones : public Microphones {
public:
    // What it hears from that moment on.
    using Sound = std::function<std::vector<int16_t>(Clock::time_point begin, size_t samples)>;

    explicit SimulatedMicrophones(Sound sound = beepEachSecond) : sound_(std::move(sound)) {}

    std::vector<Device> devices() override;
    std::shared_ptr<void> listen(const QString &id, Hear hear) override;

    // What can happen to a microphone.
    void setPlugged(bool plugged) { isPlugged_ = plugged; }
    void setSilent(bool silent) { isSilent_ = silent; } // it opens, but delivers nothing

    static std::vector<int16_t> beepEachSecond(Clock::time_point begin, size_t samples);

private:
    const Sound sound_;
    std::atomic<bool> isPlugged_ = true, isSilent_ = false;
};
