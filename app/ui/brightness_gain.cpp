/*
 * Samples a grid over the middle three fifths of a picture and returns the factor that lifts their
 * mean brightness towards 220.
 */
#include "ui/brightness_gain.h"

#include <algorithm>

double brightnessGain(const QImage &picture) {
    const int step = std::max(1, picture.width() / 32);
    double sum = 0;
    int count = 0;
    for (int y = picture.height() / 5; y < picture.height() * 4 / 5; y += step)
        for (int x = picture.width() / 5; x < picture.width() * 4 / 5; x += step) {
            const QRgb pixel = picture.pixel(x, y);
            sum += 0.2126 * qRed(pixel) + 0.7152 * qGreen(pixel) + 0.0722 * qBlue(pixel);
            ++count;
        }
    // A mean of 110 gives 2; one of 40 would give 5.5 and is held at 3.5. An empty picture has no
    // samples and gets 1.
    return count == 0 ? 1 : std::clamp(220 / std::max(sum / count, 18.0), 1.0, 3.5);
}
