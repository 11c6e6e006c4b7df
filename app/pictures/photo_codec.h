#pragma once

#include <QImage>

// Photos of any format that the booth reads: JPEG, PNG, WebP, phones' HEIC and more. They always come upright and in
// the colours of a screen (sRGB), so nobody behind needs to know how a camera held or coloured them. All but
// the first two throw a Problem. Blocking: whole photos belong into a worker.

// "jpeg", "png", "heic" and so on, from its first bytes; empty for what is no photo. Drawings such as SVG are none:
// they may name any picture on this machine, which would then be printed.
QByteArray photoFormat(const QByteArray &photo);

// ".jpg", ".heic" and so on, by the same: phones call their HEIC photos .JPG at times.
QString photoExtension(const QByteArray &photo);

// From the header only.
QSize photoSize(const QByteArray &photo);

// Shrunk until the longer side has `longSide` pixels; 0 keeps the size; nothing is enlarged. Transparent pictures come
// premultiplied, all others as RGB32.
QImage decodePhoto(const QByteArray &photo, int longSide = 0);

// The photo itself if it is a JPEG already, else one of the same quality: the engine reads little else.
QByteArray asJpeg(const QByteArray &photo);
