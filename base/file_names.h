#pragma once

#include <QString>

// Names that come from people, phones, servers and cameras, on their way to the disk.

// A file name that every file system takes, as close to the wish as possible: no separators, control characters or
// leading dots, at most 120 bytes with its ending kept. `fallback` if nothing is left.
QString safeFileName(const QString &wish, const QString &fallback);

// Whether a name can be used as it is: one path element that is neither "." nor "..".
bool isPlainFileName(const QString &name);
