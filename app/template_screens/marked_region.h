#pragma once

#include <QRectF>
#include <optional>

// How fingers change the boxes of a MarkingCanvas. All are fractions of its picture.

constexpr double smallestMarked = 0.02;

// Nothing if it was only a tap.
std::optional<QRectF> drawnRegion(const QPointF &from, const QPointF &to);

// Where a box is that was moved, or resized at its lower right corner, by so much since it was grabbed.
QRectF draggedRegion(QRectF grabbed, double dx, double dy, bool resizes);
