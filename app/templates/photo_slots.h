#pragma once

#include <QImage>
#include <QList>
#include <QRectF>

// A designed picture in which photos shall appear: its openings are transparent, or flat in black, grey or white.
// All of it is long work for a worker.

// Upright and in the format that the functions below want. Throws with a message for the operator.
QImage decodeDesign(const QByteArray &picture);

// The openings as fractions of the picture, at most 32, in reading order.
QList<QRectF> findOpenings(const QImage &picture);

// An opening with what a photo below it needs around: as far as the picture lets it shine through, such as under a soft
// shadow, and a little further, so that no light line shows between them however they are rounded.
QRectF withHiddenEdge(const QImage &picture, const QRectF &opening);

struct CutOut {
    int tolerance = 40;    // how far the colours of an opening may lie apart
    int inset = 0;         // pixels that stay at each side of a region
    bool wholeBox = false; // clears everything in it, photos and ornaments too
    bool operator==(const CutOut &) const = default;
};

// Makes the openings in these regions transparent. Throws with a message for the operator, and names none that it
// can't find.
QImage cutOutOpenings(QImage picture, const QList<QRectF> &regions, const CutOut &how = {});
