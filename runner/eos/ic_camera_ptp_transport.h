#pragma once

#include "runner/eos/ic_camera_command_gate.h"

#include <QByteArray>
#include <QObject>
#include <chrono>
#include <memory>

// Codes of the driver itself, which no camera sends.
namespace ICPtpCode {
constexpr quint16 Stale = 0xFFFD;    // the command belongs to a session that is over
constexpr quint16 NoCamera = 0xFFFE; // nothing to send it to
constexpr quint16 NoAnswer = 0xFFFF;
} // namespace ICPtpCode

// One command and its answer under a time limit. The camera must be called on the GUI thread and answers on another,
// late or never.
namespace ICCameraPTPTransport {

struct Result {
    quint16 code = ICPtpCode::NoAnswer;
    QByteArray data;
    bool timedOut = false;
    bool submitted = false; // the camera got the command
    qint64 queueMs = 0;     // until it was handed over
    qint64 exchangeMs = 0;  // from there to the end
};

using Answer = std::function<bool(quint16 code, const QByteArray &data)>; // false: nobody waits for it any more

// Blocks the calling thread, which must not be the GUI thread, for up to twice the limit: once until the command is
// handed over, once until it is answered. `submit` runs on `gui`'s thread.
Result exchange(std::shared_ptr<ICCameraCommandGate> gate, uint64_t epoch, std::chrono::milliseconds limit,
                QObject *gui, std::function<void(Answer)> submit);

} // namespace ICCameraPTPTransport
