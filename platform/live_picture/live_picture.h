#pragma once

#include <QImage>
#include <QQuickItem>

// Draws a camera's newest picture. It is also a texture provider: an effect that takes it as source, and `pictureRect`
// as its place, costs no second drawing; then `drawn` is false.
class LivePicture : public QQuickItem {
    Q_OBJECT
    Q_PROPERTY(bool fills MEMBER fills_ NOTIFY placeChanged) // the item, and is cropped; else it is shown whole
    Q_PROPERTY(bool drawn MEMBER drawn_ NOTIFY drawnChanged)
    Q_PROPERTY(QRectF pictureRect READ pictureRect NOTIFY placeChanged)
    Q_PROPERTY(bool empty READ isEmpty NOTIFY emptyChanged)

public:
    explicit LivePicture(QQuickItem *parent = nullptr);
    ~LivePicture() override;

    // The picture's memory is shared until the next one is drawn. A null one clears the item.
    void show(const QImage &picture);

    QRectF pictureRect() const;
    bool isEmpty() const { return size_.isEmpty(); }

    bool isTextureProvider() const override { return true; }
    QSGTextureProvider *textureProvider() const override;

signals:
    void placeChanged();
    void drawnChanged();
    void emptyChanged();

protected:
    QSGNode *updatePaintNode(QSGNode *node, UpdatePaintNodeData *) override;
    void releaseResources() override;
    void geometryChange(const QRectF &now, const QRectF &before) override;

private slots:
    void invalidateSceneGraph(); // called by name

private:
    class Texture;

    mutable Texture *texture_ = nullptr; // belongs to the render thread
    QImage next_;
    QSize size_;
    bool fills_ = true;
    bool drawn_ = true;
};
