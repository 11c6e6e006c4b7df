/*
 * Paints a dark veil over the item except where the slots lie, then outlines the slots.
 */
#include "ui/slot_framing_overlay.h"

#include <QPainter>
#include <QPainterPath>

void SlotFramingOverlay::setSlotRects(const QList<QRectF> &rects) {
    if (rects_ == rects) return;
    rects_ = rects;
    update();
    emit changed();
}

void SlotFramingOverlay::paint(QPainter *painter) {
    QPainterPath inside;
    for (const QRectF &rect : rects_) {
        QPainterPath slot;
        slot.addRect(rect);
        // United first, so that a place where two slots overlap stays clear too.
        inside = inside.united(slot);
    }
    QPainterPath all;
    all.addRect(boundingRect());
    painter->fillPath(all.subtracted(inside), QColor(0, 0, 0, 97)); // 38 %

    static const QColor palette[] = {"#FFD89D", "#8FE3D0", "#ADC8FF", "#F6A9D0"};
    for (qsizetype i = 0; i < rects_.size(); ++i) {
        // The dark line of 5 shows 1.5 on both sides of the coloured 2. A fifth slot takes the
        // first colour again.
        painter->setPen(QPen(QColor(0, 0, 0, 115), 5));
        painter->drawRect(rects_[i]);
        painter->setPen(QPen(palette[i % std::size(palette)], 2));
        painter->drawRect(rects_[i]);
    }
}
