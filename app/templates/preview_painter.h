#pragma once

#include "templates/template.h"

#include <QImage>
#include <QMap>

class QPainter;

// What a template looks like on a screen of any size: its elements lie where the print has them, but photos are
// numbered places, codes are samples, and texts and icons keep a readable size.
struct TemplatePainting {
    const Template &design;
    QMap<int, QImage> pictures; // by the element's position; an opaque one has no alpha channel
    bool samplePhotos = false;  // friendlier places for a shop window

    void draw(QPainter &painter, const QRectF &canvas) const;
};
