/*
 * Shows the manager's picture again on each pictureChanged, and once at construction, since a
 * running camera may have delivered one before this view existed.
 */
#include "runner/webcam/camera_preview_view.h"

namespace runner {

CameraPreviewView::CameraPreviewView(CameraManager &manager) : manager_(&manager) {
    connect(&manager, &CameraManager::pictureChanged, this, [this] { show(manager_->picture()); });
    show(manager.picture());
}

void CameraPreviewView::itemChange(ItemChange change, const ItemChangeData &value) {
    // The window is null when the view leaves one, and manager_ is null once the manager is
    // destroyed.
    if (change == ItemSceneChange && value.window && manager_) manager_->runSession();
    LivePicture::itemChange(change, value);
}

void addCameraPreviewView(PlatformViews &views, CameraManager &manager) {
    views.add("booth/camera/preview", [&manager](const QVariantMap &) { return new CameraPreviewView(manager); });
}

} // namespace runner
