/*
 * Lays out and paints the text of template elements in two ways that share font, alignment and
 * line breaking. TextSetting breaks lines at the size it is given, in pixels, and can shorten the
 * last one. SetText lays the text out once in its constructor at a fixed font size and then only
 * scales it, so its measures and its drawing come from the same lines.
 */
#include "templates/text_painter.h"

#include "templates/canvas_geometry.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

const char *const defaultFontFamily = "Noto Sans CJK SC";

namespace {

Qt::Alignment alignmentOf(const TemplateElement &element) {
    switch (element.textAlign.value_or(TextAlign::Center)) {
    case TextAlign::Left:
        return Qt::AlignLeft;
    case TextAlign::Right:
        return Qt::AlignRight;
    case TextAlign::Justify:
        return Qt::AlignJustify;
    default:
        return Qt::AlignHCenter;
    }
}

QString textOf(const TemplateElement &element) {
    constexpr int longest = 4000; // characters: more than fit into any box, and measured in no time
    // Trimming comes before the replacement, so line breaks at the ends add no empty lines.
    // QTextLayout breaks at the separator, not at '\n'.
    return element.text.value_or(QString()).left(longest).trimmed().replace('\n', QChar::LineSeparator);
}

QFont fontOf(const TemplateElement &element, int pixels) {
    QFont font(element.fontFamily.value_or(defaultFontFamily));
    font.setPixelSize(pixels);
    font.setBold(element.bold);
    font.setItalic(element.italic);
    return font;
}

// Text and font must already be in the layout, and width is in its units. What doesn't fit into
// mostLines gets no line at all.
void breakLines(QTextLayout &layout, const TemplateElement &element, double width, int mostLines, bool exactly) {
    QTextOption option(alignmentOf(element));
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    option.setUseDesignMetrics(exactly);
    layout.setTextOption(option);
    double height = 0;
    layout.beginLayout();
    while (layout.lineCount() < mostLines) {
        QTextLine line = layout.createLine();
        if (!line.isValid()) break;
        line.setLineWidth(width);
        line.setPosition({0, height});
        height += line.height();
    }
    layout.endLayout();
}

double heightOf(const QTextLayout &layout) {
    if (layout.lineCount() == 0) return 0;
    const QTextLine last = layout.lineAt(layout.lineCount() - 1);
    return last.y() + last.height();
}

} // namespace

void TextSetting::draw(QPainter &painter, const TemplateElement &element, const QRectF &box) const {
    const QString text = textOf(element);
    if (text.isEmpty()) return;
    const QFont font = fontOf(element, int(std::lround(pixels)));
    QTextLayout layout(text, font);
    breakLines(layout, element, box.width(), mostLines, false);

    painter.setPen(QColor::fromRgba(colour));
    // Text higher than the box sticks out evenly: with y 100, box height 50 and text height 80 it
    // starts at 100 + (50 - 80) / 2 = 85. Whole pixels keep the lines sharp.
    const QPointF corner(box.x(), std::round(box.y() + (box.height() - std::ceil(heightOf(layout))) / 2));
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        const bool cut = elided && i == mostLines - 1 && line.textStart() + line.textLength() < text.size();
        if (!cut) {
            line.draw(&painter, corner);
            continue;
        }
        // Takes all that is left, not just this line, so that it is too long and gets its "…".
        const QString rest = text.mid(line.textStart()).replace(QChar::LineSeparator, ' ');
        painter.setFont(font);
        painter.drawText(line.rect().translated(corner), int(alignmentOf(element)),
                         QFontMetricsF(font).elidedText(rest, Qt::ElideRight, box.width()));
    }
}

SetText::SetText(const TemplateElement &element, QSize canvas) : box_(elementRect(element, canvas)) {
    constexpr int fontPixels = 100, mostLines = 6;
    const double pixels = std::clamp(element.fontSize.value_or(36) * canvas.width() / 1200, 6.0, 600.0);
    const int alpha = int(std::lround(std::clamp(element.opacity, 0.0, 1.0) * 255)); // in place of the colour's own
    // Size 36 on a canvas 600 wide gives 18 pixels and a scale of 0.18. A box of 300 is then 1667
    // units wide, as is one of 600 at scale 0.36, so the breaks agree. Below 6 pixels the clamp
    // ends this.
    scale_ = pixels / fontPixels;
    colour_ = (element.fontColor.value_or(0) & 0xFFFFFF) | QRgb(alpha) << 24;
    box_.setWidth(std::clamp(box_.width(), 16.0, std::max(canvas.width(), 16) * 1.0));

    QFont font = fontOf(element, fontPixels);
    // Hinting would fit the letters to the pixels of size 100, which are not the ones drawn.
    font.setHintingPreference(QFont::PreferNoHinting);
    lines_.setText(textOf(element));
    lines_.setFont(font);
    breakLines(lines_, element, box_.width() / scale_, mostLines, true);
}

QRectF SetText::rect() const {
    const double height = heightOf(lines_) * scale_;
    return {box_.x(), box_.center().y() - height / 2, box_.width(), height};
}

QRectF SetText::drawnRect() const {
    const double lean = lines_.font().pixelSize() * scale_ / 2;
    return rect().adjusted(-lean, 0, lean, 0);
}

void SetText::draw(QPainter &painter) const {
    if (lines_.text().isEmpty()) return;
    painter.save();
    // Moves before scaling, as the corner is in canvas pixels.
    painter.translate(rect().topLeft());
    painter.scale(scale_, scale_);
    painter.setPen(QColor::fromRgba(colour_));
    lines_.draw(&painter, {});
    painter.restore();
}
