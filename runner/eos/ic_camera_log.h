#pragma once

#include "platform/serial_queue/serial_queue.h"

#include <QString>

// What the cameras did, for whoever has to find out later: one file that survives restarts and stays small. Any thread.
class ICCameraLog {
public:
    explicit ICCameraLog(QString path);

    // One line with its time, and on standard output.
    void write(const QString &message, quint64 epoch);

    // Only on standard output.
    static void console(const QString &message);

private:
    void append(const QByteArray &line) const;

    const QString path_;
    const QString run_; // tells the lines of one program run from another's
    SerialQueue disk_;  // a slow disk must not hold up a camera
};
