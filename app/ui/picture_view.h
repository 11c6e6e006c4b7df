#pragma once

#include <QImage>
#include <QQuickItem>

// For pages that ask whether there is a picture: to QML an empty one is something.
inline QVariant pictureOrNothing(const QImage &picture) { return picture.isNull() ? QVariant() : picture; }

// Shows a picture from memory: whole, or cropped so that it fills the item.
class PictureView : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QVariant picture READ picture WRITE setPicture NOTIFY changed) // a QImage
    Q_PROPERTY(bool fills MEMBER fills_ NOTIFY changed)
    Q_PROPERTY(QRectF pictureRect READ pictureRect NOTIFY changed) // where it lies in the item

public:
    explicit PictureView(QQuickItem *parent = nullptr);

    QVariant picture() const { return picture_; }
    void setPicture(const QVariant &picture);
    QRectF pictureRect() const;

signals:
    void changed();
    void shown(); // a new picture is on the screen

protected:
    QSGNode *updatePaintNode(QSGNode *node, UpdatePaintNodeData *) override;
    void geometryChange(const QRectF &now, const QRectF &before) override;

private:
    QRectF sourceRect() const;

    QImage picture_;
    bool fills_ = false;
    bool isNew_ = false;
    qreal scale_ = 1; // of the picture as it was given to the screen
};
