#pragma once

#include <QImage>
#include <QRectF>

// Where faces are, as parts of the picture, so that a camera's exposure can be measured on them. Blocking. Nothing when
// there are none, and when the retouch library is missing.
QList<QRectF> detectMeteringFaces(const QImage &picture);

// A part of a picture that lies within it.
bool isPartOfPicture(const QRectF &part);
