#pragma once

#include "platform/app_paths/app_paths.h"

// Blocking work on whole folders: call it in a worker, and on a photo disk in a thread of its own.
namespace storage {

struct Usage {
    qint64 files = 0;                   // bytes below the folder
    qint64 diskTotal = 0, diskFree = 0; // 0: unknown
};
Usage measure(const QString &folder); // without following links

// Throws if nothing can be written into the folder.
void checkWritable(const QString &folder);

// Empties the booth's cache of what nobody uses: a release that waits to be installed stays, and so does what this run
// has put into the temporary folder. Returns the bytes that became free.
qint64 clearCache(const AppPaths &paths);

QString sizeText(qint64 bytes); // "1.5 KB", "150 MB"

} // namespace storage
