/*
 * Draws a template on a QML item, as large as fits, with its pictures decoded in a worker.
 * setPreview() shows a new design at once with the pictures at hand and starts loadPictures() if
 * others are needed, which redraws when they are there. Changes of design, radius, sample photos
 * and size all pass through redraw(), which both schedules a painting and emits changed().
 */
#include "templates/template_picture.h"

#include "base/worker.h"
#include "templates/preview_painter.h"
#include "templates/slot_images.h"

#include <QPainter>
#include <QPainterPath>
#include <QPointer>

namespace {

// In the order of the elements and with repeats, so setPreview() also loads anew when two
// different pictures swap places.
QStringList picturesIn(const Template &design) {
    QStringList names;
    for (const TemplateElement &element : design.elements)
        if (element.type == ElementType::Image && element.assetPath) names << *element.assetPath;
    return names;
}

QMap<QString, QImage> smallPictures(const TemplatePreview &preview) {
    constexpr int longSide = 800;
    QMap<QString, QImage> pictures;
    for (const QString &name : picturesIn(preview.design)) {
        const AssetPicture asset = preview.assets.find(name);
        try {
            if (!asset.isEmpty()) pictures[name] = smallAsset(asset, longSide, *preview.cache);
        } catch (const std::exception &) { // stays a placeholder
        }
    }
    return pictures;
}

} // namespace

TemplatePicture::TemplatePicture() { setAntialiasing(true); }

void TemplatePicture::setPreview(const TemplatePreview &preview) {
    if (preview_ == preview) return;
    // Compared before preview_ is replaced, as the old names are gone afterwards. Moving an
    // element changes neither side, so dragging one decodes nothing.
    const bool hasOtherPictures =
        preview_.assets != preview.assets || picturesIn(preview_.design) != picturesIn(preview.design);
    preview_ = preview;
    if (hasOtherPictures)
        async::detach(this, loadPictures(),
                      [](const Problem &problem) { qWarning().noquote() << "[Template]" << problem.logged(); });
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
    // A canvas of aspect 2/3 in an item of 300 x 300 becomes 200 x 300, with 50 free on its left
    // and right.
    QRectF canvas({}, QSizeF(aspect, 1).scaled(size(), Qt::KeepAspectRatio));
    canvas.moveCenter(boundingRect().center());
    return canvas;
}

int TemplatePicture::photoCount() const {
    const int slotCount = photoSlotCount(preview_.design.elements);
    return slotCount > 0 ? slotCount : preview_.design.photoCount;
}

QCoro::Task<> TemplatePicture::loadPictures() {
    const QPointer self = this;
    // Numbers the loadings: if a second one starts while the first still decodes, loading_ is 2
    // and the first drops its result.
    const int loading = ++loading_;
    const auto work = [preview = preview_] { return smallPictures(preview); };
    const QMap<QString, QImage> pictures = co_await async::inWorker(work);
    // The item may be gone after the wait, so `self` is tested before any member is touched.
    if (!self || loading_ != loading) co_return;
    pictures_ = pictures;
    redraw();
}

void TemplatePicture::paint(QPainter *painter) {
    const QRectF canvas = canvasRect();
    if (canvas.isEmpty()) return;
    QPainterPath corners;
    corners.addRoundedRect(canvas, radius_, radius_);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setClipPath(corners);
    TemplatePainting{preview_.design, pictures_, {.samplePhotos = samplePhotos_}}.draw(*painter, canvas);
}
