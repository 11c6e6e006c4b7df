/*
 * Puts the camera calls into the bridge by name, each as a small handler that reads its arguments,
 * calls the camera driver and passes the result to the answer. Quick calls are answered on the
 * spot; those that return a task go through answerValue() or answerSuccess(), with the error code
 * to use if the task fails. Handlers keep only a reference to the driver, so it must outlive their
 * use. After a refusal the handler has to return at once, since each call gets one answer.
 */
#include "runner/camera_method_bridge/eos_camera_methods.h"

#include "base/worker.h"
#include "runner/camera_method_bridge/mirror_jpeg.h"
#include "runner/eos/ic_ptp_live_view.h"

namespace {

// Takes whole numbers from 0 to largest, both included. A missing key, a text such as "5" or a
// double such as 5.0 gives an empty optional, as nothing is converted.
std::optional<qint64> integer(const QVariantMap &arguments, const QString &name, qint64 largest) {
    const QVariant value = arguments.value(name);
    const bool isInteger = value.typeId() == QMetaType::LongLong || value.typeId() == QMetaType::Int;
    if (!isInteger || value.toLongLong() < 0 || value.toLongLong() > largest) return {};
    return value.toLongLong();
}

// answerValue() wants a task of QVariant, so a typed result is awaited and wrapped here; an
// exception passes through to whoever awaits this task.
template <class T>
QCoro::Task<QVariant> asVariant(QCoro::Task<T> task) {
    const T value = co_await task;
    co_return QVariant::fromValue(value);
}

// The bytes come by value and are copied into the lambda, so they last while the worker runs.
// mirrorJpeg() returns empty bytes for what it can't read, which becomes a null answer and no
// error.
QCoro::Task<QVariant> mirror(QByteArray bytes) {
    const auto work = [bytes] { return mirrorJpeg(bytes); };
    const QByteArray mirrored = co_await async::inWorker(work);
    co_return mirrored.isEmpty() ? QVariant() : QVariant(mirrored);
}

void refuse(const ChannelAnswer &answer, const QString &missing) { answer.error("INVALID_ARGS", "缺少 " + missing); }

// Settings are of one camera. Another one may have taken its place since the question was sent.
bool isAnother(const ICPtpLiveView &cameras, const QVariantMap &arguments, const ChannelAnswer &answer) {
    // A call without deviceId passes, whichever camera is connected. On a mismatch the error is
    // sent here, so after true the caller may only return.
    const QString deviceId = arguments.value("deviceId").toString();
    if (deviceId.isEmpty() || cameras.isConnectedTo(deviceId)) return false;
    answer.error("ICC_DEVICE_CHANGED", "相机已切换");
    return true;
}

void addPropertyMethods(CameraMethodBridge &bridge, ICPtpLiveView &cameras) {
    bridge.add("iccGetAllProperties", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        if (isAnother(cameras, arguments, answer)) return;
        answerValue(asVariant(cameras.getAllPropertyOptions()), answer, "ICC_PROPERTY_FAILED");
    });
    bridge.add("iccGetProperty", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        const auto code = integer(arguments, "propCode", 0xFFFFFFFF);
        if (!code) return refuse(answer, "propCode");
        if (isAnother(cameras, arguments, answer)) return;
        answerValue(cameras.getPropertyOptions(quint32(*code)), answer, "ICC_PROPERTY_FAILED");
    });
    bridge.add("iccSetProperty", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        // The bound is smaller than for reading, because the code is cast to quint16 below:
        // 0x1D101 would turn into 0xD101, a different code.
        const auto code = integer(arguments, "propCode", 0xFFFF);
        // Checked for its type only, not with integer(), so negative numbers pass: -1 goes out as
        // 0xFFFFFFFF.
        const QVariant value = arguments.value("value");
        if (!code || (value.typeId() != QMetaType::LongLong && value.typeId() != QMetaType::Int))
            return refuse(answer, "propCode/value");
        if (isAnother(cameras, arguments, answer)) return;
        answerValue(asVariant(cameras.setEOSProperty(quint16(*code), quint32(value.toLongLong()))), answer,
                    "ICC_PROPERTY_FAILED");
    });
}

void addShootingMethods(CameraMethodBridge &bridge, ICPtpLiveView &cameras) {
    bridge.add("iccStartLiveView", [&cameras](const QVariantMap &, const ChannelAnswer &answer) {
        answerSuccess(cameras.startLiveView(), answer, "ICC_LV_START_FAILED");
    });
    bridge.add("iccStopLiveView", [&cameras](const QVariantMap &, const ChannelAnswer &answer) {
        cameras.stopLiveView();
        answer.value(QVariantMap{{"success", true}});
    });
    bridge.add("iccCapturePhoto", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        // Missing arguments become an empty text and false, so each of them is optional.
        const EosShot::Wish wish{.id = arguments.value("shotId").toString(),
                                 .copyOnCard = arguments.value("saveToCard").toBool(),
                                 .stopsLiveView = arguments.value("stopLiveView").toBool()};
        answerValue(asVariant(cameras.capturePhoto(wish)), answer, "ICC_CAPTURE_FAILED");
    });
    bridge.add("iccTakeBackPhoto", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        // Answered at once, while the answer to iccCapturePhoto may still be pending; the shotId
        // links the two.
        answer.value(cameras.takeBackPhoto(arguments.value("shotId").toString()));
    });
    bridge.add("iccPreFocus", [&cameras](const QVariantMap &, const ChannelAnswer &answer) {
        answerSuccess(cameras.preFocus(), answer, "PREFocus_FAILED");
    });
    bridge.add("iccCancelPreFocus", [&cameras](const QVariantMap &, const ChannelAnswer &answer) {
        answerSuccess(cameras.cancelPreFocus(), answer, "PREFocus_FAILED");
    });
}

} // namespace

void addEosCameraMethods(CameraMethodBridge &bridge, ICPtpLiveView &cameras) {
    bridge.add("iccUsbPresence", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        cameras.usbPresenceChanged(arguments.value("present").toBool());
        answer.value();
    });
    bridge.add("iccListDevices",
               [&cameras](const QVariantMap &, const ChannelAnswer &answer) { answer.value(cameras.listDevices()); });
    bridge.add("iccIsEos", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        // Three answers are possible: true, false, and null when isEos() gives no value.
        const auto isEos = cameras.isEos(arguments.value("usbPort").toString());
        answer.value(isEos ? QVariant(*isEos) : QVariant());
    });
    bridge.add("iccGetState",
               [&cameras](const QVariantMap &, const ChannelAnswer &answer) { answer.value(cameras.getState()); });
    bridge.add("iccConnectCamera", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        const QVariant deviceId = arguments.value("deviceId");
        // An empty text passes this test; only a missing value or one of another type is refused.
        if (deviceId.typeId() != QMetaType::QString) return refuse(answer, "deviceId");
        answerValue(asVariant(cameras.connectCamera(deviceId.toString())), answer, "ICC_CONNECT_FAILED");
    });
    bridge.add("iccDisconnectCamera", [&cameras](const QVariantMap &, const ChannelAnswer &answer) {
        answerSuccess(cameras.disconnectCamera(), answer, "ICC_CLOSE_UNCONFIRMED");
    });
    bridge.add("iccLeaveCameraAlone", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        const QString deviceId = arguments.value("deviceId").toString();
        answerSuccess(cameras.leaveCameraAlone(deviceId), answer, "ICC_CLOSE_UNCONFIRMED");
    });
    bridge.add("iccTakeCameraBack", [&cameras](const QVariantMap &arguments, const ChannelAnswer &answer) {
        cameras.takeCameraBack(arguments.value("deviceId").toString());
        answer.value(QVariantMap{{"success", true}});
    });
    addShootingMethods(bridge, cameras);
    addPropertyMethods(bridge, cameras);
    // Needs no camera, so it captures none. Bytes that are no picture answer null; the error code
    // is left for exceptions.
    bridge.add("iccMirrorJpeg", [](const QVariantMap &arguments, const ChannelAnswer &answer) {
        const QVariant bytes = arguments.value("bytes");
        if (bytes.typeId() != QMetaType::QByteArray) return refuse(answer, "bytes");
        answerValue(mirror(bytes.toByteArray()), answer, "ICC_MIRROR_FAILED");
    });
}
