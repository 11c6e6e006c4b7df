#pragma once

#include "printing/printer_profile.h"

#include <QRectF>

// How a photo will lie on its paper, for people to look at; it is the rule by which it prints. Millimetres from the
// upper left corner of the page as it is read.
struct PrintLayout {
    QSizeF paper;
    QRectF printable;            // between the margins
    std::optional<QRectF> photo; // none if the margins leave no room
    bool turned = false;         // the photo, a quarter turn clockwise

    bool marginsFit() const { return photo.has_value(); }
    bool photoLeavesPaper() const;
};

// The paper on which a profile prints; nothing if its driver has not told it, or its name says nothing.
std::optional<QSizeF> paperMm(const PrinterProfile &profile);

// `aspect` is the photo's width divided by its height; 0: as the printable area.
PrintLayout layOut(const PrinterProfile &profile, const QSizeF &paper, double aspect);
