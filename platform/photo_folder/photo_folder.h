#pragma once

#include <QDateTime>
#include <chrono>
#include <functional>

// Where photos lie as the cameras gave them, also after the booth has taken them over.
QString photoFolder(const QString &dataFolder);

// The file's path. Where the disk takes none, it lies in memory, for whoever reads and removes it. Throws a Problem
// with this code when it could not be written at all.
inline constexpr const char *photoNotSaved = "PHOTO_NOT_SAVED";
QString savePhoto(const QString &folder, const QString &name, const QByteArray &photo);
bool liesInMemory(const QString &path);

// They go after a month, and earlier, the oldest first, when the disk gets full; never on their first day. For photos
// of this run that is told by the steady clock: the network may set the other one right by years.
void sweepPhotoFolder(const QString &folder, const QDateTime &now, const std::function<qint64()> &bytesFree,
                      std::chrono::steady_clock::time_point steadyNow = std::chrono::steady_clock::now());
void sweepPhotosInWorker(const QString &folder);
