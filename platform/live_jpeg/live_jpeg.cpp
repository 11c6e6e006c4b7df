/*
 * Turns live frames from JPEG into a QImage and back. Decoding reads the upright size first, lets
 * `cheapestSide` choose a halved size that is still wide enough, and passes the decoder's pixels
 * to the QImage without a copy.
 */
#include "platform/live_jpeg/live_jpeg.h"

#include "platform/photo_jpeg/photo_jpeg.h"

int cheapestSide(QSize frame, int width) {
    int longer = std::max(frame.width(), frame.height());
    // For 1281 x 853 and a width of 641, `half` is 641 and so is the new longer side; the next
    // half, 321, is too narrow. Without `half > 1` a width of 1 would loop for ever, as (1 + 1) /
    // 2 is 1 again.
    for (int half = (frame.width() + 1) / 2; half >= std::max(width, 1) && half > 1; half = (half + 1) / 2)
        longer = (longer + 1) / 2;
    return longer;
}

LiveFrame decodeLiveFrame(const QByteArray &jpeg, int width) {
    const photo_jpeg::ByteView bytes = photo_jpeg::view_of(jpeg);
    const photo_jpeg::Size size = photo_jpeg::read_info(bytes).upright();
    const QSize frameSize(size.width, size.height);
    auto decoded =
        std::make_unique<photo_jpeg::Picture>(photo_jpeg::decode(bytes, {.max_side = cheapestSide(frameSize, width)}));
    const auto free = [](void *picture) { delete static_cast<photo_jpeg::Picture *>(picture); };
    const photo_jpeg::Picture &pixels = *decoded;
    // The QImage takes over the Picture and calls `free` when its last copy goes; `pixels` stays
    // valid, as `release` deletes nothing.
    return {QImage(pixels.pixels.data(), pixels.width, pixels.height, qsizetype(pixels.stride()), QImage::Format_RGB32,
                   free, decoded.release()),
            frameSize};
}

QByteArray encodeLiveFrame(const QImage &picture, int quality) {
    const QImage opaque = picture.convertToFormat(QImage::Format_RGB32);
    const photo_jpeg::PixelView pixels(opaque.constBits(), opaque.width(), opaque.height(),
                                       size_t(opaque.bytesPerLine()), photo_jpeg::PixelFormat::bgra);
    const photo_jpeg::Bytes jpeg = photo_jpeg::encode(pixels, {.quality = quality, .full_colour = quality >= 90});
    return {reinterpret_cast<const char *>(jpeg.data()), qsizetype(jpeg.size())};
}
