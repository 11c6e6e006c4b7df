#pragma once

#include "cameras/core/movie_recording.h"
#include "cameras/live_cameras.h"
#include "platform/channel/method_channel.h"

#include <QElapsedTimer>
#include <QTemporaryDir>

struct RecordedVideo {
    QByteArray bytes;
    QByteArray cover; // the camera's last picture, as JPEG
    bool hasSound = false;
};

// Records a camera's live picture on this machine, or has the camera record where it can do that by itself. One video
// at a time, and one picture on its way: what comes meanwhile is left out, so nothing piles up. What fails throws a
// Problem.
class VideoRecorderClient : public QObject {
    Q_OBJECT

public:
    struct Wish {
        bool hasSound = true;
        QString microphone; // empty: the system's own choice
        QImage overlay;     // a template; null: the video is the camera's picture alone
        QRect slot;         // where that is seen in it
    };

    VideoRecorderClient(MethodChannel &channel, LiveCameras &cameras) : channel_(channel), cameras_(cameras) {}

    bool canRecord(const QString &cameraId) const { return cameras_.kindOf(cameraId) != LiveCameras::Unknown; }
    QCoro::Task<> start(QString cameraId, Wish wish);
    QCoro::Task<RecordedVideo> stop();
    QCoro::Task<> cancel(); // never fails
    bool usesCamera() const { return isRecording_ || movies_; }
    bool isStalled() const;           // nothing is recorded any more: the camera is gone, or the encoder
    QCoro::Task<double> soundLevel(); // from 0 to 1
    QCoro::Task<QList<Microphone>> microphones(QString cameraId);

private:
    QCoro::Task<> startNow(QString cameraId, Wish wish);
    QCoro::Task<> startRecorder(QString cameraId, MovieWish wish);
    QCoro::Task<RecordedVideo> takeVideo();
    MovieRecording *moviesOf(const QString &cameraId) const;
    QCoro::Task<QVariant> ask(QString method, QVariantMap arguments = {});
    void follow(const QString &cameraId);
    void send(const QVariantMap &frame, const QImage &pixels);
    void sendWebcamPicture();
    QCoro::Task<> deliver(QVariantMap frame, QImage pixels);
    void endFrames();
    QByteArray latestPicture() const;

    MethodChannel &channel_;
    LiveCameras &cameras_;
    bool isBusy_ = false;      // from the start to the end of the stop
    bool isRecording_ = false; // pictures are wanted
    bool isSending_ = false;
    int framesSeen_ = 0, framesSent_ = 0;
    QString cameraId_;
    QByteArray firstPicture_;          // as JPEG; none of a webcam
    MovieRecording *movies_ = nullptr; // while that camera records by itself
    bool hasMovieSound_ = false;
    std::optional<QTemporaryDir> folder_; // for the template
    UvcWebcamDriver::Session webcam_;     // if it is one
    QMetaObject::Connection frames_;
    QElapsedTimer sinceFrame_; // that the recorder has taken
};
