#pragma once

#include <QString>

// Keeps what went wrong when the program can do almost nothing any more. One file in the process, like its signals.
namespace crash_file {

// From now on fatal signals and uncaught exceptions leave a line with the call stack, before they end the program.
void open(const QString &path);

void append(const QString &text); // on its way to the disk when this returns
void close();

} // namespace crash_file
