/*
 * Paints a template as a preview, with numbered places for photos and sample addresses in its QR
 * codes. TemplatePainting::draw() goes through the elements in list order, so later ones cover
 * earlier ones, and prepares clip and rotation for each. drawPreviewElement() then picks the
 * function for its type, which draws into the box as if it weren't turned. These functions change
 * pen, clip and render hints as they like, because draw() saves the painter before each element
 * and restores it afterwards.
 */
#include "templates/inside/preview_painter.h"

#include "pictures/qr_code.h"
#include "templates/canvas_geometry.h"
#include "templates/text_painter.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

namespace {

const QColor accent("#C85432"), canvasColour("#FFFDF3");
constexpr QChar personIcon(0xF013), pictureIcon(0xF2E9), starIcon(0xF4CE);

// Multiplies the alpha that the colour has already: half transparent at opacity 0.5 becomes a
// quarter.
QColor faded(QColor colour, double opacity) {
    colour.setAlphaF(float(std::clamp(colour.alphaF() * opacity, 0.0, 1.0)));
    return colour;
}

QColor fillOf(const TemplateElement &e) {
    return e.type == ElementType::Text && e.isPhotoNumber ? QColor(Qt::transparent)
                                                          : faded(QColor::fromRgba(e.color), e.opacity);
}

// fromRgb() ignores the alpha in borderColor, so only the element's opacity fades a border, unlike
// a fill.
std::optional<QPen> borderOf(const TemplateElement &e) {
    if (e.borderWidth <= 0 || !e.borderColor) return {};
    return QPen(faded(QColor::fromRgb(*e.borderColor), e.opacity), e.borderWidth);
}

// The border lies within the box.
void drawBox(QPainter &painter, QRectF box, const QBrush &fill, const std::optional<QPen> &border, double radius) {
    if (border) {
        // A pen is centred on the outline, so a border of 4 moves it inwards by 2. The limit keeps
        // a thick border from turning the box inside out: 30 in a box 20 high gives 10, which
        // leaves height 0.
        const double half = std::min(border->widthF(), std::min(box.width(), box.height())) / 2;
        box.adjust(half, half, -half, -half);
    }
    painter.setPen(border.value_or(QPen(Qt::NoPen)));
    painter.setBrush(fill);
    painter.drawRoundedRect(box, radius, radius);
}

void write(QPainter &painter, const QRectF &box, const QString &text, double pixels, const QColor &colour,
           const QString &family = defaultFontFamily, int weight = QFont::Bold) {
    QFont font(family);
    // At least 1, since Qt accepts no pixel size of 0 or less.
    font.setPixelSize(std::max(1, int(std::lround(pixels))));
    font.setWeight(QFont::Weight(weight));
    painter.setFont(font);
    painter.setPen(colour);
    // Text larger than the box runs over its edge instead of being cut by drawText(); only the
    // painter's clip limits it.
    painter.drawText(box, Qt::AlignCenter | Qt::TextDontClip, text);
}

void drawIcon(QPainter &painter, const QRectF &box, QChar icon, double pixels, const QColor &colour) {
    write(painter, box, icon, pixels, colour, "Material Design Icons", QFont::Normal);
}

// An icon with a line of text below it, both in the middle.
void drawLabelledIcon(QPainter &painter, const QRectF &box, QChar icon, double iconPixels, const QColor &iconColour,
                      const QString &text, double pixels, const QColor &colour) {
    // An icon of 18 with text of 9 takes 18 + 2 + 11.7 = 31.7, which fits the boxes from 40
    // upwards that drawPhotoPlace() uses it for.
    const double lineHeight = pixels * 1.3, height = iconPixels + 2 + lineHeight;
    const QRectF upper(box.left(), box.center().y() - height / 2, box.width(), iconPixels);
    drawIcon(painter, upper, icon, iconPixels, iconColour);
    write(painter, {box.left(), upper.bottom() + 2, box.width(), lineHeight}, text, pixels, colour);
}

void drawPhotoPlace(QPainter &painter, const TemplateElement &e, const QRectF &box, bool sample) {
    QBrush fill(QColor("#F9F6F1"));
    if (sample) {
        QLinearGradient gradient(box.topLeft(), box.bottomRight());
        gradient.setColorAt(0, "#E9E4FB");
        gradient.setColorAt(1, "#FBE4F0");
        fill = gradient;
    }
    // Without a border of its own a place gets a thin grey one, so that it shows on the pale
    // canvas.
    drawBox(painter, box, fill, borderOf(e).value_or(QPen(QColor("#E5E5DD"), 1)), e.radius);

    const QString number = QString::number(slotIndexOf(e) + 1);
    // Too small for an icon, so the number stands alone, at 0.45 of the shorter side: 20 gives 9,
    // while 10 would give 4.5 and is raised to 7.
    if (box.width() < 40 || box.height() < 40)
        write(painter, box, number, std::clamp(std::min(box.width(), box.height()) * 0.45, 7.0, 14.0),
              faded(accent, 0.7), defaultFontFamily, QFont::ExtraBold);
    else if (sample)
        drawLabelledIcon(painter, box, personIcon, 18, faded(accent, 0.45), "示例 " + number, 9, faded(accent, 0.55));
    else
        drawLabelledIcon(painter, box, pictureIcon, 16, faded(accent, 0.4), number, 10, faded(accent, 0.6));
}

void drawCaption(QPainter &painter, const TemplateElement &e, const QRectF &box, const PreviewLook &look) {
    drawBox(painter, box, fillOf(e), borderOf(e), e.radius);
    // A copy, because the family may have to be taken out of it and the design must not change.
    TemplateElement text = e;
    if (!look.ownFonts) text.fontFamily.reset();
    // The limits apply to the scaled size: 40 at a scale of 0.2 is 8, which a smallestText of 9
    // raises to 9. A text without a size takes unsizedText as it is.
    const double pixels =
        e.fontSize ? std::clamp(*e.fontSize * look.textScale, look.smallestText, look.largestText) : look.unsizedText;
    const TextSetting setting{
        .pixels = pixels, .mostLines = look.textLines, .elided = true, .colour = e.fontColor.value_or(0xDD000000)};
    setting.draw(painter, text, box);
}

void drawCircle(QPainter &painter, const TemplateElement &e, const QRectF &box) {
    const double diameter = std::min(box.width(), box.height());
    QRectF circle(0, 0, diameter, diameter);
    circle.moveCenter(box.center());
    // With a border drawBox() makes the square smaller than this radius assumes; Qt limits a
    // radius to half the side, so the shape stays a circle.
    drawBox(painter, circle, fillOf(e), borderOf(e), diameter / 2);
}

void drawBar(QPainter &painter, const TemplateElement &e, const QRectF &box) {
    // A line has its thickness in borderWidth, but takes its colour from the fill, and borderColor
    // isn't used.
    const double thickness = e.borderWidth > 0 ? e.borderWidth : 2;
    painter.fillRect(QRectF(box.left(), box.center().y() - thickness / 2, box.width(), thickness), fillOf(e));
}

void drawPicture(QPainter &painter, const TemplateElement &e, const QRectF &box, const QImage &picture) {
    if (picture.isNull()) {
        drawBox(painter, box, fillOf(e), borderOf(e), 8);
        return drawIcon(painter, box, pictureIcon, 16, faded(QColor("#9E9E9E"), 0.5));
    }
    QPainterPath shape;
    shape.addRoundedRect(box, e.radius, e.radius);
    // Has to intersect: replacing the clip would undo the holes that draw() has cut for the slots.
    painter.setClipPath(shape, Qt::IntersectClip);
    QRectF target = box;
    if (!e.imageStretch) {
        // Fills the box and lets the rest hang over: a picture of 400 x 300 in a box of 100 x 100
        // becomes about 133 x 100, and the clip cuts some 17 off each side.
        target.setSize(QSizeF(picture.size()).scaled(box.size(), Qt::KeepAspectRatioByExpanding));
        target.moveCenter(box.center());
    }
    painter.drawImage(target, picture);
}

void drawSampleCode(QPainter &painter, const TemplateElement &e, const QRectF &box) {
    static const QString album = "https://album.example.com";
    painter.fillRect(box, Qt::white);
    const QImage code =
        qrCode(album + (e.qrContent == QrContent::Event ? "/a/activity-preview" : "/e/20261210_000000"));
    // The whole code has to be visible, so it is fitted into the box: in one of 200 x 100 it is
    // 100 x 100 in the middle, with white on both sides.
    QRectF square(QPointF(), QSizeF(code.size()).scaled(box.size(), Qt::KeepAspectRatio));
    square.moveCenter(box.center());
    // Smoothing would blur the edges between the code's dark and light modules when it is
    // enlarged.
    painter.setRenderHint(QPainter::SmoothPixmapTransform, false);
    painter.drawImage(square, code);
}

// All but the slots below an opaque picture, which would otherwise hide them.
QPainterPath openSlots(const Template &design, int index, const QRectF &canvas) {
    QPainterPath all, holes;
    all.addRect(canvas);
    for (const TemplateElement &slot : slotsCoveredBy(design.elements, index, canvas.size()))
        holes.addRect(elementRect(slot, canvas.size()).translated(canvas.topLeft()));
    return all.subtracted(holes);
}

} // namespace

// Leaves its changes to the painter behind, so a caller has to save and restore it around the
// call.
void drawPreviewElement(QPainter &painter, const TemplateElement &e, const QRectF &box, const QImage &picture,
                        const PreviewLook &look) {
    switch (e.type) {
    case ElementType::Photo:
        return drawPhotoPlace(painter, e, box, look.samplePhotos);
    case ElementType::Text:
        return drawCaption(painter, e, box, look);
    case ElementType::Rect:
        return drawBox(painter, box, fillOf(e), borderOf(e), e.radius);
    case ElementType::Circle:
        return drawCircle(painter, e, box);
    case ElementType::Line:
        return drawBar(painter, e, box);
    case ElementType::Icon:
        return drawIcon(painter, box, starIcon, 16, fillOf(e));
    case ElementType::Image:
        return drawPicture(painter, e, box, picture);
    case ElementType::Qr:
        return drawSampleCode(painter, e, box);
    }
}

void TemplatePainting::draw(QPainter &painter, const QRectF &canvas) const {
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.fillRect(canvas, canvasColour);
    for (int i = 0; i < design.elements.size(); ++i) {
        const TemplateElement &e = design.elements[i];
        const QRectF box = elementRect(e, canvas.size()).translated(canvas.topLeft());
        // A box without width or height is skipped along with the hidden elements, before anything
        // is saved.
        if (!e.visible || !box.isValid()) continue;
        painter.save();
        painter.setClipRect(box, Qt::IntersectClip);
        const QImage picture =
            e.type == ElementType::Image ? pictures.value(e.assetPath.value_or(QString())) : QImage();
        // A picture with an alpha channel is drawn without these holes, since its own transparent
        // parts can show what lies below. The clip is set before the rotation, or the holes would
        // turn with the picture and miss the slots.
        if (!picture.isNull() && !picture.hasAlphaChannel())
            painter.setClipPath(openSlots(design, i, canvas), Qt::IntersectClip);
        // Moves the origin to the middle of the box, turns, and moves it back, so the box keeps
        // its coordinates and turns about its own centre.
        painter.translate(box.center());
        painter.rotate(e.rotation);
        painter.translate(-box.center());
        drawPreviewElement(painter, e, box, picture, look);
        painter.restore();
    }
}
