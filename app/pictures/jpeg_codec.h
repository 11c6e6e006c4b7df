#pragma once

#include <QImage>

// What is transparent becomes white, like paper.
QImage overWhite(const QImage &picture);

// The same, since a JPEG can't be transparent. Prints keep their full colour resolution. Throws if the picture is empty
// or too large for a JPEG.
QByteArray compressJpeg(const QImage &picture, int quality);
