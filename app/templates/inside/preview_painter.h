#pragma once

#include "templates/template.h"

#include <QImage>
#include <QMap>

class QPainter;

// How a screen shows what it can't show like the print: texts that would be too small, photos that are yet to come.
struct PreviewLook {
    bool samplePhotos = false;                                   // friendlier places for a shop window
    double textScale = 0.5;                                      // pixels for each unit of a text's size …
    double smallestText = 8, largestText = 14, unsizedText = 10; // … within these limits
    int textLines = 3;
    bool ownFonts = false; // the texts' own ones, not the booth's
};

// One element, unturned, in its box. An opaque picture has no alpha channel.
void drawPreviewElement(QPainter &painter, const TemplateElement &element, const QRectF &box, const QImage &picture,
                        const PreviewLook &look);

// What a template looks like on a screen of any size: its elements lie where the print has them, but photos are
// numbered places, codes are samples, and texts and icons keep a readable size.
struct TemplatePainting {
    const Template &design;
    QMap<QString, QImage> pictures; // by the name that elements have for them
    PreviewLook look = {};

    void draw(QPainter &painter, const QRectF &canvas) const;
};
