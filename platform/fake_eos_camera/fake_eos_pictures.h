#pragma once

#include "platform/fake_eos_camera/fake_eos_light.h"

#include <QByteArray>
#include <QHash>
#include <QImage>
#include <QStringList>
#include <chrono>
#include <functional>

// What stands in front of a scripted camera: the JPEGs of a folder in the order of their names, over and over, or
// numbered pictures when there are none.
class FakeEosPictures {
public:
    // Where there is a film, the live picture shows that: the JPEG of a moment.
    using Film = std::function<QByteArray(std::chrono::steady_clock::time_point)>;

    explicit FakeEosPictures(const QString &folder, int firstNumber = 1, Film film = {});

    // The photo of the next shot, byte for byte unless the light is another one. Drawing takes a while on a busy
    // machine, and a live picture is awaited for a moment only: so the first scene is drawn ahead, and each later one
    // with the shot before it.
    QByteArray shoot(const FakeEosGain &gain);
    void drawAhead();

    // A moving live picture (1024 × 683) that shows the photo that comes next.
    QByteArray liveFrame(const FakeEosGain &gain);

private:
    QByteArray nextPhoto();

    QStringList files_;
    QHash<qsizetype, QByteArray> photos_; // read once: the camera keeps what it has taken, maybe for days
    const int firstNumber_;
    const Film film_;
    int shots_ = 0;
    int frame_ = 0;
    QByteArray next_;
    QImage scene_;    // the next photo in the live picture's size, with a margin to move in
    QImage litScene_; // as it looks in the light of the latest live picture
    FakeEosGain gain_ = asTaken;
    QList<QByteArray> frames_; // each is drawn once: a scripted camera must leave the processor to the booth
};
