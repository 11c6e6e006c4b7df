/*
 * Delivers made-up sound at the pace of real time. `listen` starts a thread that asks `sound_` for
 * one part after another; letting go of the result stops and joins it. Unplugging or silencing
 * only skips parts, while the thread goes on.
 */
#include "platform/microphone/simulated_microphones.h"

#include <cmath>
#include <thread>

using namespace std::chrono_literals;

std::vector<Microphones::Device> SimulatedMicrophones::devices() {
    if (!isPlugged_) return {};
    return {{"simulated-microphone", "模拟麦克风"}};
}

std::shared_ptr<void> SimulatedMicrophones::listen(const QString &id, Hear hear) {
    if (!isPlugged_ || (!id.isEmpty() && id != devices().front().id)) failForNone();
    return std::make_shared<std::jthread>([this, hear = std::move(hear)](const std::stop_token &end) {
        constexpr auto part = 20ms;
        for (auto begin = Clock::now(); !end.stop_requested(); begin += part) {
            // A part is handed over once its 20 ms have passed, with 48000 * 20 / 1000 = 960
            // samples. `begin` moves by whole parts, so late wake-ups don't add up.
            std::this_thread::sleep_until(begin + part);
            if (isPlugged_ && !isSilent_) hear(sound_(begin, rate * part / 1s), begin);
        }
    });
}

std::vector<int16_t> SimulatedMicrophones::beepEachSecond(Clock::time_point begin, size_t samples) {
    const std::chrono::duration<double> time = begin.time_since_epoch();
    // The place within the second comes from the clock, so a beep goes on from one part to the
    // next. It fills the first 4800 samples of a second.
    const double first = std::fmod(time.count(), 1.0) * rate;
    std::vector<int16_t> sound(samples);
    for (size_t i = 0; i < samples; ++i) {
        const double place = std::fmod(first + double(i), rate);
        if (place < rate / 10.0) sound[i] = int16_t(12'000 * std::sin(place * 0.115)); // 880 Hz
    }
    return sound;
}
