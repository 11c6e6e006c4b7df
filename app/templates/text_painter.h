#pragma once

#include "templates/template.h"

#include <QRectF>
#include <QTextLayout>

class QPainter;

// Sets a text between the sides of a box and in the middle of its height, which it may exceed. For surfaces too small
// for the text as it will be printed.
struct TextSetting {
    double pixels = 36;
    int mostLines = 6;
    bool elided = false; // shows by "…" that lines are missing
    QRgb colour = 0xFF000000;

    void draw(QPainter &painter, const TemplateElement &element, const QRectF &box) const;
};

// The text of an element as it stands on a canvas. Sizes are meant for a canvas 1200 pixels wide, and the lines break
// in units of the font: so they are the same ones at every resolution. The family must exist; without one the text is
// set in the booth's own font.
class SetText {
public:
    SetText(const TemplateElement &element, QSize canvas);

    QRectF rect() const;      // may be higher than the element's box
    QRectF drawnRect() const; // letters lean out of their lines
    void draw(QPainter &painter) const;

private:
    QTextLayout lines_;
    double scale_ = 1;
    QRectF box_;
    QRgb colour_;
};

// The booth's own font, which has Chinese characters whatever the system's default is.
extern const char *const defaultFontFamily;
