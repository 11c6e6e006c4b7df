#pragma once

#include <QByteArray>
#include <QTemporaryDir>
#include <chrono>
#include <vector>

// A video in place of what cameras see and microphones hear. It plays over and over by the steady clock, whoever asks:
// so lips and voice belong together. Any thread may ask.
class PlayedVideo {
public:
    using Clock = std::chrono::steady_clock;

    explicit PlayedVideo(const QString &file); // blocks while ffmpeg takes its first minute apart; throws a Problem

    QByteArray picture(Clock::time_point time) const; // as JPEG
    std::vector<int16_t> sound(Clock::time_point begin, size_t samples) const;

private:
    QTemporaryDir folder_;
    qint64 pictures_ = 0;
    std::vector<int16_t> sound_; // as long as the pictures
};
