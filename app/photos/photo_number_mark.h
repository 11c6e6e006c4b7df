#pragma once

#include "photos/photo_number.h"

// A finished print carries its number inside the JPEG file, so that it keeps it when it comes back for a reprint.

// Nothing if the bytes carry none, whatever else is wrong with them.
std::optional<PhotoNumber> readPhotoNumber(const QByteArray &jpeg);

// Throws if the picture is no JPEG or already belongs to another number.
QByteArray embedPhotoNumber(const PhotoNumber &number, const QByteArray &jpeg);

// For a print that becomes a photo in another one: its number stays with the first.
QByteArray withoutPhotoNumber(const QByteArray &picture);
