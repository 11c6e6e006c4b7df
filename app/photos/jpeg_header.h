#pragma once

#include <QByteArrayView>
#include <optional>

// What a JPEG file says about its picture before the picture begins.
struct JpegHeader {
    int width = 0, height = 0;      // as stored; 0 if not found
    std::optional<int> orientation; // EXIF, 1 to 8

    bool isTurned() const { return orientation && *orientation >= 5; } // width and height change places when shown
};

JpegHeader readJpegHeader(QByteArrayView jpeg);
