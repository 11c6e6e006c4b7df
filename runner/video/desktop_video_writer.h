#pragma once

#include "platform/microphone/microphones.h"
#include "platform/mp4_file_writer/mp4_file_writer.h"
#include "platform/serial_queue/serial_queue.h"

#include <QImage>
#include <QRect>

// Records one video after the other: the camera's pictures, in a template if there is one, with the microphone's sound.
// Pictures come when the camera has them and sound when it is heard, each with its time of the steady clock. Nothing of
// a video stays on the disk. All work is done on the queue; what fails throws a Problem.
class DesktopVideoWriter {
public:
    using Clock = Microphones::Clock;

    struct Settings {
        QSize size;           // of the video; with an overlay it has that one's
        int quarterTurns = 0; // clockwise, until the camera's pictures stand upright
        bool hasSound = true;
        QString microphone; // empty: the system's own choice
        QString overlay;    // a picture file that lies over the camera's picture
        QRect slot;         // where that is seen
    };
    struct Video {
        QByteArray bytes;
        bool hasSound = false; // some was heard
    };

    DesktopVideoWriter(Microphones &microphones, QString folder);
    ~DesktopVideoWriter();

    SerialQueue &queue() { return queue_; }

    void start(const Settings &settings);
    void addPicture(const QImage &picture, Clock::time_point time); // left out while the encoder lags
    Video stop();
    void cancel();
    bool isRecording() const { return bool(file_); }
    double soundLevel() const { return level_; } // from 0 to 1

private:
    void hear(const std::vector<int16_t> &samples, Clock::time_point begin);
    void paint(QImage canvas, const QImage &picture) const;
    template <class Work>
    void write(Work work);

    Microphones &microphones_;
    const QString folder_;
    Settings settings_;
    QImage overlay_;
    QString path_;
    std::unique_ptr<Mp4FileWriter> file_; // there while a video is recorded
    std::shared_ptr<void> listening_;
    QString problem_; // of the encoder, which is lost then
    Clock::time_point start_;
    Mp4FileWriter::Time lastPicture_{-1};
    bool hasHeard_ = false;
    double level_ = 0;
    SerialQueue queue_; // ends before everything above
};
