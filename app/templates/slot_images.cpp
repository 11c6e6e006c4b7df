#include "templates/slot_images.h"

#include "ui/photo_codec.h"

#include <QCryptographicHash>
#include <algorithm>
#include <cmath>

namespace {

int nearest(double value) { return int(std::lround(value)); }

// Decodes no more pixels than the box needs, and scales only once.
QImage partForBox(const QByteArray &photo, QSize size, const QRect &part, QSize box) {
    const double scale = std::max(double(box.width()) / part.width(), double(box.height()) / part.height());
    const int longSide = scale < 1 ? int(std::ceil(std::max(size.width(), size.height()) * scale)) : 0;
    const QImage picture = decodePhoto(photo, longSide);
    const double x = double(picture.width()) / size.width(), y = double(picture.height()) / size.height();
    const QSize scaled(nearest(part.width() * x), nearest(part.height() * y));
    const QPoint corner(nearest(part.x() * x), nearest(part.y() * y));

    const bool fits = picture.width() >= box.width() && picture.height() >= box.height();
    if (fits && std::abs(scaled.width() - box.width()) <= 1 && std::abs(scaled.height() - box.height()) <= 1) {
        const QRect window(std::min(corner.x(), picture.width() - box.width()),
                           std::min(corner.y(), picture.height() - box.height()), box.width(), box.height());
        return window == picture.rect() ? picture : picture.copy(window);
    }
    return picture.copy({corner, scaled}).scaled(box, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

bool isOpaque(const QImage &picture) {
    if (!picture.hasAlphaChannel()) return true;
    for (int y = 0; y < picture.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
        if (std::any_of(row, row + picture.width(), [](QRgb pixel) { return qAlpha(pixel) != 255; })) return false;
    }
    return true;
}

} // namespace

QRect cropForBox(QSize picture, QSize box, const PhotoFraming &framing) {
    const double pictureShape = double(picture.width()) / picture.height(),
                 boxShape = double(box.width()) / box.height();
    QSizeF covering = picture;
    if (boxShape < pictureShape)
        covering.setWidth(std::clamp(nearest(picture.height() * boxShape), 1, picture.width()));
    else
        covering.setHeight(std::clamp(nearest(picture.width() / boxShape), 1, picture.height()));
    covering /= std::max(framing.scale, 1.0);

    const int width = std::clamp(nearest(covering.width()), 1, picture.width());
    const int height = std::clamp(nearest(covering.height()), 1, picture.height());
    const double left = (picture.width() - width) / 2.0 - framing.offsetX * covering.width();
    const double top = (picture.height() - height) / 2.0 - framing.offsetY * covering.height();
    return {int(std::clamp(std::floor(left), 0.0, double(picture.width() - width))),
            int(std::clamp(std::floor(top), 0.0, double(picture.height() - height))), width, height};
}

QImage photoForSlot(const QByteArray &photo, QSize slot, const PhotoFraming &framing) {
    const QSize size = photoSize(photo);
    return partForBox(photo, size, cropForBox(size, slot, framing), slot);
}

QImage assetForElement(const QByteArray &asset, QSize box, bool stretch, PictureCache &cache) {
    const QString digest = QCryptographicHash::hash(asset, QCryptographicHash::Md5).toHex();
    const QString key = QString("%1|%2x%3|%4").arg(digest).arg(box.width()).arg(box.height()).arg(stretch);
    if (const QImage kept = cache.get(key); !kept.isNull()) return kept;
    const QSize size = photoSize(asset);
    QImage picture = partForBox(asset, size, stretch ? QRect({}, size) : cropForBox(size, box), box);
    if (isOpaque(picture)) picture.convertTo(QImage::Format_RGB32);
    cache.put(key, picture);
    return picture;
}
