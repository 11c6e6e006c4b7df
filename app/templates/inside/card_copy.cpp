/*
 * Shrinks large pictures of templates for cards and encodes them, as PNG if the small copy has an
 * alpha channel, which JPEG can't hold, and otherwise as JPEG.
 */
#include "templates/inside/card_copy.h"

#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "templates/png_file.h"
#include "templates/slot_images.h"

QByteArray cardCopy(const QImage &picture) {
    constexpr int quality = 90;
    // A side of exactly 800 needs no copy; a null image has size 0 and ends here too.
    if (std::max(picture.width(), picture.height()) <= cardPictureSide) return {};
    const QImage small = smallCopy(picture, cardPictureSide);
    return small.hasAlphaChannel() ? encodePng(small) : compressJpeg(small, quality);
}

QByteArray cardCopy(const QByteArray &picture) {
    try {
        return cardCopy(decodePhoto(picture));
    } catch (const std::exception &) {
        return {};
    }
}
