#pragma once

#include <array>
#include <chrono>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

// Records an H.264 video with the microphone's sound, in a program of its own: an encoder that hangs or dies takes
// nobody with it. Pictures come whenever there are some. All times are counted from the start of the recording, by one
// clock. What fails throws a std::runtime_error. Not for several threads at once.
class Mp4FileWriter {
public:
    struct Setup {
        std::string file;
        int width = 0, height = 0; // even
        bool hasSound = false;     // one channel, 48,000 samples a second
    };
    using Time = std::chrono::microseconds;

    explicit Mp4FileWriter(const Setup &setup);
    ~Mp4FileWriter(); // the file is removed unless it is finished

    // Where the next picture is painted: BGRA, row after row without gaps. Null while the encoder lags; such a picture
    // is left out, so that nothing piles up.
    uint8_t *nextPicture();
    void addPicture(Time time); // the one that was painted there

    void addSound(std::span<const int16_t> samples, Time time);

    // Blocks until the file is complete.
    void finish(Time time, std::chrono::milliseconds limit);

private:
    struct Encoder;
    void takeAnswers();

    const std::unique_ptr<Encoder> encoder_;
    std::array<bool, 3> isFree_{true, true, true};
    size_t next_ = isFree_.size();
};
