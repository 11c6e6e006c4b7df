#pragma once

#include <QQuickPaintedItem>

// Over a live picture: darkens what will lie outside the template's photo slots and outlines each slot.
class SlotFramingOverlay : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QList<QRectF> slotRects READ slotRects WRITE setSlotRects NOTIFY changed)

public:
    QList<QRectF> slotRects() const { return rects_; }
    void setSlotRects(const QList<QRectF> &rects);
    void paint(QPainter *painter) override;

signals:
    void changed();

private:
    QList<QRectF> rects_;
};
