#pragma once

#include "templates/template.h"

#include <QImage>

class QPainter;

// What an element shows besides its own fields.
struct ElementContent {
    QImage picture; // of a photo or image element, exactly as large as its box; null if there is none
    QString qrText;
    QList<QRect> holes; // of the canvas, which an opaque or missing picture leaves open
};

// A frame along the edge of a box, half of it outside.
void outline(QPainter &painter, const QRect &box, const QColor &colour, int thickness);

// Draws one element of a print. Paper is simpler than the screen: nothing is turned or rounded, and photos and
// pictures are never translucent.
void drawElement(QPainter &painter, const TemplateElement &element, QSize canvas, const ElementContent &content);
