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

QFont fontOf(const TemplateElement &element, int canvasWidth) {
    QFont font(element.fontFamily.value_or(defaultFontFamily));
    const double size = element.fontSize.value_or(36) * canvasWidth / 1200;
    font.setPixelSize(int(std::lround(std::clamp(size, 6.0, 600.0))));
    font.setBold(element.bold);
    font.setItalic(element.italic);
    return font;
}

} // namespace

void drawText(QPainter &painter, const TemplateElement &element, QSize canvas) {
    constexpr int mostLines = 6;
    const QString text = element.text.value_or(QString()).trimmed().replace('\n', QChar::LineSeparator);
    if (text.isEmpty()) return;
    const QRect box = elementPixelRect(element, canvas);

    QTextLayout layout(text, fontOf(element, canvas.width()));
    QTextOption option(toQt(element.textAlign.value_or(TextAlign::Center)));
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    double height = 0;
    layout.beginLayout();
    for (int i = 0; i < mostLines; ++i) {
        QTextLine line = layout.createLine();
        if (!line.isValid()) break;
        line.setLineWidth(std::max(box.width(), 16));
        line.setPosition({0, height});
        height += line.height();
    }
    layout.endLayout();

    QColor colour(element.fontColor.value_or(0xFF000000));
    colour.setAlphaF(float(std::clamp(element.opacity, 0.0, 1.0)));
    painter.setPen(colour);
    layout.draw(&painter, {double(box.x()), std::round(box.y() + (box.height() - std::ceil(height)) / 2)});
}
