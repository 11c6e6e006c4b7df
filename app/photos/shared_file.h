#pragma once

#include <QByteArray>
#include <QString>

// The booth's own copies of a photo are one file under several names, where one disk holds them: a wedding of 800
// photos would take 58 GB otherwise. Only for files that are replaced as a whole, never changed. Blocking.

void shareFile(const QString &from, const QString &to); // copies it otherwise; throws if that fails, too

// Whether it has another name: then removing this one gives no room.
bool isShared(const QString &path);

QByteArray readPhoto(const QString &path); // throws if there is nothing to read
