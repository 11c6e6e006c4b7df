#include "pictures/jpeg_codec.h"

#include "platform/photo_jpeg/photo_jpeg.h"

QByteArray compressJpeg(const QImage &picture, int quality) {
    const QImage opaque = picture.convertToFormat(QImage::Format_RGB32);
    const photo_jpeg::PixelView pixels(opaque.constBits(), opaque.width(), opaque.height(),
                                       size_t(opaque.bytesPerLine()), photo_jpeg::PixelFormat::bgra);
    const photo_jpeg::Bytes jpeg = photo_jpeg::encode(pixels, {.quality = quality});
    return {reinterpret_cast<const char *>(jpeg.data()), qsizetype(jpeg.size())};
}

QImage decompressJpegRgb(const QByteArray &jpeg) {
    const photo_jpeg::ByteView bytes = photo_jpeg::view_of(jpeg);
    const photo_jpeg::DecodeOptions options{.format = photo_jpeg::PixelFormat::rgb, .turn = photo_jpeg::Turn::none};
    try {
        const photo_jpeg::Size size = photo_jpeg::decoded_size(photo_jpeg::read_info(bytes), options);
        if (int64_t(size.width) * size.height > options.max_pixels) return {};
        QImage picture(size.width, size.height, QImage::Format_RGB888);
        if (!picture.isNull()) photo_jpeg::decode_into(bytes, options, picture.bits(), size_t(picture.bytesPerLine()));
        return picture;
    } catch (const photo_jpeg::Error &) {
        return {};
    }
}
