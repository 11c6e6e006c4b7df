#pragma once

#include "platform/capture_devices/capture_devices.h"
#include "runner/webcam/capture_session_coordinator.h"
#include "runner/webcam/photo_capture_controller.h"

namespace runner {

// Drives one webcam for the application: the operations behind "booth/camera/method", and the events they cause.
class CameraManager : public QObject {
    Q_OBJECT

public:
    CameraManager(CaptureDevices &devices, const QString &saveFolder);

    // "deviceId" is "camera_N". It means the device that stood there in this list, also after others came and went.
    QVariantList listDevices();
    bool requestPermission();
    QCoro::Task<> connectCamera(QString deviceId);
    void startPreview(); // trouble comes as an event
    void stopPreview();
    QCoro::Task<QVariantMap> capturePhoto();
    void disconnectCamera();

    CameraStateStore &state() { return state_; }
    QImage picture() const { return session_.feed() ? session_.feed()->picture() : QImage(); }
    void runSession(); // a view wants the picture

signals:
    void happened(const QString &event, const QVariantMap &payload);
    void pictureChanged();

private:
    QString uniqueIdOf(const QString &deviceId);
    void use(const QString &uniqueId);
    void forgetDevice();
    QCoro::Task<> showPreview();
    void report(const CameraErrorInfo &error);
    void onDetached(const QString &uniqueId);
    QVariantMap device() const { return {{"deviceId", deviceId_}, {"deviceName", deviceName_}}; }

    CaptureDevices &devices_;
    CameraStateStore state_;
    PhotoCaptureController photos_;
    QStringList listed_; // unique ids, as the application saw them last

    CaptureSessionCoordinator session_;
    QString deviceId_, deviceName_; // empty: none is connected
    int connection_ = 0;            // raised whenever another camera, or none, is connected
};

} // namespace runner
