/*
 * Draws one element through drawElement() into an item just large enough to hold it. show() stores
 * what to draw and places the item, and asks for a repaint only if the picture would differ;
 * moveTo() shifts the item and leaves its texture alone. paint() maps the item back to print
 * pixels, puts in sample codes and slot pictures, and adds the operator's labels last. show() has
 * to come first, since the others use the corner, print size and scale it sets.
 */
#include "template_screens/editor/element_item.h"

#include "template_screens/editor/slot_place.h"
#include "templates/canvas_geometry.h"
#include "templates/slot_images.h"
#include "templates/text_painter.h"

#include <QPainter>
#include <cmath>

namespace {

constexpr QChar pictureIcon(0xF2E9);

// Leads to nobody's album.
QString sampleCode(QrContent content) {
    return content == QrContent::Event ? "https://album.invalid/a/activity-preview"
                                       : "https://album.invalid/e/20261210_000000";
}

} // namespace

ElementItem::ElementItem(QQuickItem *canvas) : QQuickPaintedItem(canvas) { setAntialiasing(true); }

void ElementItem::show(const TemplateElement &element, const ElementContent &content, QSize print, double scale) {
    // Pictures are compared by cache key, which avoids reading their pixels. The code's text is
    // left out, as paint() replaces it anyway.
    const bool same = element == element_ && print == print_ && scale == scale_ && content.holes == content_.holes &&
                      content.picture.cacheKey() == content_.picture.cacheKey();
    element_ = element;
    content_ = content;
    print_ = print;
    scale_ = scale;
    const QRectF drawn = drawnRect(element, print);
    // Rounds outwards to whole pixels and adds one on each side for softened edges: 10.4 to 20.2
    // becomes 10 to 21, then 9 to 22.
    const QRect place = QRectF(drawn.topLeft() * scale, drawn.size() * scale).toAlignedRect().adjusted(-1, -1, 1, 1);
    corner_ = place.topLeft();
    setPosition(corner_);
    setSize(place.size());
    if (!same) update();
}

void ElementItem::moveTo(const TemplateElement &element) {
    // Measured from the element last shown, which stays unchanged here, so repeated calls during a
    // drag do not add up.
    const QPointF by((element.x - element_.x) * print_.width(), (element.y - element_.y) * print_.height());
    setPosition(corner_ + (by * scale_).toPoint());
}

void ElementItem::paint(QPainter *painter) {
    // Shifted before scaling, because corner_ is in screen pixels; in the other order it would be
    // scaled too.
    painter->translate(-corner_);
    painter->scale(scale_, scale_);
    ElementContent content = content_;
    content.qrText = sampleCode(element_.qrContent);
    if (element_.type == ElementType::Image && !content.picture.isNull()) {
        // The painter looks at four pixels only, so it gets the picture as large as it will be seen.
        const QSizeF box = QSizeF(elementPixelRect(element_, print_).size()) * painter->deviceTransform().m11();
        // The size that covers the box: a picture of 4000 by 3000 in a box of 200 by 200 is seen
        // at about 267 by 200, so 267 is asked for.
        const QSizeF seen = QSizeF(content.picture.size()).scaled(box, Qt::KeepAspectRatioByExpanding);
        content.picture = smallCopy(content.picture, int(std::ceil(std::max(seen.width(), seen.height()))));
    }
    if (element_.type == ElementType::Photo) {
        const QSizeF size = QSizeF(elementPixelRect(element_, print_).size()) * scale_;
        // A slot with a visible border of its own needs no outline.
        const bool outlined = !(element_.borderWidth > 0 && element_.borderColor);
        // At least one pixel each way, so that a very small slot does not ask for an empty
        // picture.
        content.picture =
            slotPlace(slotIndexOf(element_), size.toSize().expandedTo({1, 1}), element_.radius * scale_, outlined);
    }
    drawElement(*painter, element_, print_, content);
    drawAdditions(*painter);
}

// Words for the operator, at the size of the screen.
void ElementItem::drawAdditions(QPainter &painter) const {
    const bool isMissing = element_.type == ElementType::Image && content_.picture.isNull();
    if (!isMissing && element_.type != ElementType::Qr) return;
    const QRectF box = elementRect(element_, print_);
    painter.translate(box.center());
    painter.rotate(element_.rotation);
    // Undoes the print scale after the turn, so the font sizes and the strip below are in screen
    // pixels at any zoom and still turn with the element.
    painter.scale(1 / scale_, 1 / scale_);
    const QSizeF size = box.size() * scale_;
    QFont font(isMissing ? "Material Design Icons" : defaultFontFamily);
    font.setPixelSize(isMissing ? 24 : 7);
    painter.setFont(font);
    painter.setPen(isMissing ? QColor(200, 84, 50, 128) : QColor(Qt::black));
    if (isMissing) return painter.drawText(QRectF(-12, -12, 24, 24), Qt::AlignCenter | Qt::TextDontClip, pictureIcon);
    const QString label = element_.qrContent == QrContent::Event ? "活动总码" : "单张照片";
    const QRectF strip(-size.width() / 2, size.height() / 2 - 10, size.width(), 10);
    painter.fillRect(strip, QColor(255, 255, 255, 224));
    painter.drawText(strip, Qt::AlignCenter, label);
}
