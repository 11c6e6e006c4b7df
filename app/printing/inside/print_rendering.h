#pragma once

#include "printing/printer_profile.h"

#include <QRect>

// Turns and aligns a picture for printers that don't do it themselves. What can't be read comes back as it was: a print
// that lies a little off is better than none.
QByteArray preparePrintImage(const QByteArray &image, const PrinterProfile &profile, bool turnToFit);

// Where the picture lies on the canvas that stands for the paper.
struct PrintAlignment {
    QSize canvas;
    QRect content;
};
PrintAlignment alignOnPaper(const QSize &image, const PrinterProfile &profile);
