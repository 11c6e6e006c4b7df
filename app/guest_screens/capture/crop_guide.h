#pragma once

#include "templates/template.h"

#include <QRectF>
#include <QtQml/qqmlregistration.h>

// Which part of the camera's picture the print will show. One photo may lie in several slots of different shapes.
struct CropGuide {
    Q_GADGET
    QML_VALUE_TYPE(cropGuide)
    Q_PROPERTY(int count READ count)

public:
    QList<double> slotRatios; // width / height, each once
    int quarterTurns = 0;     // from the live picture to the photo
    double photoAspect = 0;   // width / height; 0: as the live picture

    int count() const { return int(slotRatios.size()); }

    // One for each ratio, where `picture` is the place of the whole live picture.
    Q_INVOKABLE QList<QRectF> outlines(const QRectF &picture) const;
    Q_INVOKABLE bool isCutOff(const QRectF &picture, const QSizeF &view) const; // some outline leaves the view

    bool operator==(const CropGuide &) const = default;
};

// Of the visible slots that show this photo.
QList<double> slotRatios(const Template &design, int slot);
