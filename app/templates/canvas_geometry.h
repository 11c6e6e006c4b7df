#pragma once

#include "templates/template.h"

#include <QRect>
#include <QTransform>

// Where things lie on a canvas. Prints and screens ask the same functions.

// A template may hold any number; beyond 1e8 no surface reaches.
int toPixels(double length);

// At the template's resolution, or at 300 dpi if it names none that printers have.
QSize canvasPixelSize(const Template &design);
int templateDpi(const Template &design);

// Borders and corners count in pixels of the print, so they shrink with it.
void shrinkBorders(Template &design, double scale);

// At least one pixel; it may lie partly outside. Pictures may be up to twice as large as the canvas, others as large.
QRect elementPixelRect(const TemplateElement &element, QSize canvas);

// The same box without rounding, for surfaces of any size.
QRectF elementRect(const TemplateElement &element, QSizeF canvas);

// Turns it around its middle, as it is designed.
QTransform elementTurn(const TemplateElement &element, QSizeF canvas);

// The photo slots that an opaque picture at `index` must leave open: those below it and within its box.
QList<TemplateElement> slotsCoveredBy(const QList<TemplateElement> &elements, int index, QSizeF canvas);

// Shrinks and moves an element until it lies on the canvas, turned as it is.
TemplateElement fitElementToCanvas(const TemplateElement &element, double canvasAspect);

// The resolution for a print: as fine as the printer (0: unknown) or the template ask for, but neither the canvas nor
// any slot gets more than 5000 pixels long.
int guardedDpi(const Template &design, int printerDpi);
