/*
 * Cuts a video into numbered JPEG files and one run of mono 16-bit samples, then answers for a
 * moment by taking the clock modulo the length of the recording. Pictures are read from the folder
 * at each request, while sound stays in memory.
 */
#include "platform/played_video/played_video.h"

#include "base/files.h"
#include "base/problem.h"

#include <QDir>
#include <QProcess>
#include <cstring>

using namespace std::chrono_literals;

static constexpr auto pictureTime = 40ms;
static constexpr qint64 rate = 48'000, samplesInPicture = rate * pictureTime / 1s;

static void takeApart(const QString &file, const QStringList &wish) {
    QProcess::execute("ffmpeg", QStringList{"-v", "error", "-nostdin", "-y", "-i", file, "-t", "60"} + wish);
}

PlayedVideo::PlayedVideo(const QString &file) {
    takeApart(file, {"-r", "25", "-q:v", "3", folder_.filePath("%d.jpg")});
    pictures_ = QDir(folder_.path()).entryList({"*.jpg"}).size();
    if (pictures_ == 0) throw Problem("无法读取视频：" + file);
    const QString sound = folder_.filePath("sound");
    takeApart(file, {"-vn", "-ac", "1", "-ar", QString::number(rate), "-f", "s16le", sound});
    const QByteArray bytes = QFile::exists(sound) ? readFile(sound) : QByteArray(); // a video may have none
    // Silence fills up a short or missing sound track, and a longer one is cut, so both loops have
    // the same length.
    sound_.resize(size_t(pictures_ * samplesInPicture));
    std::memcpy(sound_.data(), bytes.constData(), std::min(size_t(bytes.size()), sound_.size() * sizeof sound_[0]));
}

QByteArray PlayedVideo::picture(Clock::time_point time) const {
    // ffmpeg counts its files from 1: at 100 ms, 100 / 40 gives 2, so 3.jpg is read.
    return readFile(folder_.filePath(QString::number(time.time_since_epoch() / pictureTime % pictures_ + 1) + ".jpg"));
}

std::vector<int16_t> PlayedVideo::sound(Clock::time_point begin, size_t samples) const {
    const auto place = begin.time_since_epoch() % (pictures_ * pictureTime);
    std::vector<int16_t> heard(samples);
    for (size_t i = 0; i < samples; ++i)
        heard[i] = sound_[(size_t(place * rate / 1s) + i) % sound_.size()];
    return heard;
}
