#pragma once

#include "platform/photo_place/photo_place.h"
#include "runner/printing/print_error.h"

#include <QMarginsF>
#include <QSizeF>
#include <QString>

// The paper as the printer feeds it, in points. Landscape pages are read with the paper turned.
struct PrintPaper {
    QString name;
    QSizeF size; // of the driver's page
    bool landscape = false;
    QMarginsF beside; // what that page has beside the sheet that comes out
    bool operator==(const PrintPaper &) const = default;

    QSizeF sheet() const { return size.shrunkBy(beside); }
};

// Makes a PDF of one page from a photo file. Blocks; throws PrintError.
QByteArray makePrintDocument(const QString &photo, const PrintPaper &paper, const PhotoLayout &layout);
