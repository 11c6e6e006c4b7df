#pragma once

#include <QString>

// One line for everything that happens to the window, kept in a small file of its own: what went wrong in front of
// guests can be read afterwards.
class WindowTrace {
public:
    explicit WindowTrace(const QString &home);

    void write(const QString &text);

private:
    QString file_; // empty without a home folder: then nothing is written or printed
};
