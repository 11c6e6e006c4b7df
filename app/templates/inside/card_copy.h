#pragma once

#include <QImage>

// How large the pictures of templates are at most on cards. Each has a copy of this size on the disk.
constexpr int cardPictureSide = 800;

// The file of such a copy. Empty for what is no picture, or needs none since it is small itself.
QByteArray cardCopy(const QByteArray &picture);
QByteArray cardCopy(const QImage &picture);
