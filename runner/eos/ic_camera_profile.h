#pragma once

#include "platform/ptp_usb/ptp_container.h"

#include <QList>
#include <QSet>
#include <QString>
#include <optional>

// What is known about a camera's model.
struct ICCameraCompatibilityProfile {
    QString id;
    int version = 1;
    QString evidence;
    double firstFrameBudget = 3;      // seconds from switching live view on to its first frame
    double frameInterval = 0.04;      // seconds between two pulls, after a frame: a slower pace would miss some
    double emptyFrameInterval = 0.04; // and after an answer without one

    static ICCameraCompatibilityProfile resolve(const QString &name, std::optional<int> productId);
    QString diagnostic() const;
};

namespace ICCameraPreviewPolicy {

bool isMirrorless(const QString &name, std::optional<int> productId);

// Other cameras are left to the application's own drivers.
bool shouldUseCanonEosProtocol(const QString &name);

// The value of the live-view output that reaches the computer, by what the camera offers.
std::optional<quint32> pcOutput(const QList<quint32> &options);

} // namespace ICCameraPreviewPolicy

namespace ICCameraDeviceInfo {

// Nothing when the answer was cut short.
std::optional<QSet<quint16>> operations(const QByteArray &deviceInfo);

} // namespace ICCameraDeviceInfo
