#pragma once

#include <QImage>
#include <QObject>
#include <QRectF>
#include <QVariant>
#include <QtQml/qqmlregistration.h>

// The part of a reference that the operator wants to keep. It always has the paper's shape.
class ReferenceCrop : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QVariant picture READ picture CONSTANT) // a QImage of the whole reference
    Q_PROPERTY(qreal aspect READ aspect CONSTANT)
    Q_PROPERTY(QList<QRectF> regions READ regions NOTIFY changed) // this one

public:
    ReferenceCrop(const QImage &picture, double paperAspect);

    QVariant picture() const { return picture_; }
    qreal aspect() const { return qreal(picture_.width()) / picture_.height(); }
    QList<QRectF> regions() const { return {region_}; }
    const QRectF &region() const { return region_; }

    Q_INVOKABLE void grab() { grabbed_ = region_; }
    Q_INVOKABLE void drag(double dx, double dy, bool resizes);

signals:
    void changed();

private:
    const QImage picture_;
    const double shape_; // width / height, in fractions of the picture
    QRectF region_, grabbed_;
};
