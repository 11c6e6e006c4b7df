/*
 * Brings photos and template pictures to the size at which they are shown. For a box, a part is
 * chosen in full-size coordinates, the file is decoded no larger than useful, and the part is
 * carried over to the decoded pixels and scaled. Template pictures also pass through the cache,
 * without an alpha channel if they are opaque; guests' photos are not cached.
 */
#include "templates/slot_images.h"

#include "pictures/photo_codec.h"
#include "platform/photo_jpeg/photo_jpeg.h"
#include "templates/inside/card_copy.h"

#include <algorithm>
#include <cmath>

namespace {

int nearest(double value) { return int(std::lround(value)); }

// The decoder halves photos at little cost, as long as enough of them is left.
int decodedLongSide(QSize photo, const QRect &part, QSize box) {
    // A part of 4000 × 3000 for a box of 900 × 600 passes at 1 and 2 and stops at 4: it is then
    // 1000 × 750, still larger than the box. The division below rounds up, so that no pixel is
    // lost.
    int divisor = 1;
    while (divisor < 8 && part.width() >= 2 * divisor * box.width() && part.height() >= 2 * divisor * box.height())
        divisor *= 2;
    return (std::max(photo.width(), photo.height()) + divisor - 1) / divisor;
}

QImage allocated(const QImage &picture) { // Qt only hints at a lack of memory
    if (picture.isNull()) throw std::bad_alloc();
    return picture;
}

QImage partForBox(const QByteArray &photo, QSize size, const QRect &part, QSize box) {
    const QImage picture = decodePhoto(photo, decodedLongSide(size, part, box));
    const double x = double(picture.width()) / size.width(), y = double(picture.height()) / size.height();
    // Position and size are rounded separately and might together reach past the edge. The cut
    // with the picture's rectangle keeps the pixel view below inside its memory.
    const QRect window = QRect(nearest(part.x() * x), nearest(part.y() * y), std::max(1, nearest(part.width() * x)),
                               std::max(1, nearest(part.height() * y))) &
                         picture.rect();
    if (window.size() == box) return allocated(picture.copy(window));
    // If either side is too short, Qt scales the part; shrink() only gets windows at least as
    // large as the box.
    if (window.width() < box.width() || window.height() < box.height())
        return allocated(picture.copy(window).scaled(box, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));

    QImage result = allocated(QImage(box, picture.format()));
    // The view points into the decoded picture instead of copying the part, so its stride is the
    // whole picture's. The 4 stands for the bytes of a pixel.
    const photo_jpeg::PixelView pixels(picture.constScanLine(window.y()) + 4 * window.x(), window.width(),
                                       window.height(), size_t(picture.bytesPerLine()), photo_jpeg::PixelFormat::bgra);
    photo_jpeg::shrink(pixels, {box.width(), box.height()}, result.bits(), size_t(result.bytesPerLine()));
    return result;
}

QImage withoutNeedlessAlpha(QImage picture) {
    // The first pixel that isn't opaque ends the search and keeps the alpha channel. Rows are read
    // as QRgb, so a picture with alpha must have 32 bits per pixel.
    for (int y = 0; y < picture.height() && picture.hasAlphaChannel(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
        if (std::any_of(row, row + picture.width(), [](QRgb pixel) { return qAlpha(pixel) != 255; })) return picture;
    }
    picture.convertTo(QImage::Format_RGB32);
    return picture;
}

// A cloud update may bring another picture under the same name, so only its content counts.
template <class Decode>
QImage kept(const AssetPicture &asset, const QString &form, PictureCache &cache, Decode decode) {
    const QString key = asset.digest() + form;
    QImage picture = cache.get(key);
    // The cache isn't locked while decoding: two threads may decode the same picture, and the
    // later put replaces the earlier. If decoding throws, nothing is stored.
    if (picture.isNull()) cache.put(key, picture = withoutNeedlessAlpha(decode()));
    return picture;
}

} // namespace

// Both sizes need sides of at least 1. For a picture of 3000 × 2000 and a square box, 2000 × 2000
// covers it; a scale of 2 leaves 1000 × 1000, whose left edge is at 1000 without an offset.
QRect cropForBox(QSize picture, QSize box, const PhotoFraming &framing) {
    const double pictureShape = double(picture.width()) / picture.height(),
                 boxShape = double(box.width()) / box.height();
    QSizeF covering = picture;
    if (boxShape < pictureShape)
        covering.setWidth(std::clamp(nearest(picture.height() * boxShape), 1, picture.width()));
    else
        covering.setHeight(std::clamp(nearest(picture.width() / boxShape), 1, picture.height()));
    // A scale below 1 counts as 1, since the photo would no longer fill its box.
    covering /= std::max(framing.scale, 1.0);

    const int width = std::clamp(nearest(covering.width()), 1, picture.width());
    const int height = std::clamp(nearest(covering.height()), 1, picture.height());
    // Moving the photo to the right means moving the window to the left: in the example, an offset
    // of 0.25 puts it at 1000 - 250 = 750. Larger offsets stop at the picture's edge.
    const double left = (picture.width() - width) / 2.0 - framing.offsetX * covering.width();
    const double top = (picture.height() - height) / 2.0 - framing.offsetY * covering.height();
    return {int(std::clamp(std::floor(left), 0.0, double(picture.width() - width))),
            int(std::clamp(std::floor(top), 0.0, double(picture.height() - height))), width, height};
}

QImage photoForSlot(const QByteArray &photo, QSize slot, const PhotoFraming &framing) {
    const QSize size = photoSize(photo);
    return partForBox(photo, size, cropForBox(size, slot, framing), slot);
}

QImage assetForElement(const AssetPicture &asset, QSize box, bool stretch, PictureCache &cache) {
    const QString form = QString("|%1x%2|%3").arg(box.width()).arg(box.height()).arg(stretch);
    // The file is read in here, so a hit in the cache needs neither reading nor decoding.
    return kept(asset, form, cache, [&] {
        const QByteArray bytes = asset.read();
        const QSize size = photoSize(bytes);
        return partForBox(bytes, size, stretch ? QRect({}, size) : cropForBox(size, box), box);
    });
}

QImage smallCopy(const QImage &picture, int longSide) {
    if (std::max(picture.width(), picture.height()) <= longSide) return picture;
    // A very thin picture keeps one pixel: 5000 × 2 at a long side of 100 would otherwise become
    // 100 × 0.
    const QSize size = picture.size().scaled(longSide, longSide, Qt::KeepAspectRatio).expandedTo({1, 1});
    QImage small = allocated(QImage(size, picture.format()));
    const photo_jpeg::PixelView pixels(picture.constBits(), picture.width(), picture.height(),
                                       size_t(picture.bytesPerLine()), photo_jpeg::PixelFormat::bgra);
    photo_jpeg::shrink(pixels, {size.width(), size.height()}, small.bits(), size_t(small.bytesPerLine()));
    return small;
}

QImage smallAsset(const AssetPicture &asset, int longSide, PictureCache &cache) {
    // The length is part of the key, so previews of different sizes are kept side by side.
    return kept(asset, QString("|%1").arg(longSide), cache,
                [&] { return decodePhoto(longSide <= cardPictureSide ? asset.readSmall() : asset.read(), longSide); });
}
