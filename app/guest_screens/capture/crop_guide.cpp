/*
 * Works out which part of the live picture the slots of a template will keep. slotRatios() gathers
 * the shapes of the slots for one photo; a CropGuide turns such ratios into centred outlines on
 * the picture, and isCutOff() tests these against the view.
 */
#include "guest_screens/capture/crop_guide.h"

#include "templates/canvas_geometry.h"

QList<double> slotRatios(const Template &design, int slot) {
    const QSize canvas = canvasPixelSize(design);
    // Ratios come from whole pixels, at least 2 a side: on a canvas of 1200 x 1800, 0.5 by 0.25
    // gives 600 / 450 = 1.333. std::clamp needs a canvas side of 2 or more.
    const auto pixels = [](double part, int whole) { return std::clamp(int(std::lround(part * whole)), 2, whole); };
    QList<double> ratios;
    for (const TemplateElement &element : design.elements) {
        if (element.type != ElementType::Photo || slotIndexOf(element) != slot) continue;
        if (!element.visible || element.opacity <= 0 || element.w <= 0 || element.h <= 0) continue;
        const double ratio = double(pixels(element.w, canvas.width())) / pixels(element.h, canvas.height());
        // Rounding may part equal shapes a little: 600 / 450 and 601 / 451 differ by 0.0007 and
        // count as one.
        const auto isSame = [ratio](double known) { return std::abs(known - ratio) < 0.001; };
        if (std::none_of(ratios.begin(), ratios.end(), isSame)) ratios << ratio;
    }
    return ratios;
}

QList<QRectF> CropGuide::outlines(const QRectF &picture) const {
    QList<QRectF> outlines;
    if (picture.isEmpty()) return outlines;
    const bool isTurned = quarterTurns % 2;
    const double shown = picture.width() / picture.height();
    const double aspect = photoAspect > 0 ? photoAspect : isTurned ? 1 / shown : shown;
    for (const double ratio : slotRatios) {
        // One side stays whole: a photo of 1.5 in a slot of 1 keeps 0.667 of its width and its
        // full height. After an odd number of quarter turns the photo's width lies along the
        // picture's height, hence the swap.
        QSizeF kept(std::min(1.0, ratio / aspect), std::min(1.0, aspect / ratio)); // as parts of the photo
        if (isTurned) kept.transpose();
        QRectF outline({}, QSizeF(kept.width() * picture.width(), kept.height() * picture.height()));
        outline.moveCenter(picture.center());
        outlines << outline;
    }
    return outlines;
}

bool CropGuide::isCutOff(const QRectF &picture, const QSizeF &view) const {
    // Half a unit of slack at each edge, so that rounding doesn't pass for a cut.
    const QRectF seen = QRectF({}, view).adjusted(-0.5, -0.5, 0.5, 0.5);
    const QList<QRectF> all = outlines(picture);
    return std::any_of(all.begin(), all.end(), [&](const QRectF &outline) { return !seen.contains(outline); });
}
