#pragma once

#include "templates/template.h"

#include <QRectF>

class QPainter;

// Sets a text between the sides of a box and in the middle of its height, which it may exceed.
struct TextSetting {
    double pixels = 36;
    int mostLines = 6;
    bool elided = false; // shows by "…" that lines are missing
    QRgb colour = 0xFF000000;

    void draw(QPainter &painter, const TemplateElement &element, const QRectF &box) const;
};

// Sets a text element on a canvas. Sizes are meant for a canvas 1200 pixels wide, so a text looks the same at every
// resolution. The family must exist; without one the text is set in the booth's own font.
void drawText(QPainter &painter, const TemplateElement &element, QSize canvas);

// The booth's own font, which has Chinese characters whatever the system's default is.
extern const char *const defaultFontFamily;
