#pragma once

#include <QDateTime>
#include <functional>

// Where photos lie as the cameras gave them, also after the booth has taken them over.
QString photoFolder(const QString &dataFolder);

// The file's path. Throws a Problem when it could not be written.
QString savePhoto(const QString &folder, const QString &name, const QByteArray &photo);

// They go after a month, and earlier, the oldest first, when the disk gets full; never on their first day.
void sweepPhotoFolder(const QString &folder, const QDateTime &now, const std::function<qint64()> &bytesFree);
void sweepPhotosInWorker(const QString &folder);
