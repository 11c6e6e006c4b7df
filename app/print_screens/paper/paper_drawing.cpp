/*
 * Turns a profile into a sheet measured in millimetres and paints that sheet to fit the item.
 * sheetOf() does the layout; pixelsPerMm() then gives the one scale on which paperRect() and
 * placed() rest, so the painted shapes and the rectangles offered to the page agree. A change of
 * sheet, overlay or size emits changed, which repaints.
 */
#include "print_screens/paper/paper_drawing.h"

#include <QPainter>
#include <QPainterPath>

PaperSheet sheetOf(const PrinterProfile &profile, double aspect) {
    PaperSheet sheet{.top = profile.marginTop,
                     .bottom = profile.marginBottom,
                     .left = profile.marginLeft,
                     .right = profile.marginRight};
    const auto paper = paperMm(profile);
    // With unknown paper only the margins are filled in; the empty paper size makes isKnown()
    // false and paint() draws nothing.
    if (!paper) return sheet;
    const PrintLayout layout = layOut(profile, *paper, aspect);
    sheet.paper = layout.paper;
    sheet.printable = layout.printable;
    sheet.photo = layout.photo.value_or(QRectF());
    sheet.turned = layout.turned;
    sheet.marginsFit = layout.marginsFit();
    sheet.photoLeavesPaper = layout.photoLeavesPaper();
    return sheet;
}

PaperDrawing::PaperDrawing() {
    connect(this, &PaperDrawing::changed, this, [this] { update(); });
    // The rectangles depend on the item's size, so resizing must announce them as changed too.
    connect(this, &QQuickItem::widthChanged, this, &PaperDrawing::changed);
    connect(this, &QQuickItem::heightChanged, this, &PaperDrawing::changed);
}

double PaperDrawing::pixelsPerMm() const {
    constexpr double besidePaper = 76, abovePaper = 52; // for the margins' labels
    // The tighter direction decides. For an item of 476 by 352 and paper of 100 by 150 mm, 400/100
    // = 4 and 300/150 = 2, so the scale is 2. The lower limits of 1 prevent a division by zero and
    // a negative scale in tiny items.
    return std::min(std::max(width() - besidePaper, 1.0) / std::max(sheet_.paper.width(), 1.0),
                    std::max(height() - abovePaper, 1.0) / std::max(sheet_.paper.height(), 1.0));
}

QRectF PaperDrawing::paperRect() const {
    QRectF paper(QPointF(), sheet_.paper * pixelsPerMm());
    paper.moveCenter({width() / 2, height() / 2});
    return paper;
}

// Takes a rectangle measured from the paper's top left corner. At scale 2, one that starts at 5, 5
// mm lies 10 pixels right of and below that corner.
QRectF PaperDrawing::placed(const QRectF &millimetres) const {
    const double scale = pixelsPerMm();
    return {paperRect().topLeft() + millimetres.topLeft() * scale, millimetres.size() * scale};
}

void PaperDrawing::paint(QPainter *painter) {
    if (!sheet_.isKnown()) return;
    painter->setRenderHint(QPainter::Antialiasing);
    const QRectF paper = paperRect(), photo = photoRect();
    if (!overlay_) {
        // The three faint layers overlap, so the shadow is darkest next to the paper and fades
        // over 3 pixels.
        for (int distance = 3; distance > 0; --distance) // a soft shadow
            painter->fillRect(paper.adjusted(-distance / 2.0, 0, distance / 2.0, distance), QColor(0, 0, 0, 14));
        painter->fillRect(paper, Qt::white);
    }
    painter->save();
    // A photo larger than the paper is cut at its edge, as it would be in print.
    painter->setClipRect(paper);
    if (!overlay_ && !photo.isEmpty()) {
        painter->fillRect(photo, QColor(0xEC, 0xC6, 0xAE));
        painter->save();
        // Intersecting keeps the paper's clip; replacing it would let the hatching run over the
        // edge.
        painter->setClipRect(photo, Qt::IntersectClip);
        painter->setPen(QPen(QColor(0xD9, 0xAB, 0x8C), 0.7));
        // The slanted lines climb as far to the right as the item is high, so they must start that
        // far left of it to fill the upper left corner.
        for (double x = -height(); x < width(); x += 14)
            painter->drawLine(QPointF(x, height()), QPointF(x + height(), 0));
        painter->restore();
        painter->setPen(QPen(QColor(0xC8, 0x54, 0x32), 1.5));
        painter->drawRect(photo);
    }
    if (sheet_.marginsFit) {
        QPen dashes(QColor(0x35, 0x76, 0x5C), 1);
        dashes.setDashPattern({4, 3});
        painter->setPen(dashes);
        painter->drawRect(placed(sheet_.printable));
    }
    // Without the clip the paper's outline is drawn in its full width, half of which lies outside
    // the rectangle.
    painter->restore();
    painter->setPen(QPen(QColor(0x9A, 0x94, 0x8B), 1));
    painter->drawRect(paper);
}
