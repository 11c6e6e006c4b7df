/*
 * Puts a webcam manager behind named channel methods. Each handler calls the manager and answers
 * with its result or with an error code. Connecting and taking a photo are coroutines that answer
 * later, the others answer before they return, so the manager must outlive both the handlers and
 * these tasks.
 */
#include "runner/camera_method_bridge/webcam_methods.h"

#include "runner/webcam/camera_manager.h"

using runner::CameraManager;

namespace {

// Takes the id by value, because the caller's text is gone by the time the coroutine resumes.
QCoro::Task<QVariant> connectCamera(CameraManager *webcams, QString deviceId) {
    auto connection = webcams->connectCamera(deviceId);
    co_await connection;
    co_return QVariantMap{
        {"success", true}, {"deviceId", deviceId}, {"deviceName", webcams->state().connectedDeviceName()}};
}

// A failed photo answers with the failure's own code.
QCoro::Task<> capturePhoto(CameraManager *webcams, ChannelAnswer answer) {
    const async::Running running;
    auto shot = webcams->capturePhoto();
    // The handler drops this task without awaiting it, so a failure must become an answer here; an
    // exception that got out would reach nobody.
    try {
        const QVariantMap photo = co_await shot;
        answer.value(photo);
    } catch (const runner::CameraError &error) {
        answer.error(error.info.errorCode, error.info.message);
    } catch (const std::exception &error) {
        answer.error("CAPTURE_FAILED", QString::fromUtf8(error.what()));
    }
}

} // namespace

void addWebcamMethods(CameraMethodBridge &bridge, CameraManager &webcams) {
    const QVariantMap success{{"success", true}};
    // A reference caught by [=] would copy the manager itself; a pointer keeps all handlers on the
    // same one.
    CameraManager *manager = &webcams;
    bridge.add("listDevices",
               [=](const QVariantMap &, const ChannelAnswer &answer) { answer.value(manager->listDevices()); });
    bridge.add("connectCamera", [=](const QVariantMap &arguments, const ChannelAnswer &answer) {
        const QVariant deviceId = arguments.value("deviceId");
        // A missing argument is an invalid QVariant and fails this test just as the number 1 does;
        // nothing is converted to text.
        if (deviceId.typeId() != QMetaType::QString) return answer.error("INVALID_ARGS", "缺少 deviceId 参数");
        answerValue(connectCamera(manager, deviceId.toString()), answer, "CONNECT_FAILED");
    });
    bridge.add("disconnectCamera", [=](const QVariantMap &, const ChannelAnswer &answer) {
        manager->disconnectCamera();
        answer.value(success);
    });
    bridge.add("startPreview", [=](const QVariantMap &, const ChannelAnswer &answer) {
        // Success means only that the request was taken. Whether pictures come is told by events.
        manager->startPreview();
        answer.value(success);
    });
    bridge.add("stopPreview", [=](const QVariantMap &, const ChannelAnswer &answer) {
        manager->stopPreview();
        answer.value(success);
    });
    bridge.add("capturePhoto",
               [=](const QVariantMap &, const ChannelAnswer &answer) { capturePhoto(manager, answer); });
    bridge.add("getCameraState",
               [=](const QVariantMap &, const ChannelAnswer &answer) { answer.value(manager->state().toMap()); });
    bridge.add("requestCameraPermission", [=](const QVariantMap &, const ChannelAnswer &answer) {
        answer.value(QVariantMap{{"granted", manager->requestPermission()}});
    });
}
