/*
 * Paints a template as a Quick item, centred and with rounded corners. New properties, a new size
 * and newly arrived pictures all end in redraw(), which schedules a paint and emits the signal
 * that the properties share, so bindings to the derived canvasRect and photoCount follow too.
 */
#include "templates/inside/template_picture.h"

#include "templates/inside/card_copy.h"
#include "templates/inside/preview_painter.h"

#include <QPainter>
#include <QPainterPath>

TemplatePicture::TemplatePicture() {
    setAntialiasing(true);
    connect(&pictures_, &PreviewPictures::changed, this, &TemplatePicture::redraw);
}

void TemplatePicture::setPreview(const TemplatePreview &preview) {
    // An equal preview stops here, so that it neither restarts the pictures nor notifies bindings.
    if (preview_ == preview) return;
    preview_ = preview;
    pictures_.follow(preview, cardPictureSide);
    redraw();
}

void TemplatePicture::setSamplePhotos(bool sample) {
    if (std::exchange(samplePhotos_, sample) != sample) redraw();
}

void TemplatePicture::setRadius(qreal radius) {
    if (std::exchange(radius_, radius) != radius) redraw();
}

void TemplatePicture::redraw() {
    update();
    emit changed();
}

void TemplatePicture::geometryChange(const QRectF &now, const QRectF &before) {
    QQuickPaintedItem::geometryChange(now, before);
    redraw();
}

QRectF TemplatePicture::canvasRect() const {
    const double aspect = canvasAspect(preview_.design);
    // An aspect of 1.5 in an item of 300×300 gives 300×200, which is then centred with 50 free
    // above and below.
    QRectF canvas({}, QSizeF(aspect, 1).scaled(size(), Qt::KeepAspectRatio));
    canvas.moveCenter(boundingRect().center());
    return canvas;
}

int TemplatePicture::photoCount() const {
    const int slotCount = photoSlotCount(preview_.design.elements);
    // Without photo slots among the elements, the design's own count is used.
    return slotCount > 0 ? slotCount : preview_.design.photoCount;
}

void TemplatePicture::paint(QPainter *painter) {
    const QRectF canvas = canvasRect();
    if (canvas.isEmpty()) return;
    QPainterPath corners;
    corners.addRoundedRect(canvas, radius_, radius_);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setClipPath(corners);
    TemplatePainting{preview_.design, pictures_.all(), {.samplePhotos = samplePhotos_}}.draw(*painter, canvas);
}
