#include "cameras/live_view_model.h"

template <class Change>
void LiveViewModel::change(Change apply) {
    if (std::exchange(attached_, false)) detach();
    apply();
    emit cameraChanged();
    if (!cameras_ || cameraId_.isEmpty() || !item_) return;
    meter_->setCamera(cameraId_);
    attached_ = true;
    attach();
}

void LiveViewModel::setCameras(LiveCameras *cameras) {
    if (cameras == cameras_ || !cameras) return;
    change([&] {
        cameras_ = cameras;
        meter_ = std::make_unique<BrightPreviewMeter>(cameras->bright());
        connect(meter_.get(), &BrightPreviewMeter::gainChanged, this, &LiveViewModel::gainChanged);
    });
}

void LiveViewModel::setCameraId(const QString &cameraId) {
    if (cameraId != cameraId_) change([&] { cameraId_ = cameraId; });
}

void LiveViewModel::setPicture(LivePicture *item) {
    if (item != item_) change([&] { item_ = item; });
}

void LiveViewModel::show(const QImage &picture) {
    if (frozen_) return;
    if (item_) item_->show(picture);
    if (!picture.isNull()) meter_->frameArrived(picture, cameras_->service().isShooting());
}
