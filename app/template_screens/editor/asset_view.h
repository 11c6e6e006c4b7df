#pragma once

#include "templates/preview_pictures.h"
#include "ui/picture_view.h"

// A picture of the library, whole.
class AssetView : public PictureView {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QVariant preview READ preview WRITE setPreview NOTIFY previewChanged) // a template with nothing else

public:
    AssetView();

    QVariant preview() const { return QVariant::fromValue(preview_); }
    void setPreview(const QVariant &preview);

signals:
    void previewChanged();

private:
    TemplatePreview preview_;
    PreviewPictures pictures_;
};
