#include "template_screens/editor/slot_place.h"

#include "templates/text_painter.h"

#include <QPainter>
#include <cmath>

namespace {

constexpr QChar pictureIcon(0xF2E9);

// Neighbours differ by the golden angle.
QColor accentOf(int slot, double saturation, double lightness, double alpha) {
    const double hue = std::fmod((slot & 31) * 137.507764, 360);
    return QColor::fromHslF(float(hue / 360), float(saturation), float(lightness), float(alpha));
}

void write(QPainter &painter, const QRectF &box, const QString &text, const char *family, int pixels, int weight) {
    QFont font(family);
    font.setPixelSize(pixels);
    font.setWeight(QFont::Weight(weight));
    painter.setFont(font);
    painter.drawText(box, Qt::AlignCenter | Qt::TextDontClip, text);
}

} // namespace

QImage slotPlace(int slot, QSize size, double radius, bool outlined) {
    QImage place(size, QImage::Format_ARGB32_Premultiplied);
    place.fill(Qt::transparent);
    QPainter painter(&place);
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor accent = accentOf(slot, 0.64, 0.4, 1);
    painter.setBrush(accentOf(slot, 0.42, 0.72, 0.3));
    painter.setPen(outlined ? QPen(accent, 1.4) : QPen(Qt::NoPen));
    const double inset = outlined ? 0.7 : 0;
    painter.drawRoundedRect(QRectF(place.rect()).adjusted(inset, inset, -inset, -inset), radius, radius);

    const QString label = "Shot " + QString::number(slot + 1);
    const QPointF centre = QRectF(place.rect()).center();
    const QRectF pill(centre.x() - 29, centre.y() + 3, 58, 20);
    const bool hasRoom = size.width() >= 64 && size.height() >= 56;
    painter.setPen(accent);
    if (hasRoom)
        write(painter, {centre.x() - 12, centre.y() - 25, 24, 24}, pictureIcon, "Material Design Icons", 24, 400);
    QColor tint = accent;
    tint.setAlphaF(0.18f);
    painter.setBrush(tint);
    painter.setPen(Qt::NoPen);
    if (hasRoom) painter.drawRoundedRect(pill, 10, 10);
    painter.setPen(accent);
    write(painter, hasRoom ? pill : QRectF(place.rect()), hasRoom ? label : QString::number(slot + 1),
          defaultFontFamily, 11, QFont::ExtraBold);
    return place;
}
