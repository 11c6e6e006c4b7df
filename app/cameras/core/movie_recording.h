#pragma once

#include "base/async.h"

#include <QRect>

struct Microphone {
    QString id, name;
};

// How a video shall be recorded.
struct MovieWish {
    bool hasSound = true;
    QString microphone; // empty: the system's own choice
    struct Overlay {
        QString file; // a template's picture that lies over the camera's
        QSize size;
        QRect slot; // where that is seen in it
    };
    std::optional<Overlay> overlay;
};

// The second face of a CameraDriver whose camera records videos by itself, one at a time.
class MovieRecording {
public:
    virtual ~MovieRecording() = default;
    virtual QCoro::Task<bool> startMovie(MovieWish wish) = 0; // false: the camera has refused
    virtual QCoro::Task<QByteArray> stopMovie() = 0;          // the file
    virtual QCoro::Task<double> soundLevel() = 0;             // from 0 to 1
    virtual QCoro::Task<QList<Microphone>> microphones() = 0;
};
