#include "pictures/jpeg_codec.h"

#include "platform/photo_jpeg/photo_jpeg.h"

QByteArray compressJpeg(const QImage &picture, int quality) {
    const QImage opaque = picture.convertToFormat(QImage::Format_RGB32);
    const photo_jpeg::PixelView pixels(opaque.constBits(), opaque.width(), opaque.height(),
                                       size_t(opaque.bytesPerLine()), photo_jpeg::PixelFormat::bgra);
    const photo_jpeg::Bytes jpeg = photo_jpeg::encode(pixels, {.quality = quality});
    return {reinterpret_cast<const char *>(jpeg.data()), qsizetype(jpeg.size())};
}
