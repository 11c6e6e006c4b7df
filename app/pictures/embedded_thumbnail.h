#pragma once

#include <QImage>

// The small picture that cameras and phones write into each photo: for grids of a card that is full of them, since
// reading whole photos from it would take minutes. Null where there is none. Blocking, but reads little.
QImage embeddedThumbnail(const QString &photo);
