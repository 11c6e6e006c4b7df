#include "templates/text_painter.h"

#include "templates/canvas_geometry.h"

#include <QPainter>
#include <QTextLayout>
#include <algorithm>
#include <cmath>

const char *const defaultFontFamily = "Noto Sans CJK SC";

namespace {

Qt::Alignment toQt(TextAlign align) {
    switch (align) {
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

} // namespace

void TextSetting::draw(QPainter &painter, const TemplateElement &element, const QRectF &box) const {
    constexpr int longest = 4000; // characters: more than fit into any box, and measured in no time
    const QString text = element.text.value_or(QString()).left(longest).trimmed().replace('\n', QChar::LineSeparator);
    if (text.isEmpty()) return;
    QFont font(element.fontFamily.value_or(defaultFontFamily));
    font.setPixelSize(int(std::lround(pixels)));
    font.setBold(element.bold);
    font.setItalic(element.italic);
    const Qt::Alignment alignment = toQt(element.textAlign.value_or(TextAlign::Center));
    QTextOption option(alignment);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);

    QTextLayout layout(text, font);
    layout.setTextOption(option);
    double height = 0;
    layout.beginLayout();
    while (layout.lineCount() < mostLines) {
        QTextLine line = layout.createLine();
        if (!line.isValid()) break;
        line.setLineWidth(box.width());
        line.setPosition({0, height});
        height += line.height();
    }
    layout.endLayout();

    painter.setPen(QColor::fromRgba(colour));
    const QPointF corner(box.x(), std::round(box.y() + (box.height() - std::ceil(height)) / 2));
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        const bool cut = elided && i == mostLines - 1 && line.textStart() + line.textLength() < text.size();
        if (!cut) {
            line.draw(&painter, corner);
            continue;
        }
        const QString rest = text.mid(line.textStart()).replace(QChar::LineSeparator, ' ');
        painter.setFont(font);
        painter.drawText(line.rect().translated(corner), int(alignment),
                         QFontMetricsF(font).elidedText(rest, Qt::ElideRight, box.width()));
    }
}

void drawText(QPainter &painter, const TemplateElement &element, QSize canvas) {
    QRectF box = elementPixelRect(element, canvas);
    box.setWidth(std::max(box.width(), 16.0));
    const int alpha = int(std::lround(std::clamp(element.opacity, 0.0, 1.0) * 255)); // in place of the colour's own
    const TextSetting setting{.pixels = std::clamp(element.fontSize.value_or(36) * canvas.width() / 1200, 6.0, 600.0),
                              .colour = (element.fontColor.value_or(0) & 0xFFFFFF) | QRgb(alpha) << 24};
    setting.draw(painter, element, box);
}
