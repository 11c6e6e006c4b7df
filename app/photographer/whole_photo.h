#pragma once

#include <QByteArray>
#include <QString>

// The code of the Problem with a photo that hasn't come to its end yet, or never will.
inline const QString incompletePhoto = QStringLiteral("incomplete_photo");

// Throws unless the photo can be read down to its last row. Its length proves nothing: programs that copy may give a
// file its full length first. Blocking.
void checkWhole(const QByteArray &photo);

// The same for a photo that a person exports from a retouching program: the text says how.
void checkExported(const QByteArray &photo);

// The file's content, as long as it is whole.
QByteArray readWholePhoto(const QString &path);

// HEIC and WebP as JPEG: neither the engine nor all retouching programs and phones can read them.
QByteArray readableEverywhere(const QByteArray &photo);
