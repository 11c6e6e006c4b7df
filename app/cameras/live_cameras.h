#pragma once

#include "cameras/camera_hub.h"
#include "cameras/uvc_webcam_driver.h"
#include "core/preview_display_settings.h"
#include "ui/bright_preview_store.h"

#include <QQmlEngine>

// What every live picture on a page needs: pages hand it to their LiveCameraView.
class LiveCameras : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int scaleMode READ scaleMode NOTIFY displayChanged) // a PreviewDisplay.Scale
    Q_PROPERTY(int quarterTurns READ quarterTurns NOTIFY displayChanged)
    Q_PROPERTY(QList<double> look READ look NOTIFY lookChanged) // a colour matrix, for guests' pictures

public:
    enum Kind { Unknown, Frames, Webcam }; // how a camera's picture comes
    Q_ENUM(Kind)

    LiveCameras(CameraHub &hub, PreviewDisplaySettings &display, BrightPreviewStore &bright);

    CameraHub &hub() { return hub_; }
    CameraService &service() { return hub_.service(); }
    BrightPreviewStore &bright() { return bright_; }

    Q_INVOKABLE LiveCameras::Kind kindOf(const QString &cameraId) const;
    UvcWebcamDriver *webcamDriverFor(const QString &cameraId) const; // none if it is no webcam

    int scaleMode() const { return display_.scale(); }
    int quarterTurns() const { return display_.rotation(); }

    const QList<double> &look() const { return look_; }
    void setLook(const QList<double> &matrix);

signals:
    void displayChanged();
    void lookChanged();

private:
    CameraHub &hub_;
    PreviewDisplaySettings &display_;
    BrightPreviewStore &bright_;
    QList<double> look_{1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};
};
