#include "cameras/evf_preview_model.h"

#include <QtMath>

int neededFrameWidth(QSizeF box, bool fills, double pixelRatio, QSize frame) {
    double width = qIsFinite(box.width()) && box.width() > 0 ? box.width() : 800;
    if (fills && box.height() > 0 && !frame.isEmpty())
        width = std::max(width, box.height() * frame.width() / frame.height());
    if (!qIsFinite(pixelRatio) || pixelRatio <= 0) pixelRatio = 1;
    return int(std::clamp(width * pixelRatio + 0.5, 640.0, 5120.0));
}

void EvfPreviewModel::attach() {
    CameraDriver *driver = cameras()->service().driverFor(cameraId());
    if (!driver) return;
    preview_ = &cameras()->service().previewSession(cameraId(), *driver);
    connect(preview_, &DriverPreview::changed, this, &EvfPreviewModel::changed);
    connect(preview_, &DriverPreview::pictureChanged, this, [this] {
        show(preview_->picture());
        updateWidth();
    });
    preview_->acquire();
    show(preview_->picture()); // another view may show it already
    updateWidth();
    emit changed();
}

void EvfPreviewModel::detach() {
    if (!preview_) return;
    preview_->disconnect(this);
    std::exchange(preview_, nullptr)->release();
}

void EvfPreviewModel::setBox(double width, double height, bool fills, double pixelRatio) {
    box_ = {width, height};
    fills_ = fills;
    pixelRatio_ = pixelRatio;
    updateWidth();
}

void EvfPreviewModel::updateWidth() {
    if (preview_) preview_->setShownWidth(neededFrameWidth(box_, fills_, pixelRatio_, preview_->frameSize()));
}
