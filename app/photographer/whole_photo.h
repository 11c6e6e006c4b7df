#pragma once

#include <QByteArray>
#include <QString>

// The code of the Problem with a photo that hasn't come to its end yet, or never will.
inline const QString incompletePhoto = QStringLiteral("incomplete_photo");

// Throws unless the photo can be read down to its last row. Its length proves nothing: programs that copy may give a
// file its full length first. Blocking.
void checkWhole(const QByteArray &photo);

// The file's content, as long as it is whole.
QByteArray readWholePhoto(const QString &path);

// A phone's HEIC as JPEG: neither engine and retouching programs nor all who look at the album can read it.
QByteArray readableEverywhere(const QByteArray &photo);
