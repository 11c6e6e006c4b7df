#pragma once

#include "templates/template.h"

#include <QRectF>

// Where a designed picture and its openings come to lie on a canvas. Aspects are width / height.

// The size, in fractions of the canvas, at which a picture is seen whole.
QSizeF containFit(double canvasAspect, double pictureAspect);

// Turns the paper as the picture lies. A square one leaves it.
Template turnedLike(const Template &design, double pictureAspect);

// The photo slot behind a region of a picture; nothing if the picture's element doesn't show that region.
std::optional<TemplateElement> slotBehind(const TemplateElement &picture, const QRectF &region, double canvasAspect,
                                          double pictureAspect);

struct SlotChange {
    QList<QRectF> regions;  // of the picture
    bool replaceOld = true; // or add to the slots that there are
    bool isCutOut = false;  // the photos lie below the picture then
    double canvasAspect = 1, pictureAspect = 1;
    QList<QRectF> wideRegions = {}; // the same with their hidden edges, for photos below the picture
};

// The elements with a slot at each region of `picture`. Throws if none of the regions can be seen.
QList<TemplateElement> withSlots(const QList<TemplateElement> &elements, const TemplateElement &picture,
                                 const SlotChange &change);
