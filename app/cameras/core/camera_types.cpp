#include "cameras/core/camera_types.h"

#include <QRandomGenerator>
#include <algorithm>
#include <array>
#include <chrono>

using namespace camera;

namespace camera {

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

const CameraDescriptor *findCamera(const CameraList &cameras, const QString &id) {
    const auto found = std::ranges::find(cameras, id, &CameraDescriptor::id);
    return found == cameras.end() ? nullptr : &*found;
}

QString bodyOf(const QString &manufacturer, const QString &serialNumber, const QString &usbPort) {
    const QString number = serialNumber.trimmed().toLower();
    if (!number.isEmpty()) return manufacturer.section(' ', 0, 0, QString::SectionSkipEmpty).toLower() + ' ' + number;
    return usbPort.isEmpty() ? QString() : "usb " + usbPort;
}

CameraDevice::CameraDevice(CameraDescriptor descriptor) : descriptor_(std::move(descriptor)) {}

void CameraDevice::setDescriptor(const CameraDescriptor &descriptor) {
    if (descriptor_ == descriptor) return;
    descriptor_ = descriptor;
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

CameraError::CameraError(const QString &code, ErrorKind category, QString stage, bool recoverable, const QString &text,
                         const QString &reason)
    : Problem(text, code, reason), category(category), stage(std::move(stage)), recoverable(recoverable) {}
