/*
 * Lays transparent pictures on white and packs pictures as JPEG through photo_jpeg.
 */
#include "pictures/jpeg_codec.h"

#include "platform/photo_jpeg/photo_jpeg.h"

#include <QPainter>

QImage overWhite(const QImage &picture) {
    if (!picture.hasAlphaChannel()) return picture;
    QImage opaque(picture.size(), QImage::Format_RGB32);
    opaque.fill(Qt::white);
    QPainter(&opaque).drawImage(0, 0, picture);
    return opaque;
}

QByteArray compressJpeg(const QImage &picture, int quality) {
    // overWhite returns an opaque picture in whatever format it has, but the encoder is told to
    // expect four bytes per pixel in the order bgra.
    const QImage opaque = overWhite(picture).convertToFormat(QImage::Format_RGB32);
    const photo_jpeg::PixelView pixels(opaque.constBits(), opaque.width(), opaque.height(),
                                       size_t(opaque.bytesPerLine()), photo_jpeg::PixelFormat::bgra);
    const photo_jpeg::Bytes jpeg = photo_jpeg::encode(pixels, {.quality = quality});
    return {reinterpret_cast<const char *>(jpeg.data()), qsizetype(jpeg.size())};
}
