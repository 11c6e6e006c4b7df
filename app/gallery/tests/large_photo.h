/*
 * Draws a big JPEG of tiles and seeded grain, so that the same number gives the same pixels again.
 */
#pragma once

#include <QImage>
#include <random>

// A photo as today's cameras take them: 24 megapixels, some 8 MB.
inline void writeLargePhoto(const QString &path, int number = 1) {
    QImage photo(6000, 4000, QImage::Format_RGB32);
    std::minstd_rand grain(static_cast<uint>(number));
    for (int y = 0; y < photo.height(); ++y) {
        auto *const row = reinterpret_cast<QRgb *>(photo.scanLine(y));
        for (int x = 0; x < photo.width(); ++x) {
            // From 60 to 60 + 149 + 11 = 220, so no channel overflows.
            const int light = 60 + (x / 40 + y / 30 * number) % 150 + int(grain() >> 8) % 12;
            row[x] = qRgb(light, light * 9 / 10, light * 8 / 10);
        }
    }
    photo.save(path, "JPEG", 92);
}
