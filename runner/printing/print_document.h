#pragma once

#include "runner/printing/print_error.h"

#include <QRectF>
#include <QSizeF>
#include <QString>

// How a photo lies on its paper. Lengths are millimetres.
struct PhotoLayout {
    double scalePercent = 100;       // of the largest size that fits between the margins
    double offsetX = 0, offsetY = 0; // to the right, and down
    double marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;
    bool autoRotate = false; // turn a photo that lies across the paper
};

// The place of a photo on a page, in points from the lower left corner.
struct PhotoPlace {
    QRectF area;
    bool turned = false; // a quarter turn clockwise
};
PhotoPlace placePhoto(const QSizeF &page, const QSizeF &photo, const PhotoLayout &layout);

// The paper as the printer feeds it, in points. Landscape pages are read with the paper turned.
struct PrintPaper {
    QString name;
    QSizeF size;
    bool landscape = false;
    bool operator==(const PrintPaper &) const = default;
};

// Makes a PDF of one page from a photo file. Blocks; throws PrintError.
QByteArray makePrintDocument(const QString &photo, const PrintPaper &paper, const PhotoLayout &layout);
