#include "ui/picture_view.h"

#include <QQuickWindow>
#include <QSGImageNode>

PictureView::PictureView(QQuickItem *parent) : QQuickItem(parent) {
    setFlag(ItemHasContents);
    connect(this, &PictureView::changed, this, &QQuickItem::update);
}

void PictureView::setPicture(const QVariant &value) {
    const auto picture = value.value<QImage>();
    if (picture.cacheKey() == picture_.cacheKey()) return;
    picture_ = picture;
    isNew_ = true;
    emit changed();
}

QRectF PictureView::pictureRect() const {
    if (picture_.isNull() || fills_) return boundingRect();
    QRectF place({}, QSizeF(picture_.size()).scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(boundingRect().center());
    return place;
}

QRectF PictureView::sourceRect() const {
    QRectF source = picture_.rect();
    if (!fills_) return source;
    const QPointF centre = source.center();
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
        isNew_ = !picture_.isNull();
        return nullptr;
    }
    if (!drawing || isNew_) {
        if (!drawing) drawing = window()->createImageNode();
        drawing->setOwnsTexture(true);
        drawing->setTexture(window()->createTextureFromImage(picture_, QQuickWindow::TextureHasMipmaps));
        drawing->setFiltering(QSGTexture::Linear);
        drawing->setMipmapFiltering(QSGTexture::Linear); // photos are shown much smaller than they are
        connect(window(), &QQuickWindow::frameSwapped, this, &PictureView::shown,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
        isNew_ = false;
    }
    drawing->setRect(pictureRect());
    drawing->setSourceRect(sourceRect());
    return drawing;
}
