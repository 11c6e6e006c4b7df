#pragma once

#include <QImage>
#include <QRectF>

// What a test shot tells of the light. Notes are keys among the texts.
struct SceneAnalysis {
    double ev = 0;               // stops that are missing; negative: too many
    double highlightShare = 0;   // of the middle of the picture, close to white
    QList<QRectF> regions;       // that were measured, as parts of the picture
    int people = 0;              // faces among them
    QString meteringNote;        // how it was measured
    QString colourNote;          // whether it looks warm or cold
    bool greyCardIsGood = false; // a neutral reference was measured
    bool needsRegion = false;    // somebody has to show what to measure
    bool lightIsUneven = false;  // exposure alone can't make all of it right
};

struct MeteringWish {
    bool greyCard = false;
    QList<QRectF> faces = {}; // found in the picture
    QRectF region = {};       // chosen by a person; empty: none
};

// Pure. Throws a Problem when the picture is too small. Takes some milliseconds, whatever the picture's size.
SceneAnalysis analyseScene(const QImage &picture, const MeteringWish &wish);
