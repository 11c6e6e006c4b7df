#pragma once

#include <QRectF>
#include <optional>

// How a photo lies on its paper. Lengths are millimetres.
struct PhotoLayout {
    double scalePercent = 100;       // of the largest size that fits between the margins
    double offsetX = 0, offsetY = 0; // to the right, and down
    double marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;
    bool autoRotate = false; // turn a photo that lies across what the margins leave
};

// Where it lies, in millimetres from the upper left corner of the page as it is read.
struct PhotoOnPage {
    QRectF area;
    bool turned = false; // a quarter turn clockwise
};

// What the margins leave of a page; nothing if that is too little to print on.
std::optional<QRectF> printableArea(const QSizeF &page, const PhotoLayout &layout);

// The one rule for it: the drawing that the operator sees and the sheet that comes out follow it. Only the proportions
// of `photo` count. Nothing if there is no room for it.
std::optional<PhotoOnPage> placePhoto(const QSizeF &page, const QSizeF &photo, const PhotoLayout &layout);
