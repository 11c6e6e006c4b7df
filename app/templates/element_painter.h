#pragma once

#include "templates/template.h"

#include <QImage>
#include <QPainterPath>

class QPainter;

// What an element shows besides its own fields.
struct ElementContent {
    QImage picture; // of a photo or image element; one that is as large as its box is drawn as it is
    QString qrText;
    QPainterPath holes; // of the canvas, which an opaque or missing picture leaves open
};

// The edge of an element's box on the canvas, turned and rounded.
QPainterPath elementShape(const TemplateElement &element, QSize canvas);

// Where the picture at `index` lets photos through: an opaque one those that lie below it, one that is missing all.
QPainterPath holesBelow(const QList<TemplateElement> &elements, int index, bool isMissing, QSize canvas);

// All that drawElement() may touch.
QRectF drawnRect(const TemplateElement &element, QSize canvas);

// Draws one element. `canvas` is the print's size in pixels, in which borders and radii count; whoever shows the
// design smaller scales the painter, so a screen shows what the printer will deliver.
void drawElement(QPainter &painter, const TemplateElement &element, QSize canvas, const ElementContent &content);
