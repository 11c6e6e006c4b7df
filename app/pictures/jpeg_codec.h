#pragma once

#include <QImage>

// Prints keep their full colour resolution. Throws if the picture is empty or too large for a JPEG.
QByteArray compressJpeg(const QImage &picture, int quality);
