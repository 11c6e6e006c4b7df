#pragma once

#include <QByteArrayView>
#include <functional>

// Walks the segments before the picture data and stops where the file is damaged or `visit` gives false.
void forEachJpegSegment(QByteArrayView jpeg, const std::function<bool(quint8 marker, QByteArrayView payload)> &visit);
