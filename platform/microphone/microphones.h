#pragma once

#include <QString>
#include <chrono>
#include <functional>
#include <memory>
#include <vector>

// The microphones of this machine. Any thread may ask; it waits for the sound server.
class Microphones {
public:
    using Clock = std::chrono::steady_clock;
    static constexpr int rate = 48'000; // samples a second, of one channel

    struct Device {
        QString id, name;
    };
    // Called in a thread of the microphone. `begin` is when the first sample was heard.
    using Hear = std::function<void(const std::vector<int16_t> &samples, Clock::time_point begin)>;

    virtual ~Microphones() = default;

    virtual std::vector<Device> devices() = 0;

    // Listens for as long as somebody holds the result, which must be let go before this object dies. Without an id it
    // is the system's own choice. Throws a Problem.
    virtual std::shared_ptr<void> listen(const QString &id, Hear hear) = 0;

protected:
    [[noreturn]] static void failForNone();
};

std::unique_ptr<Microphones> systemMicrophones();
