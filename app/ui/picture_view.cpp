/*
 * Draws an image as one textured node of the scene graph. Each change of picture, mode or size
 * emits changed(), which schedules a repaint; updatePaintNode() then places the node, but builds a
 * new texture only for a new picture or another scale.
 */
#include "ui/picture_view.h"

#include <QQuickWindow>
#include <QSGImageNode>

PictureView::PictureView(QQuickItem *parent) : QQuickItem(parent) {
    setFlag(ItemHasContents);
    connect(this, &PictureView::changed, this, &QQuickItem::update);
}

void PictureView::setPicture(const QVariant &value) {
    const auto picture = value.value<QImage>();
    // Copies that share their pixels have the same key, so setting one again causes no new texture
    // and no shown().
    if (picture.cacheKey() == picture_.cacheKey()) return;
    picture_ = picture;
    isNew_ = true;
    emit changed();
}

QRectF PictureView::pictureRect() const {
    if (picture_.isNull() || fills_) return boundingRect();
    // A picture of 3000 × 2000 in an item of 600 × 600 becomes 600 × 400, starting at y = 100.
    QRectF place({}, QSizeF(picture_.size()).scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(boundingRect().center());
    return place;
}

QRectF PictureView::sourceRect() const {
    QRectF source = picture_.rect();
    if (!fills_) return source;
    const QPointF centre = source.center();
    // The same picture, when it fills that item, is cut to 2000 × 2000, starting at x = 500.
    source.setSize(size().scaled(source.size(), Qt::KeepAspectRatio));
    source.moveCenter(centre);
    return source;
}

void PictureView::geometryChange(const QRectF &now, const QRectF &before) {
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size()) emit changed();
}

QSGNode *PictureView::updatePaintNode(QSGNode *node, UpdatePaintNodeData *) {
    auto *drawing = static_cast<QSGImageNode *>(node);
    if (picture_.isNull() || size().isEmpty()) {
        delete drawing;
        // An item without a size keeps its picture marked as new, so shown() still comes once it
        // is drawn.
        isNew_ = !picture_.isNull();
        return nullptr;
    }
    // Shrunk here: where no graphics card draws, mipmaps take half a second.
    const QRectF place = pictureRect(), source = sourceRect();
    const qreal zoom = mapRectToScene({0, 0, 1, 1}).width() * window()->effectiveDevicePixelRatio();
    // A source 6000 wide, shown 600 wide at zoom 2, gives 0.2: the texture is 1200 wide.
    const qreal fit = zoom * place.width() / source.width(), scale = fit > 0.98 ? 1 : fit; // some come in their size
    if (!drawing || isNew_ || scale != scale_) {
        if (!drawing) drawing = window()->createImageNode();
        const QSize size = (QSizeF(picture_.size()) * scale).toSize().expandedTo({1, 1});
        const QImage shrunk = scale < 1 ? picture_.scaled(size, {}, Qt::SmoothTransformation) : picture_;
        drawing->setOwnsTexture(true);
        drawing->setTexture(window()->createTextureFromImage(shrunk));
        drawing->setFiltering(smooth() ? QSGTexture::Linear : QSGTexture::Nearest); // codes have sharp edges
        // frameSwapped can come from the render thread; queued, shown() is emitted in the item's
        // own.
        if (isNew_)
            connect(window(), &QQuickWindow::frameSwapped, this, &PictureView::shown,
                    Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        isNew_ = false;
        scale_ = scale;
    }
    drawing->setRect(place);
    // The texture is shrunk, so the source must be given in its pixels: x = 500 at scale 0.2 is
    // 100.
    drawing->setSourceRect({source.topLeft() * scale, source.size() * scale});
    return drawing;
}
