/*
 * Shows the newest image it was given as a scene graph texture. `show` only stores the image and
 * asks for a repaint; `updatePaintNode` then makes the texture and places it by `pictureRect`. The
 * texture sits in a provider, so that effects can use it too, and that provider must be deleted in
 * the render thread, by a scheduled job or by `invalidateSceneGraph`.
 */
#include "platform/live_picture/live_picture.h"

#include <QQuickWindow>
#include <QRunnable>
#include <QSGSimpleTextureNode>
#include <QSGTextureProvider>

class LivePicture::Texture : public QSGTextureProvider {
public:
    std::unique_ptr<QSGTexture> now;
    QSGTexture *texture() const override { return now.get(); }
};

LivePicture::LivePicture(QQuickItem *parent) : QQuickItem(parent) {
    setFlag(ItemHasContents);
    setClip(true);
    connect(this, &LivePicture::drawnChanged, this, &QQuickItem::update);
    connect(this, &LivePicture::placeChanged, this, &QQuickItem::update);
}

LivePicture::~LivePicture() { LivePicture::releaseResources(); }

void LivePicture::show(const QImage &picture) {
    next_ = picture;
    update();
    if (size_ == picture.size()) return;
    const bool wasEmpty = isEmpty();
    size_ = picture.size();
    emit placeChanged();
    if (wasEmpty != isEmpty()) emit emptyChanged();
}

QRectF LivePicture::pictureRect() const {
    if (size_.isEmpty()) return {};
    // 1920 x 1080 in an item of 400 x 400 becomes about 711 x 400 when it fills, sticking out by
    // some 156 on the left and right, else 400 x 225.
    QRectF place({}, QSizeF(size_).scaled(size(), fills_ ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio));
    place.moveCenter(boundingRect().center());
    return place;
}

void LivePicture::geometryChange(const QRectF &now, const QRectF &before) {
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size()) emit placeChanged();
}

QSGTextureProvider *LivePicture::textureProvider() const {
    if (!texture_) texture_ = new Texture;
    return texture_;
}

QSGNode *LivePicture::updatePaintNode(QSGNode *node, UpdatePaintNodeData *) {
    // `next_` is emptied here, so a repaint without a new picture keeps the texture. This comes
    // before the test of `drawn_`, as effects need the texture even when the item draws nothing
    // itself.
    if (!next_.isNull()) {
        textureProvider();
        texture_->now.reset(window()->createTextureFromImage(std::exchange(next_, {}), QQuickWindow::TextureIsOpaque));
        texture_->now->setFiltering(QSGTexture::Linear);
        emit texture_->textureChanged();
    }
    auto *drawing = static_cast<QSGSimpleTextureNode *>(node);
    if (!drawn_ || isEmpty() || !texture_ || !texture_->now) {
        delete drawing;
        return nullptr;
    }
    if (!drawing) drawing = new QSGSimpleTextureNode;
    // The node does not own the texture, and the one it knew may just have been replaced.
    drawing->setTexture(texture_->now.get());
    drawing->setFiltering(QSGTexture::Linear);
    drawing->setRect(pictureRect());
    return drawing;
}

void LivePicture::releaseResources() {
    auto *old = std::exchange(texture_, nullptr);
    if (old)
        window()->scheduleRenderJob(QRunnable::create([old] { delete old; }), QQuickWindow::BeforeSynchronizingStage);
}

void LivePicture::invalidateSceneGraph() { delete std::exchange(texture_, nullptr); }
