#include "cameras/core/camera_types.h"

#include <QRandomGenerator>
#include <array>
#include <chrono>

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

QString newRequestId() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return "req-" + QString::number(std::chrono::duration_cast<std::chrono::microseconds>(now).count(), 36) + "-" +
           QString::number(QRandomGenerator::global()->generate(), 36);
}

CameraError::CameraError(QString code, ErrorKind category, QString stage, bool recoverable, const QString &message)
    : std::runtime_error(message.toStdString()), code(std::move(code)), category(category), stage(std::move(stage)),
      recoverable(recoverable) {}
