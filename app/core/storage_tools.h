#pragma once

#include <QString>

// Blocking work on whole folders: call it in a worker, and on a photo disk in a thread of its own.
namespace storage {

struct Usage {
    qint64 files = 0;                   // bytes below the folder
    qint64 diskTotal = 0, diskFree = 0; // 0: unknown
};
Usage measure(const QString &folder); // without following links

// Throws if nothing can be written into the folder.
void checkWritable(const QString &folder);

// Empties the folder of what nobody uses: other folders than `temporary`, and in that one what was there before the
// program started. Returns the bytes that became free.
qint64 clearCache(const QString &folder, const QString &temporary);

QString sizeText(qint64 bytes); // "1.5 KB", "150 MB"

} // namespace storage
