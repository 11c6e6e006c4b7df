#pragma once

#include <QImage>

// Prints keep their full colour resolution. Throws if the picture is empty or too large for a JPEG.
QByteArray compressJpeg(const QImage &picture, int quality);

// For what should be a JPEG of ours. Null if it isn't one, is damaged or has more than 100 megapixels.
QImage decompressJpegRgb(const QByteArray &jpeg);
