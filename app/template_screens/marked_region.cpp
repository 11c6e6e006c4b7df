/*
 * Turns finger movements into boxes within the picture, where drawn and resized ones are at least
 * smallestMarked wide and high.
 */
#include "template_screens/marked_region.h"

#include <algorithm>

std::optional<QRectF> drawnRegion(const QPointF &from, const QPointF &to) {
    // From (0.5, 0.5) to (0.2, 1.2) gives x 0.2 to 0.5 and y 0.5 to 1.
    const QRectF region = QRectF(from, to).normalized() & QRectF(0, 0, 1, 1);
    if (region.width() < smallestMarked || region.height() < smallestMarked) return {};
    return region;
}

QRectF draggedRegion(QRectF region, double dx, double dy, bool resizes) {
    if (resizes) {
        region.setWidth(std::clamp(region.width() + dx, smallestMarked, 1 - region.x()));
        region.setHeight(std::clamp(region.height() + dy, smallestMarked, 1 - region.y()));
    } else {
        // The size is kept: at x 0.7 with width 0.2, a dx of 0.3 ends at 0.8.
        region.moveTo(std::clamp(region.x() + dx, 0.0, 1 - region.width()),
                      std::clamp(region.y() + dy, 0.0, 1 - region.height()));
    }
    return region;
}
