#include "templates/template_picture.h"

#include "base/worker.h"
#include "templates/preview_painter.h"
#include "templates/slot_images.h"

#include <QPainter>
#include <QPainterPath>
#include <QPointer>

namespace {

QMap<int, QImage> smallPictures(const TemplatePreview &preview) {
    constexpr int longSide = 800;
    QMap<int, QImage> pictures;
    for (int i = 0; i < preview.design.elements.size(); ++i) {
        const TemplateElement &element = preview.design.elements[i];
        if (element.type != ElementType::Image || !element.assetPath) continue;
        const QByteArray asset = preview.assets.find(*element.assetPath);
        try {
            if (!asset.isEmpty()) pictures[i] = smallAsset(asset, longSide, *preview.cache);
        } catch (const std::exception &) { // stays a placeholder
        }
    }
    return pictures;
}

} // namespace

TemplatePicture::TemplatePicture() { setAntialiasing(true); }

void TemplatePicture::setPreview(const TemplatePreview &preview) {
    if (preview_ == preview) return;
    preview_ = preview;
    pictures_.clear();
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
    const TemplatePreview preview = preview_;
    const auto work = [preview] { return smallPictures(preview); };
    const QMap<int, QImage> pictures = co_await async::inWorker(work);
    if (!self || preview_ != preview) co_return;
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
    TemplatePainting{preview_.design, pictures_, samplePhotos_}.draw(*painter, canvas);
}
