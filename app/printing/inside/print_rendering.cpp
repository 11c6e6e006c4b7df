/*
 * Turns a picture and lays it on a white canvas in the paper's proportions, so that scale and
 * offsets are already in the pixels. The alignment is reckoned from the turned picture, so turning
 * comes first. The bytes come back untouched where nothing has to change, or where decoding or
 * saving fails.
 */
#include "printing/inside/print_rendering.h"

#include "base/problem.h"
#include "pictures/photo_codec.h"

#include <QBuffer>
#include <QPainter>
#include <cmath>

namespace {

int rounded(double value) { return int(std::lround(value)); }

} // namespace

PrintAlignment alignOnPaper(const QSize &image, const PrinterProfile &profile) {
    const QSizeF paper = printedPaperInches(profile.paperSize, profile.paperOfDriver());
    const int width = image.width();
    // The canvas keeps the picture's width and takes its height from the paper. On paper of 4 by 6
    // inches, 1200x1800 pixels at 90 percent become 1080x1620 at (60, 90); an offsetX of 1 mm adds
    // about 11.8 pixels, which makes 72.
    const QSize canvas(width, std::max(1, rounded(width * paper.height() / paper.width())));
    // A picture too high for the canvas is shrunk to fit; a lower one isn't enlarged. The
    // profile's percentage comes on top.
    const double fit = std::min(1.0, double(canvas.height()) / image.height()) * profile.scalePercent / 100;
    const QSize size(std::max(1, rounded(width * fit)), std::max(1, rounded(image.height() * fit)));
    const double pixelsPerMm = width / (paper.width() * 25.4);
    return {canvas, QRect(QPoint(rounded((canvas.width() - size.width()) / 2.0 + profile.offsetX * pixelsPerMm),
                                 rounded((canvas.height() - size.height()) / 2.0 + profile.offsetY * pixelsPerMm)),
                          size)};
}

QByteArray preparePrintImage(const QByteArray &bytes, const PrinterProfile &profile, bool turnToFit) {
    const bool aligned = profile.scalePercent == 100 && profile.offsetX == 0 && profile.offsetY == 0;
    if (aligned && !turnToFit) return bytes;
    QImage image;
    try {
        image = decodePhoto(bytes);
    } catch (const Problem &) {
        return bytes;
    }
    const bool turn =
        turnToFit && needsRotation(image.size(), printedPaperInches(profile.paperSize, profile.paperOfDriver()));
    if (aligned && !turn) return bytes;
    if (turn) image = image.transformed(QTransform().rotate(90));
    if (!aligned) {
        const PrintAlignment place = alignOnPaper(image.size(), profile);
        QImage canvas(place.canvas, QImage::Format_RGB32);
        canvas.fill(Qt::white);
        const QImage scaled = image.scaled(place.content.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        // The painter is a temporary, so it has let go of the canvas before the next line shares
        // it.
        QPainter(&canvas).drawImage(place.content.topLeft(), scaled);
        image = canvas;
    }
    QByteArray prepared;
    QBuffer output(&prepared);
    output.open(QIODevice::WriteOnly);
    return image.save(&output, "PNG") ? prepared : bytes;
}
