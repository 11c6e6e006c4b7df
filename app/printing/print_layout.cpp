/*
 * Works out in millimetres how large a profile's paper is and where a photo lies on it. Both
 * functions report what they cannot find by an empty optional, not by an exception.
 */
#include "printing/print_layout.h"

#include "base/problem.h"
#include "platform/photo_place/photo_place.h"

// The paper is widened by 0.01 mm on each side, so that a rounding error is not taken for an
// overhang.
bool PrintLayout::photoLeavesPaper() const {
    constexpr double rounding = 0.01;
    return photo && !QRectF(QPointF(), paper).adjusted(-rounding, -rounding, rounding, rounding).contains(*photo);
}

std::optional<QSizeF> paperMm(const PrinterProfile &profile) {
    if (profile.followDriverPaper) {
        if (!profile.driverPaper) return {};
        const QSizeF fed(profile.driverPaper->widthMm, profile.driverPaper->heightMm);
        const int orientation = profile.driverPaper->orientation;
        // With these two values the sides change places: 152 x 102 becomes 102 x 152.
        return orientation == 4 || orientation == 5 ? fed.transposed() : fed;
    }
    constexpr double mmPerInch = 25.4;
    if (isNominalPaper(profile.paperSize)) return nominalPaperInches(profile.paperSize) * mmPerInch;
    // A name without a readable size is an expected case, so its Problem becomes an empty result.
    try {
        return parseDriverPaperName(profile.paperSize) * mmPerInch;
    } catch (const Problem &) {
        return {};
    }
}

PrintLayout layOut(const PrinterProfile &profile, const QSizeF &paper, double aspect) {
    const PhotoLayout layout{.scalePercent = double(profile.scalePercent),
                             .offsetX = double(profile.offsetX),
                             .offsetY = double(profile.offsetY),
                             .marginLeft = double(profile.marginLeft),
                             .marginRight = double(profile.marginRight),
                             .marginTop = double(profile.marginTop),
                             .marginBottom = double(profile.marginBottom),
                             .autoRotate = profile.autoRotate};
    const auto printable = printableArea(paper, layout);
    if (!printable) return {paper, {}, {}, false};
    // An aspect of 1.5 is passed as a photo of 1.5 x 1. Without one, the photo takes the shape of
    // the printable area.
    const auto place = placePhoto(paper, aspect > 0 ? QSizeF(aspect, 1) : printable->size(), layout);
    return {paper, *printable, place->area, place->turned};
}
