/*
 * Fits a photo into what the margins leave of a page, then scales it, centres it there and shifts
 * it by the offset.
 */
#include "platform/photo_place/photo_place.h"

#include <algorithm>

std::optional<QRectF> printableArea(const QSizeF &page, const PhotoLayout &layout) {
    const QRectF area(layout.marginLeft, layout.marginTop, page.width() - layout.marginLeft - layout.marginRight,
                      page.height() - layout.marginTop - layout.marginBottom);
    return area.width() > 0 && area.height() > 0 ? std::optional(area) : std::nullopt;
}

std::optional<PhotoOnPage> placePhoto(const QSizeF &page, const QSizeF &photo, const PhotoLayout &layout) {
    const auto area = printableArea(page, layout);
    if (!area || photo.isEmpty()) return {};
    const bool photoLies = photo.height() < photo.width(), areaLies = area->height() < area->width();
    const bool turned = layout.autoRotate && photoLies != areaLies;
    const QSizeF seen = turned ? photo.transposed() : photo;
    // The tighter side decides: 6000 by 4000 in 100 by 150 takes 1/60 rather than 3/80, so 100 by
    // 66.7. The empty check above keeps the divisors from being zero.
    const double fit = std::min(area->width() / seen.width(), area->height() / seen.height());
    QRectF place(QPointF(), seen * (layout.scalePercent / 100 * fit));
    place.moveCenter(area->center() + QPointF(layout.offsetX, layout.offsetY));
    return PhotoOnPage{place, turned};
}
