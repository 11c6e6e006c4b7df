#pragma once

#include "platform/photo_place/photo_place.h"
#include "runner/printing/print_error.h"

#include <QSizeF>
#include <QString>

// The paper as the printer feeds it, in points. Landscape pages are read with the paper turned.
struct PrintPaper {
    QString name;
    QSizeF size;
    bool landscape = false;
    bool operator==(const PrintPaper &) const = default;
};

// Makes a PDF of one page from a photo file. Blocks; throws PrintError.
QByteArray makePrintDocument(const QString &photo, const PrintPaper &paper, const PhotoLayout &layout);
