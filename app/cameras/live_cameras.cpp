#include "cameras/live_cameras.h"

LiveCameras::LiveCameras(CameraHub &hub, PreviewDisplaySettings &display, BrightPreviewStore &bright,
                         PlatformViews &views)
    : hub_(hub), display_(display), bright_(bright), views_(views) {
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
    connect(&display_, &PreviewDisplaySettings::changed, this, &LiveCameras::displayChanged);
}

UvcWebcamDriver *LiveCameras::webcamDriverFor(const QString &cameraId) const {
    return qobject_cast<UvcWebcamDriver *>(hub_.service().driverFor(cameraId));
}

LiveCameras::Kind LiveCameras::kindOf(const QString &cameraId) const {
    if (!hub_.service().driverFor(cameraId)) return Unknown;
    return webcamDriverFor(cameraId) ? Webcam : Frames;
}

void LiveCameras::placeRunnerPreview(QQuickItem *item) {
    auto *view = qobject_cast<QQuickItem *>(views_.create("booth/camera/preview", {}));
    if (!view) return;
    view->setParent(item);
    view->setParentItem(item);
    const auto fit = [item, view] { view->setSize(item->size()); };
    connect(item, &QQuickItem::widthChanged, view, fit);
    connect(item, &QQuickItem::heightChanged, view, fit);
    fit();
}
