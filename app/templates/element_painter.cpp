#include "templates/element_painter.h"

#include "templates/canvas_geometry.h"
#include "templates/qr_code.h"
#include "templates/text_painter.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

QColor withOpacity(QRgb colour, double opacity) {
    QColor result = QColor::fromRgba(colour);
    result.setAlpha(int(std::clamp(std::round(qAlpha(colour) * opacity), 0.0, 255.0)));
    return result;
}

int borderThickness(const TemplateElement &e) { // 0: none
    return e.borderWidth > 0 ? int(std::clamp(std::round(e.borderWidth), 1.0, 100.0)) : 0;
}

void outlineIfAsked(QPainter &painter, const TemplateElement &e, const QRect &box) {
    if (const int thickness = borderThickness(e); thickness > 0 && e.borderColor)
        outline(painter, box, withOpacity(*e.borderColor, e.opacity), thickness);
}

void drawCentred(QPainter &painter, const QRect &box, const QString &text, int pixels, const QColor &colour) {
    QFont font(defaultFontFamily);
    font.setPixelSize(pixels);
    painter.setFont(font);
    painter.setPen(colour);
    painter.drawText(box, Qt::AlignCenter | Qt::TextDontClip, text);
}

void drawPhoto(QPainter &painter, const TemplateElement &e, const QRect &box, const QImage &photo) {
    if (photo.isNull()) painter.fillRect(box, QColor(249, 246, 241));
    outlineIfAsked(painter, e, box); // below the photo, so only its outer half shows
    if (!photo.isNull()) return painter.drawImage(box.topLeft(), photo);
    if (box.width() <= 40 || box.height() <= 40) return;
    const int pixels = box.width() > 300 ? 48 : box.width() > 150 ? 24 : 14;
    drawCentred(painter, box, QString::number(slotIndexOf(e) + 1), pixels, QColor(139, 115, 50, 180));
}

void drawRect(QPainter &painter, const TemplateElement &e, const QRect &box) {
    painter.fillRect(box, withOpacity(e.color, e.opacity));
    outlineIfAsked(painter, e, box);
}

// An uneven one is drawn as a box. A bordered one stays empty inside and has the fill colour.
void drawCircle(QPainter &painter, const TemplateElement &e, QSize canvas) {
    const QRectF exact = elementRect(e, canvas);
    const QPoint centre(toPixels(exact.center().x()), toPixels(exact.center().y()));
    const int rx = toPixels(exact.width() / 2), ry = toPixels(exact.height() / 2);
    const QColor colour = withOpacity(e.color, e.opacity);
    const int thickness = borderThickness(e);
    if (std::abs(rx - ry) > 2) {
        const QRect box(centre.x() - rx, centre.y() - ry, 2 * rx, 2 * ry);
        return thickness > 0 ? outline(painter, box, colour, thickness) : painter.fillRect(box, colour);
    }
    const int radius = std::min(rx, ry), ring = std::min({thickness, 20, radius});
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(ring > 0 ? QPen(colour, ring) : QPen(Qt::NoPen));
    painter.setBrush(ring > 0 ? QBrush(Qt::NoBrush) : QBrush(colour));
    const double middle = radius - ring / 2.0;
    painter.drawEllipse(QPointF(centre) + QPointF(0.5, 0.5), middle, middle);
}

void drawLine(QPainter &painter, const TemplateElement &e, QSize canvas) {
    const QRectF box = elementRect(e, canvas);
    const int thickness = borderThickness(e);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(withOpacity(e.color, e.opacity), thickness > 0 ? thickness : 2));
    painter.drawLine(box.topLeft(), box.bottomRight());
}

void drawIcon(QPainter &painter, const TemplateElement &e, const QRect &box) {
    const QString text = e.text.value_or(QString()).trimmed();
    const QList<uint> characters = (text.isEmpty() ? "icon" : text).toUcs4();
    const int pixels = box.width() > 200 || box.height() > 200 ? 48 : box.width() < 101 ? 14 : 24;
    drawCentred(painter, box, QString::fromUcs4(reinterpret_cast<const char32_t *>(characters.data()), 1), pixels,
                withOpacity(e.color, e.opacity));
}

void drawPicture(QPainter &painter, const TemplateElement &e, const QRect &box, const ElementContent &content) {
    if (!content.holes.isEmpty() && !content.picture.hasAlphaChannel()) {
        QRegion visible(box);
        for (const QRect &hole : content.holes)
            visible -= hole;
        painter.setClipRegion(visible);
    }
    if (content.picture.isNull())
        painter.fillRect(box, withOpacity(e.color, std::clamp(e.opacity, 0.0, 1.0) * 0.75 + 0.25));
    else
        painter.drawImage(box.topLeft(), content.picture);
}

void drawQr(QPainter &painter, const TemplateElement &e, const QRect &box, const QString &text) {
    if (text.isEmpty()) return;
    painter.fillRect(box, Qt::white);
    const QImage code = box.width() < 32 || box.height() < 32 ? QImage() : qrCode(text);
    if (code.isNull()) return;
    const double module = double(std::min(box.width(), box.height())) / code.width();
    const QPoint corner = box.topLeft() + QPoint(qRound((box.width() - code.width() * module) / 2),
                                                 qRound((box.height() - code.height() * module) / 2));
    const QColor ink(0, 0, 0, int(std::clamp(std::round(e.opacity * 255), 0.0, 255.0)));
    for (int y = 0; y < code.height(); ++y)
        for (int x = 0; x < code.width(); ++x)
            if (code.constScanLine(y)[x] == 0) {
                const QPoint from(int(x * module), int(y * module));
                const QPoint to(int(std::ceil((x + 1) * module)) - 1, int(std::ceil((y + 1) * module)) - 1);
                painter.fillRect(QRect(corner + from, corner + to) & box, ink);
            }
}

} // namespace

void outline(QPainter &painter, const QRect &box, const QColor &colour, int thickness) {
    const int outside = thickness / 2;
    const QRect outer = box.adjusted(-outside, -outside, outside, outside);
    for (const QRect &side : QRegion(outer) - outer.adjusted(thickness, thickness, -thickness, -thickness))
        painter.fillRect(side, colour);
}

void drawElement(QPainter &painter, const TemplateElement &element, QSize canvas, const ElementContent &content) {
    const QRect box = elementPixelRect(element, canvas);
    painter.save();
    switch (element.type) {
    case ElementType::Photo:
        drawPhoto(painter, element, box, content.picture);
        break;
    case ElementType::Text:
        drawText(painter, element, canvas);
        break;
    case ElementType::Rect:
        drawRect(painter, element, box);
        break;
    case ElementType::Circle:
        drawCircle(painter, element, canvas);
        break;
    case ElementType::Line:
        drawLine(painter, element, canvas);
        break;
    case ElementType::Icon:
        drawIcon(painter, element, box);
        break;
    case ElementType::Image:
        drawPicture(painter, element, box, content);
        break;
    case ElementType::Qr:
        drawQr(painter, element, box, content.qrText);
        break;
    }
    painter.restore();
}
