#include "cameras/core/camera_types.h"

#include <QRandomGenerator>
#include <array>

using namespace camera;

namespace camera {

ServiceStage stageNamed(const QString &name) {
    bool known = false;
    const int value = QMetaEnum::fromType<ServiceStage>().keyToValue(name.toUtf8(), &known);
    return known ? ServiceStage(value) : ServiceStage::idle;
}

QString labelOf(LinkState state) {
    static const std::array labels{"未连接", "扫描中", "连接中", "已连接", "预览中",
                                   "拍照中", "保存中", "断开中", "错误",   "重连中"};
    return labels.at(size_t(state));
}

QString labelOf(Transport transport) {
    static const std::array labels{"USB", "Wi-Fi", "Bluetooth", "Native", "Mock"};
    return labels.at(size_t(transport));
}

} // namespace camera

QStringList idsOf(const CameraList &cameras) {
    QStringList ids;
    for (const auto &camera : cameras)
        ids += camera.id;
    return ids;
}

CameraDevice::CameraDevice(CameraDescriptor descriptor) : descriptor_(std::move(descriptor)) {}

void CameraDevice::setStatus(Availability status) {
    if (descriptor_.status == status) return;
    descriptor_.status = status;
    emit changed();
}

void CameraDevice::setState(LinkState state) {
    if (state_ == state) return;
    state_ = state;
    emit changed();
}

void CameraDevice::setFps(int fps) {
    if (fps_ == fps) return;
    fps_ = fps;
    emit changed();
}

QString CameraDevice::text() const {
    return QString("CameraDevice(%1, %2, state=CameraLinkState.%3, fps=%4)")
        .arg(descriptor_.id, descriptor_.name, nameOf(state_))
        .arg(fps_);
}

QString CameraConnection::text() const {
    return QString("CameraConnection(%1, epoch=%2)").arg(connectionId).arg(epoch);
}

QString CommandContext::text() const {
    return QString("Ctx(%1, dev=%2, conn=%3, e=%4)").arg(requestId, deviceKey, connectionId).arg(epoch);
}

QString newRequestId() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return "req-" + QString::number(std::chrono::duration_cast<std::chrono::microseconds>(now).count(), 36) + "-" +
           QString::number(QRandomGenerator::global()->generate(), 36);
}

CameraError::CameraError(QString code, ErrorKind category, QString stage, bool recoverable, const QString &message,
                         std::optional<std::chrono::milliseconds> retryAfter)
    : std::runtime_error(message.toStdString()), code(std::move(code)), category(category), stage(std::move(stage)),
      recoverable(recoverable), retryAfter(retryAfter) {}

QString CameraError::text() const {
    const QString after = retryAfter ? QString(", retryAfter=%1ms").arg(retryAfter->count()) : QString();
    return QString("CameraError[%1/%2/%3] %4 (recoverable=%5%6)")
        .arg(code, nameOf(category), stage, message(), recoverable ? "true" : "false", after);
}

QString CameraEventError::text() const { return QString("CameraError(%1: %2 @ %3)").arg(code, message, stage); }

QString CaptureEventResult::text() const {
    return QString("CaptureResult(success=%1, rawPath=%2, %3x%4)")
        .arg(success ? "true" : "false", rawPath)
        .arg(width)
        .arg(height);
}

QString SessionSnapshot::text() const {
    return QString("SessionSnapshot(dev=%1, state=%2, preview=%3, err=%4)")
        .arg(deviceKey, nameOf(state), preview() ? "true" : "false", error.isEmpty() ? "无" : error);
}
