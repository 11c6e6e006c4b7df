#pragma once

#include <QDateTime>
#include <functional>

// Photos lie in this folder as the camera gave them, also after the booth has taken them over. They go after a month,
// and earlier, the oldest first, when the disk gets full; never on their first day.
void sweepPhotoFolder(const QString &folder, const QDateTime &now, const std::function<qint64()> &bytesFree);
