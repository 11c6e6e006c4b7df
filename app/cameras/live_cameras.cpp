#include "cameras/live_cameras.h"

LiveCameras::LiveCameras(CameraHub &hub, PreviewDisplaySettings &display, BrightPreviewStore &bright)
    : hub_(hub), display_(display), bright_(bright) {
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
    connect(&display_, &PreviewDisplaySettings::changed, this, &LiveCameras::displayChanged);
}

UvcWebcamDriver *LiveCameras::webcamDriverFor(const QString &cameraId) const {
    return qobject_cast<UvcWebcamDriver *>(hub_.service().driverFor(cameraId));
}

void LiveCameras::setLook(const QList<double> &matrix) {
    if (std::exchange(look_, matrix) != matrix) emit lookChanged();
}

LiveCameras::Kind LiveCameras::kindOf(const QString &cameraId) const {
    if (!hub_.service().driverFor(cameraId)) return Unknown;
    return webcamDriverFor(cameraId) ? Webcam : Frames;
}
