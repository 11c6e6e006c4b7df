#pragma once

#include <QImage>
#include <array>

// The light in which a scripted camera stands, beside that in which its photos were taken.
struct FakeEosLight {
    double stops = 0;
    int kelvin = 5200;
    double flash = 0; // as many times the light of the lamps at 0 stops; live view doesn't show it

    bool operator==(const FakeEosLight &) const = default;
};

// "-2,3200" are stops and kelvin; a third number is the flash. Throws std::runtime_error for anything else.
FakeEosLight readFakeEosLight(const QString &text);

// How much more light than in the original reaches the sensor, for red, green and blue.
using FakeEosGain = std::array<double, 3>;
constexpr FakeEosGain asTaken{1, 1, 1};

// What a lamp of this colour sends, with green at 1.
FakeEosGain colourOfLamp(int kelvin);

// The picture as it comes out in other light: linear, as light adds up, and clipped where the sensor is full.
QImage exposed(QImage picture, const FakeEosGain &gain);
QByteArray exposedPhoto(const QByteArray &jpeg, const FakeEosGain &gain);
