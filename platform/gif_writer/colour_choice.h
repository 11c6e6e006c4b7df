#pragma once

#include <QImage>

#include <array>

struct ColourIndexes {
    std::array<QRgb, 256> colours{};
    QByteArray pixels; // row by row
};

// The 256 colours that come closest to the picture's own, and which of them each pixel gets, so that the eye sees the
// right colour from some steps away.
ColourIndexes withFewColours(const QImage &picture);
