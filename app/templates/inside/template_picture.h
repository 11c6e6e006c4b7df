#pragma once

#include "templates/preview_pictures.h"

#include <QQuickPaintedItem>

// The drawing inside a TemplateRenderer: as large as the template's shape allows, with its pictures as soon as a
// worker has decoded them. Until then an edited template keeps those it had.
class TemplatePicture : public QQuickPaintedItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(TemplatePreview preview READ preview WRITE setPreview NOTIFY changed)
    Q_PROPERTY(bool samplePhotos READ samplePhotos WRITE setSamplePhotos NOTIFY changed)
    Q_PROPERTY(qreal radius READ radius WRITE setRadius NOTIFY changed)
    Q_PROPERTY(QRectF canvasRect READ canvasRect NOTIFY changed)
    Q_PROPERTY(int photoCount READ photoCount NOTIFY changed)

public:
    TemplatePicture();

    const TemplatePreview &preview() const { return preview_; }
    void setPreview(const TemplatePreview &preview);
    bool samplePhotos() const { return samplePhotos_; }
    void setSamplePhotos(bool sample);
    qreal radius() const { return radius_; }
    void setRadius(qreal radius);

    QRectF canvasRect() const;
    int photoCount() const;

    void paint(QPainter *painter) override;

signals:
    void changed();

protected:
    void geometryChange(const QRectF &now, const QRectF &before) override;

private:
    void redraw();

    TemplatePreview preview_;
    PreviewPictures pictures_;
    bool samplePhotos_ = false;
    qreal radius_ = 8;
};
