#pragma once

#include "templates/template.h"

#include <QSize>

class QPainter;

// Sets a text element on a canvas. Sizes are meant for a canvas 1200 pixels wide, so a text looks the same at every
// resolution. The family must exist; without one the text is set in the booth's own font.
void drawText(QPainter &painter, const TemplateElement &element, QSize canvas);

// The booth's own font, which has Chinese characters whatever the system's default is.
extern const char *const defaultFontFamily;
