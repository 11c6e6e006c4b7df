#pragma once

#include "cameras/core/camera_types.h"

#include <QElapsedTimer>
#include <exception>

// One "[CAM] ..." line for every step of every camera command, so that a shot can be followed through the log.
struct OpLogContext {
    QString requestId, deviceKey, connectionId; // empty: none
    std::optional<int> epoch;
    QString driver, command;
    QString text() const;
};

void writeOpLine(const OpLogContext &context, std::optional<camera::CommandKind> kind, const QString &result,
                 const QString &duration = {}, const QString &extra = {});

// Writes the "start" line, then one line for the end.
class OpTimer {
public:
    OpTimer(OpLogContext context, std::optional<camera::CommandKind> kind);
    void ok(const QString &extra = {}) const;
    void failed(const std::exception_ptr &error) const;

private:
    OpLogContext context_;
    std::optional<camera::CommandKind> kind_;
    QElapsedTimer elapsed_;
};

QString driverToken(const QString &driver); // "canondaemon", "uvc" ...

QString shortCode(const std::exception_ptr &error);
QString shortMessage(const std::exception_ptr &error); // one line of at most 120 characters

// The code of a camera's refusal because it or another program is at work. A moment later it may accept.
inline constexpr const char *deviceBusy = "DEVICE_BUSY";

// Turns any failure of a camera command into one with a code, a kind and a message.
CameraError classify(const std::exception_ptr &error, const QString &stage);
