#pragma once

#include <QImage>

// Phones' photos: HEIC, and AVIF, which is built the same way. Qt has no reader for them. Upright as they come. Both
// readers throw when the file is damaged.

bool isHeif(const QByteArray &file);

QSize heifSize(const QByteArray &photo); // from the header only

struct HeifPicture {
    QImage pixels;     // RGB32, or ARGB32 where it is transparent
    QByteArray colour; // the profile that tells how its colours are meant; often none
};
HeifPicture decodeHeif(const QByteArray &photo);
QImage heifThumbnail(const QString &path); // the small picture inside; reads only that
