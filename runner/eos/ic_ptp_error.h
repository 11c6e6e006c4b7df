#pragma once

#include <QString>
#include <stdexcept>

// A failure with the message that the operator reads.
struct ICPtpError : std::runtime_error {
    ICPtpError(int code, const QString &message) : std::runtime_error(message.toStdString()), code(code) {}
    int code;
};

// The session ended, or something newer took the place of what was asked for.
struct ICCancelled : std::runtime_error {
    ICCancelled() : std::runtime_error("相机会话已变化，操作已取消") {}
};
