/*
 * Turns the fractions that a design holds into pixels and back into bounds that fit. The unrounded
 * box and the turn around its middle are the base; pixel rectangles, the search for covered slots
 * and the choice of a print's resolution build on them. Every function works on its arguments
 * alone; shrinkBorders() is the one that changes the design it is given.
 */
#include "templates/canvas_geometry.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double longestSide = 5000;

// The inner max keeps the upper bound from falling below 1, as std::clamp needs ordered bounds
// even for a canvas without pixels. A fraction of 0.0001 on 1200 pixels rounds to 0 and becomes 1.
int sideInPixels(double fraction, int canvasSide, int most) {
    return std::clamp(toPixels(fraction * canvasSide), 1, std::max(1, most));
}

// Callers keep halfSize at 0.5 or less, or the bounds would cross. A centre of 0.95 with a half
// size of 0.1 moves to 0.9.
double onCanvas(double centre, double halfSize) {
    return std::clamp(std::isfinite(centre) ? centre : 0.5, halfSize, 1 - halfSize);
}

} // namespace

// The limit comes before the cast, because a double beyond the range of int has no defined
// conversion.
int toPixels(double length) { return int(std::round(std::clamp(length, -1e8, 1e8))); }

int templateDpi(const Template &design) { return design.dpi >= 1 && design.dpi <= 9600 ? design.dpi : 300; }

QSize canvasPixelSize(const Template &design) {
    const QSizeF inches = canvasInches(design);
    const int dpi = templateDpi(design);
    return {std::max(1, toPixels(inches.width() * dpi)), std::max(1, toPixels(inches.height() * dpi))};
}

void shrinkBorders(Template &design, double scale) {
    for (TemplateElement &element : design.elements) {
        element.borderWidth *= scale;
        element.radius *= scale;
    }
}

QRect elementPixelRect(const TemplateElement &element, QSize canvas) {
    const int most = element.type == ElementType::Image ? 2 : 1;
    const QRectF box = elementRect(element, canvas);
    return {toPixels(box.x()), toPixels(box.y()), sideInPixels(element.w, canvas.width(), most * canvas.width()),
            sideInPixels(element.h, canvas.height(), most * canvas.height())};
}

QRectF elementRect(const TemplateElement &element, QSizeF canvas) {
    const double width = element.w * canvas.width(), height = element.h * canvas.height();
    return {element.x * canvas.width() - width / 2, element.y * canvas.height() - height / 2, width, height};
}

QTransform elementTurn(const TemplateElement &element, QSizeF canvas) {
    if (element.rotation == 0 || !std::isfinite(element.rotation)) return {};
    const QPointF centre = elementRect(element, canvas).center();
    // QTransform applies the left factor first: the centre goes to the origin, the turn happens
    // there, and the last step moves it back.
    return QTransform::fromTranslate(-centre.x(), -centre.y()) * QTransform().rotate(element.rotation) *
           QTransform::fromTranslate(centre.x(), centre.y());
}

QList<TemplateElement> slotsCoveredBy(const QList<TemplateElement> &elements, int index, QSizeF canvas) {
    // On a canvas of 1200 by 1800 this allows 3 pixels sideways and 4.5 up and down.
    const QSizeF slack = canvas / 400; // slots and frames rarely meet exactly
    const QRectF picture =
        elementRect(elements[index], canvas).adjusted(-slack.width(), -slack.height(), slack.width(), slack.height());
    // Undoing the picture's turn makes its box upright again, so a slot tilted along with it can
    // be tested by a plain contains().
    const QTransform intoPicture = elementTurn(elements[index], canvas).inverted();
    const auto covers = [&](const TemplateElement &slot) {
        const QRectF box = elementRect(slot, canvas); // a tilted photo may reach over the paper's edge with a corner
        return picture.contains(box) || picture.contains((elementTurn(slot, canvas) * intoPicture).mapRect(box));
    };
    QList<TemplateElement> covered;
    // Later elements lie above earlier ones, so just those before the index can be covered.
    for (const TemplateElement &below : elements.first(index))
        if (below.visible && below.type == ElementType::Photo && covers(below)) covered << below;
    return covered;
}

TemplateElement fitElementToCanvas(const TemplateElement &element, double canvasAspect) {
    const auto isSize = [](double value) { return std::isfinite(value) && value > 0; };
    if (!isSize(element.w) || !isSize(element.h)) return element;
    const double aspect = isSize(canvasAspect) ? canvasAspect : 1;
    const double angle = element.rotation * std::numbers::pi / 180;
    const double c = std::abs(std::cos(angle)), s = std::abs(std::sin(angle));
    // Width and height are fractions of different sides, so a turn has to convert between them.
    // With an aspect of 1.5, an element of 0.8 by 0.4 turned by 90 degrees needs about 0.27 across
    // and 1.2 down; the scale becomes 1 / 1.2, and the element about 0.67 by 0.33.
    const double boxWidth = element.w * c + element.h * s / aspect;
    const double boxHeight = element.w * s * aspect + element.h * c;
    const double scale = std::min({1 / boxWidth, 1 / boxHeight, 1.0});

    TemplateElement fitted = element;
    fitted.w *= scale;
    fitted.h *= scale;
    // Rounding may leave the scaled half a hair above 0.5, which would cross the bounds in
    // onCanvas().
    fitted.x = onCanvas(element.x, std::min(boxWidth * scale / 2, 0.5));
    fitted.y = onCanvas(element.y, std::min(boxHeight * scale / 2, 0.5));
    if (element.type == ElementType::Image) fitted.imageScale *= scale;
    return fitted;
}

int guardedDpi(const Template &design, int printerDpi) {
    const int dpi = templateDpi(design);
    const QSize canvas = canvasPixelSize(design);
    const auto limited = [](double wanted, double most) { return std::min(wanted, std::max(1.0, std::floor(most))); };

    double target = std::max(printerDpi, dpi);
    // 1800 pixels at 300 dpi allow 5000 * 300 / 1800 = 833 dpi, so a printer with 1200 gets 833.
    target = limited(target, longestSide * dpi / std::max(canvas.width(), canvas.height()));
    for (const TemplateElement &element : design.elements) {
        if (!element.visible || element.type != ElementType::Photo) continue;
        const QRect slot = elementPixelRect(element, canvas);
        target = limited(target, longestSide * dpi / std::max(slot.width(), slot.height()));
    }
    return int(target);
}
