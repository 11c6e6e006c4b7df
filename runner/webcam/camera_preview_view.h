#pragma once

#include "platform/channel/channels.h"
#include "platform/live_picture/live_picture.h"
#include "runner/webcam/camera_manager.h"

#include <QPointer>

namespace runner {

// The webcam's picture as the runner draws it: "booth/camera/preview". Coming into a window it asks for the camera to
// run; leaving it changes nothing.
class CameraPreviewView : public LivePicture {
    Q_OBJECT

public:
    explicit CameraPreviewView(CameraManager &manager);

private:
    void itemChange(ItemChange change, const ItemChangeData &value) override;

    const QPointer<CameraManager> manager_;
};

void addCameraPreviewView(PlatformViews &views, CameraManager &manager);

} // namespace runner
