/*
 * Paints one template element at a time onto a canvas, and tells which area an element covers.
 * drawElement() prepares the painter by clipping and turning it, then hands over to the function
 * for the element's type, which works in an upright box. These functions may leave pen, opacity or
 * transform changed, because drawElement() saves and restores the painter around them. The shapes
 * and rectangles given to callers are already turned and in canvas coordinates.
 */
#include "templates/element_painter.h"

#include "pictures/qr_code.h"
#include "templates/canvas_geometry.h"
#include "templates/slot_images.h"
#include "templates/text_painter.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

// Multiplies the colour's own alpha, so 128 at an opacity of 0.5 becomes 64. The clamp keeps
// opacities outside 0 to 1 within what QColor accepts.
QColor withOpacity(QRgb colour, double opacity) {
    QColor result = QColor::fromRgba(colour);
    result.setAlpha(int(std::clamp(std::round(qAlpha(colour) * opacity), 0.0, 255.0)));
    return result;
}

QColor fillOf(const TemplateElement &e) { return withOpacity(e.color, e.opacity); }

// In whole pixels. A width of 0.3 would round to nothing, so anything above zero gives at least 1.
int borderThickness(const TemplateElement &e) { // 0: none
    return e.borderWidth > 0 ? int(std::clamp(std::round(e.borderWidth), 1.0, 100.0)) : 0;
}

// At most half of the shorter side: a box of 100x40 gets no more than 20, however large the
// template's value.
double radiusOf(const TemplateElement &e, const QRectF &box) {
    return std::clamp(e.radius, 0.0, std::min(box.width(), box.height()) / 2);
}

// Corners are round, or the box is a circle.
QPainterPath roundedBox(const QRectF &box, double radius) {
    QPainterPath path;
    if (radius > 0)
        path.addRoundedRect(box, radius, radius);
    else
        path.addRect(box);
    return path;
}

// Along the inner edge of the box.
void drawBorder(QPainter &painter, const TemplateElement &e, const QRectF &box, double radius) {
    const double thickness = std::min<double>(borderThickness(e), std::min(box.width(), box.height()) / 2);
    if (thickness <= 0 || !e.borderColor) return;
    // A pen lies half on either side of its path, so the path moves inwards. With a thickness of
    // 10 and a radius of 20, the path is 5 further in with a radius of 15, and the outer edge of
    // the line meets that of the box.
    const double half = thickness / 2;
    painter.setBrush(Qt::NoBrush);
    // The border colour's own alpha is overridden; only the element's opacity makes it fainter.
    painter.setPen(QPen(withOpacity(*e.borderColor | 0xFF000000, e.opacity), thickness, Qt::SolidLine, Qt::SquareCap,
                        Qt::MiterJoin));
    painter.drawPath(roundedBox(box.adjusted(half, half, -half, -half), std::max(radius - half, 0.0)));
}

void drawBox(QPainter &painter, const TemplateElement &e, const QRectF &box, double radius) {
    painter.fillPath(roundedBox(box, radius), fillOf(e));
    drawBorder(painter, e, box, radius);
}

void drawPictureInto(QPainter &painter, const TemplateElement &e, const QRect &box, const QImage &picture) {
    painter.save();
    // Intersects with the clip that drawElement() may have set for the holes; replacing it would
    // paint over the photos again.
    if (const double radius = radiusOf(e, box); radius > 0)
        painter.setClipPath(roundedBox(box, radius), Qt::IntersectClip);
    // A picture decoded for this box is copied without scaling, which keeps it sharp. Any other is
    // stretched or cropped to the box's proportions.
    if (picture.size() == box.size())
        painter.drawImage(box.topLeft(), picture);
    else
        painter.drawImage(box, picture, e.imageStretch ? picture.rect() : cropForBox(picture.size(), box.size()));
    painter.restore();
}

void drawPhoto(QPainter &painter, const TemplateElement &e, const QRect &box, const QImage &photo) {
    const double radius = radiusOf(e, box);
    if (photo.isNull())
        painter.fillPath(roundedBox(box, radius), QColor(249, 246, 241));
    else
        drawPictureInto(painter, e, box, photo);
    // Comes after the photo, whose edge it covers.
    drawBorder(painter, e, box, radius);
    // Only an empty slot with room for it goes on to get its number, counted from 1.
    if (!photo.isNull() || box.width() <= 40 || box.height() <= 40) return;
    QFont font(defaultFontFamily);
    font.setPixelSize(box.width() > 300 ? 48 : box.width() > 150 ? 24 : 14);
    painter.setFont(font);
    painter.setPen(QColor(139, 115, 50, 180));
    painter.drawText(box, Qt::AlignCenter | Qt::TextDontClip, QString::number(slotIndexOf(e) + 1));
}

// In a box of 200x100 the circle has a diameter of 100 and sits in the middle.
void drawCircle(QPainter &painter, const TemplateElement &e, const QRectF &box) {
    const double diameter = std::min(box.width(), box.height());
    QRectF circle(0, 0, diameter, diameter);
    circle.moveCenter(box.center());
    drawBox(painter, e, circle, diameter / 2);
}

// The border width serves as the thickness, or 2 if there is none. The top edge is rounded to a
// whole pixel so that an unturned bar stays sharp: around a centre of 50, a thickness of 3 starts
// at 49 instead of 48.5.
void drawBar(QPainter &painter, const TemplateElement &e, const QRectF &box) {
    const int thickness = borderThickness(e) > 0 ? borderThickness(e) : 2;
    painter.fillRect(QRectF(box.left(), std::round(box.center().y() - thickness / 2.0), box.width(), thickness),
                     fillOf(e));
}

// As large as the box allows.
void drawIcon(QPainter &painter, const TemplateElement &e, const QRectF &box) {
    const QString own = e.text.value_or(QString()).trimmed();
    const QString text = own.isEmpty() ? "♥" : own;
    // The text is measured at this size and the painter scaled to fit. A text 80 wide in a box of
    // 40x60 gets the smaller of 0.5 and 0.6. Hinting is off because it would fit the glyphs to the
    // wrong size.
    constexpr int pixels = 100;
    QFont font(defaultFontFamily);
    font.setPixelSize(pixels);
    font.setBold(true);
    font.setHintingPreference(QFont::PreferNoHinting);
    const QFontMetricsF metrics(font);
    const double width = metrics.horizontalAdvance(text), scale = std::min(box.width() / width, box.height() / pixels);
    // Shares the height out between ascent and descent, seen from the centre: 90 and 30 give 75 -
    // 50, a baseline 25 below it.
    const double baseline = pixels * metrics.ascent() / (metrics.ascent() + metrics.descent()) - pixels / 2.0;
    painter.translate(box.center());
    painter.scale(scale, scale);
    painter.setFont(font);
    painter.setPen(fillOf(e));
    painter.drawText(QPointF(-width / 2, baseline), text);
}

void drawPicture(QPainter &painter, const TemplateElement &e, const QRect &box, const QImage &picture) {
    // The box for a missing picture never vanishes: an opacity of 0 still leaves a quarter, and 1
    // gives the full colour.
    if (picture.isNull())
        return painter.fillPath(roundedBox(box, radiusOf(e, box)),
                                withOpacity(e.color, std::clamp(e.opacity, 0.0, 1.0) * 0.75 + 0.25));
    painter.setOpacity(std::clamp(e.opacity, 0.0, 1.0));
    drawPictureInto(painter, e, box, picture);
}

// Without a text nothing is painted, not even the white. A box under 32 pixels, or a text that
// yields no code, leaves plain white.
void drawQr(QPainter &painter, const TemplateElement &e, const QRect &box, const QString &text) {
    if (text.isEmpty()) return;
    painter.fillRect(box, Qt::white);
    const QImage code = box.width() < 32 || box.height() < 32 ? QImage() : qrCode(text);
    if (code.isNull()) return;
    // Upright modules end on whole pixels and need no smoothing, which would only blur them;
    // turned ones do.
    painter.setRenderHint(QPainter::Antialiasing, painter.transform().type() > QTransform::TxTranslate);
    const double module = double(std::min(box.width(), box.height())) / code.width();
    const QPoint corner = box.topLeft() + QPoint(qRound((box.width() - code.width() * module) / 2),
                                                 qRound((box.height() - code.height() * module) / 2));
    // A module has two or three pixels on a small print. Dark and light ones meet at the same rounded edges, so that
    // none grows over its neighbour, and all are one shape, which has no seams when it is turned.
    const auto edge = [module](int index) { return qRound(index * module); };
    QPainterPath ink;
    ink.setFillRule(Qt::WindingFill);
    // With modules of 2.5 pixels the edges fall on 0, 3, 5 and 8, so widths alternate between 3
    // and 2 without gaps. A QRect made from two points includes both, hence the one pixel taken
    // off the far corner.
    for (int y = 0; y < code.height(); ++y)
        for (int x = 0; x < code.width(); ++x)
            if (code.constScanLine(y)[x] == 0)
                ink.addRect(
                    QRect(corner + QPoint(edge(x), edge(y)), corner + QPoint(edge(x + 1), edge(y + 1)) - QPoint(1, 1)));
    painter.fillPath(ink, withOpacity(0xFF000000, e.opacity));
}

// Circles and icons use the exact rectangle, the other shapes here the one in whole pixels.
void drawUnturned(QPainter &painter, const TemplateElement &e, QSize canvas, const ElementContent &content) {
    const QRect box = elementPixelRect(e, canvas);
    switch (e.type) {
    case ElementType::Photo:
        return drawPhoto(painter, e, box, content.picture);
    case ElementType::Text:
        return SetText(e, canvas).draw(painter);
    case ElementType::Rect:
        return drawBox(painter, e, box, radiusOf(e, box));
    case ElementType::Circle:
        return drawCircle(painter, e, elementRect(e, canvas));
    case ElementType::Line:
        return drawBar(painter, e, box);
    case ElementType::Icon:
        return drawIcon(painter, e, elementRect(e, canvas));
    case ElementType::Image:
        return drawPicture(painter, e, box, content.picture);
    case ElementType::Qr:
        return drawQr(painter, e, box, content.qrText);
    }
}

} // namespace

QPainterPath elementShape(const TemplateElement &element, QSize canvas) {
    const QRectF box = elementPixelRect(element, canvas);
    return elementTurn(element, canvas).map(roundedBox(box, radiusOf(element, box)));
}

QPainterPath holesBelow(const QList<TemplateElement> &elements, int index, bool isMissing, QSize canvas) {
    QPainterPath holes;
    // With the default odd-even rule, the area where two slots overlap would count as outside and
    // stay covered.
    holes.setFillRule(Qt::WindingFill);
    for (const TemplateElement &slot : isMissing ? elements : slotsCoveredBy(elements, index, canvas))
        if (slot.visible && slot.type == ElementType::Photo) holes.addPath(elementShape(slot, canvas));
    return holes;
}

// Texts and lines can reach beyond their boxes. A line of thickness 10 is given 6 on either side
// of the centre, one more than half, to allow for rounding. The result is the upright rectangle
// around the turned element.
QRectF drawnRect(const TemplateElement &element, QSize canvas) {
    QRectF box = elementPixelRect(element, canvas);
    if (element.type == ElementType::Text) box |= SetText(element, canvas).drawnRect();
    if (element.type == ElementType::Line) {
        const double half = std::max(borderThickness(element), 2) / 2.0 + 1;
        box |= QRectF(box.left(), box.center().y() - half, box.width(), 2 * half);
    }
    return elementTurn(element, canvas).mapRect(box);
}

void drawElement(QPainter &painter, const TemplateElement &element, QSize canvas, const ElementContent &content) {
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    // A picture with an alpha channel isn't cut, as its own transparency decides what shows
    // through. A null picture has none, so the box in its place is cut.
    if (!content.holes.isEmpty() && !content.picture.hasAlphaChannel()) {
        QPainterPath all;
        all.addRect(drawnRect(element, canvas).adjusted(-1, -1, 1, 1));
        // Set before the painter is turned, since both the holes and the drawn rectangle are in
        // canvas coordinates.
        painter.setClipPath(all.subtracted(content.holes), Qt::IntersectClip);
    }
    if (const QTransform turned = elementTurn(element, canvas); !turned.isIdentity())
        painter.setTransform(turned, true);
    drawUnturned(painter, element, canvas, content);
    painter.restore();
}
