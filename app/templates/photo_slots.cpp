/*
 * Finds the photo openings of a designed picture and makes marked regions transparent.
 * findOpenings() searches a shrunken copy for closed areas of one colour, measures each again in
 * the full picture, drops doubles and returns fractions in reading order. cutOutOpenings() turns
 * such fractions back into pixels, then clears either the whole box or only the area of its ground
 * colour near the middle. withHiddenEdge() widens an opening to where the design covers it. Rows
 * are read as QRgb, so pictures need the 32-bit format that decodeDesign() makes.
 */
#include "templates/photo_slots.h"

#include "base/problem.h"
#include "pictures/photo_codec.h"
#include "templates/inside/pixel_areas.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Limits both what a search returns and what a cut-out accepts. The message in cutOutOpenings()
// names the number as well.
constexpr int mostOpenings = 32;

// The colour is kept with the box because refined() searches the full picture for the same colour
// again.
struct Opening {
    QRect box;
    AreaColour colour; // by which it was found
};

// The shared area divided by the area that both cover together: 0 for boxes apart, 1 for equal
// ones. Two boxes of 100×100 that lie 10 pixels apart sideways share 9000 of 11000, about 0.82,
// and count as one opening; at 15 pixels it is 8500 of 11500, about 0.74, and they are two.
double overlap(const QRect &a, const QRect &b) {
    const QRect both = a & b;
    const double shared = double(both.width()) * both.height();
    const double all = double(a.width()) * a.height() + double(b.width()) * b.height() - shared;
    return both.isEmpty() || all < 1 ? 0 : shared / all;
}

// The first find wins, so the order of coloursToTry() decides which colour an opening keeps.
void addUnlessKnown(QList<Opening> &openings, const Opening &opening) {
    const bool known = std::any_of(openings.begin(), openings.end(),
                                   [&](const Opening &other) { return overlap(other.box, opening.box) > 0.75; });
    if (!known) openings << opening;
}

int levelOf(QRgb pixel) { return int(std::lround((qRed(pixel) + qGreen(pixel) + qBlue(pixel)) / 3.0)); }

bool isNeutral(QRgb pixel) {
    const auto [low, high] = std::minmax({qRed(pixel), qGreen(pixel), qBlue(pixel)});
    return qAlpha(pixel) >= 240 && high - low <= 24;
}

// The greys that fill much of the picture. Light ones are searched for in any case.
QList<int> dominantGreys(const QImage &picture) {
    // Levels from 205 up are left to the fixed light ranges in coloursToTry().
    constexpr int light = 205, most = 8;
    std::array<qint64, 256> counts{};
    for (int y = 0; y < picture.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
        for (int x = 0; x < picture.width(); ++x)
            if (isNeutral(row[x])) ++counts[size_t(levelOf(row[x]))];
    }
    // Sums 25 neighbouring levels, so that a grey spread by noise or compression counts as one.
    const auto sumAround = [&](int level) {
        qint64 sum = 0;
        for (int i = std::max(level - 12, 0); i <= std::min(level + 12, 255); ++i)
            sum += counts[size_t(i)];
        return sum;
    };
    QList<int> greys;
    for (int round = 0; round < most; ++round) {
        int best = 0;
        qint64 largest = -1;
        for (int level = 0; level < light; ++level)
            if (const qint64 sum = sumAround(level); sum > largest) {
                largest = sum;
                best = level;
            }
        // A grey must fill 1.2 % of the picture, the least size that isOpening() accepts too: 5760
        // pixels of 800×600.
        if (double(largest) < 0.012 * picture.width() * picture.height()) break;
        int peak = best;
        for (int i = std::max(best - 12, 0); i <= std::min(best + 12, 255); ++i)
            if (counts[size_t(i)] > counts[size_t(peak)]) peak = i;
        // The window around a best level of 204 reaches up to 216, so its peak may be a light one.
        // That isn't listed, but its levels are still wiped below.
        if (peak < light) greys << peak;
        // Wiping 32 levels to each side keeps the next round from finding the flanks of the same
        // grey again. The end of the range is exclusive, hence the 1.
        std::fill(counts.begin() + std::max(peak - 32, 0), counts.begin() + std::min(peak + 32, 255) + 1, 0);
    }
    return greys;
}

QList<AreaColour> coloursToTry(const QImage &picture) {
    // From strict to loose: a clean white is found by the narrow range first, and the wider ones
    // add only what it missed.
    QList<AreaColour> colours{{.transparent = true},
                              {.lowest = 245, .spread = 12},
                              {.lowest = 225, .spread = 30},
                              {.lowest = 205, .spread = 35}};
    for (const int grey : dominantGreys(picture))
        colours << AreaColour{.lowest = std::max(grey - 20, 0), .highest = std::min(grey + 20, 255), .spread = 24};
    return colours;
}

// Closed, of a sensible size and shape, and filled.
bool isOpening(const PixelAreas::Area &area, QSize picture) {
    const QRect &box = area.box;
    const double all = double(picture.width()) * picture.height(), size = double(box.width()) * box.height();
    const double shape = double(box.width()) / box.height();
    const bool touchesEdge =
        box.left() == 0 || box.top() == 0 || box.right() == picture.width() - 1 || box.bottom() == picture.height() - 1;
    // An area that reaches the picture's edge is background. The box must hold 1.2 to 90 % of the
    // picture and be 85 % filled, which a full ellipse, with about 79 %, doesn't reach.
    return !touchesEdge && size >= 0.012 * all && size <= 0.9 * all && box.width() >= 0.08 * picture.width() &&
           box.height() >= 0.04 * picture.height() && shape >= 0.15 && shape <= 6 && double(area.pixels) >= 0.85 * size;
}

// Exactly, in the full picture.
QRect refined(const QImage &picture, const Opening &opening, double scaleX, double scaleY) {
    // A pixel of the small picture stands for several here, so the window gets three of them and 2
    // more as margin. With a scale of 3 that is 11 pixels, and a left side at 100 starts the
    // window at 289.
    const int margin = int(std::ceil(3 * std::max(scaleX, scaleY))) + 2;
    const QRect &box = opening.box;
    const QRect window =
        QRect(QPoint(int(std::floor(box.left() * scaleX)) - margin, int(std::floor(box.top() * scaleY)) - margin),
              QPoint(int(std::ceil((box.right() + 1) * scaleX)) + margin - 1,
                     int(std::ceil((box.bottom() + 1) * scaleY)) + margin - 1)) &
        picture.rect();
    const PixelAreas areas(picture, window, opening.colour);
    // The margin may let in other areas of the same colour, so the one nearest to the middle is
    // taken. A null box tells findOpenings() to drop the opening.
    const int middle = areas.nearestToMiddle();
    if (middle < 0) return {};
    const PixelAreas::Area &area = areas.area(middle);
    const bool isFilled = double(area.pixels) >= 0.8 * area.box.width() * area.box.height();
    return isFilled ? area.box : QRect();
}

// Row by row, as people number them.
QList<QRect> inReadingOrder(QList<QRect> boxes) {
    std::sort(boxes.begin(), boxes.end(), [](const QRect &a, const QRect &b) { return a.top() < b.top(); });
    QList<QList<QRect>> rows;
    for (const QRect &box : boxes) {
        // A box joins a row if it shares at least 60 % of the lower height with the row's first
        // box and their tops differ by less than 35 % of it. With heights of 100, tops at 0 and 30
        // are one row, tops at 0 and 40 are two. Comparing with the first box keeps a staircase of
        // boxes from growing into one row.
        const auto row = std::find_if(rows.begin(), rows.end(), [&](const QList<QRect> &row) {
            const QRect &first = row.first();
            const int lower = std::min(box.height(), first.height());
            const int shared = std::min(box.bottom(), first.bottom()) - std::max(box.top(), first.top()) + 1;
            return shared >= 0.6 * lower && std::abs(box.top() - first.top()) < 0.35 * lower;
        });
        if (row == rows.end())
            rows << QList{box};
        else
            *row << box;
    }
    QList<QRect> ordered;
    for (QList<QRect> &row : rows) {
        std::sort(row.begin(), row.end(), [](const QRect &a, const QRect &b) { return a.left() < b.left(); });
        ordered << row;
    }
    return ordered;
}

// Turns fractions into a pixel box, moved inwards by the inset at each side. From 0.1 to 0.5 of
// 1000 pixels with an inset of 5 gives pixels 105 to 494. Throws if the region leaves the picture
// or less than 2 pixels remain either way.
QRect pixelsOf(const QRectF &region, QSize picture, int inset) {
    const double right = region.x() + region.width(), bottom = region.y() + region.height();
    // One NaN or infinity makes the whole sum non-finite, so a single test covers all four
    // numbers. The bit above 1 forgives rounding in fractions.
    const bool isInside = std::isfinite(region.x() + region.y() + right + bottom) && region.width() > 0 &&
                          region.height() > 0 && region.x() >= 0 && region.y() >= 0 && right <= 1.000001 &&
                          bottom <= 1.000001;
    if (!isInside) throw Problem("照片区域超出图片范围");
    const auto pixel = [](double fraction, int side, int by) {
        return int(std::clamp(std::round(fraction * side + by), 0.0, double(side)));
    };
    const QPoint from(pixel(region.x(), picture.width(), inset), pixel(region.y(), picture.height(), inset));
    const QPoint to(pixel(right, picture.width(), -inset), pixel(bottom, picture.height(), -inset));
    if (to.x() - from.x() < 2 || to.y() - from.y() < 2) throw Problem("照片区域过小，请减小边缘内缩");
    // QRect includes its bottom right corner, while “to” lies one past it.
    return {from, to - QPoint(1, 1)};
}

bool isOpaque(const QImage &picture, const QRect &part) {
    for (int y = part.top(); y <= part.bottom(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
        if (!std::all_of(row + part.left(), row + part.right() + 1, [](QRgb pixel) { return qAlpha(pixel) >= 250; }))
            return false;
    }
    return true;
}

// The grey that fills most of a region; -1: it is transparent already.
int groundOf(const QImage &picture, const QRect &box, int tolerance) {
    // Takes about 4096 samples whatever the size: a box of 640×640 is read at every tenth pixel of
    // every tenth row.
    const int step = std::max(1, int(std::sqrt(double(box.width()) * box.height() / 4096)));
    std::array<int, 256> counts{};
    int transparent = 0, samples = 0;
    for (int y = box.top(); y <= box.bottom(); y += step) {
        const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
        for (int x = box.left(); x <= box.right(); x += step, ++samples)
            if (qAlpha(row[x]) < 40)
                ++transparent;
            else if (isNeutral(row[x]))
                ++counts[size_t(levelOf(row[x]))];
    }
    if (2 * transparent >= samples) return -1;
    const int peak = int(std::max_element(counts.begin(), counts.end()) - counts.begin());
    int covered = transparent;
    for (int i = std::max(peak - tolerance, 0); i <= std::min(peak + tolerance, 255); ++i)
        covered += counts[size_t(i)];
    // Transparent samples count as covered, so a partly cleared region still passes if its grey
    // fills enough of the rest.
    if (2 * covered < samples) throw Problem("没有占主要面积的黑灰白底色，请调整选框；已有照片需使用完整矩形");
    return peak;
}

AreaColour colourOf(int ground, int tolerance) {
    if (ground < 0) return {.transparent = true};
    // With a tolerance of 40, a ground of 230 counts as white and takes 215 to 255 with a spread
    // of 40; a ground of 128 takes 88 to 168 with a spread of 24.
    const bool white = ground >= std::max(255 - tolerance, 225);
    return {.lowest = white ? 255 - tolerance : std::max(ground - tolerance, 0),
            .highest = white ? 255 : std::min(ground + tolerance, 255),
            .spread = std::min(tolerance, white ? 40 : 24),
            .orTransparent = true,
            .leastAlpha = 0};
}

void clearOpening(QImage &picture, const QRect &box, int tolerance) {
    const int ground = groundOf(picture, box, tolerance);
    const PixelAreas areas(picture, box, colourOf(ground, tolerance));
    const int middle = areas.nearestToMiddle();
    if (middle < 0) throw Problem("区域没有黑、灰、白或透明开口；若槽内已有照片，请改用“完整矩形”并确认边界");
    // Guards against clearing a mere speck near the middle. A transparent region has to pass this
    // as well, though nothing in it is cleared.
    if (double(areas.area(middle).pixels) < 0.5 * box.width() * box.height())
        throw Problem("同色开口不足区域的一半，请缩小选框、调节容差，或确认后使用完整矩形");
    if (ground >= 0) areas.clear(middle, picture); // else it stays as it was designed, with the end of its shadows
}

void clearBox(QImage &picture, const QRect &box) {
    for (int y = box.top(); y <= box.bottom(); ++y) {
        auto *row = reinterpret_cast<QRgb *>(picture.scanLine(y));
        // Sets alpha to 0 and leaves the colour bits as they are.
        std::transform(row + box.left(), row + box.right() + 1, row + box.left(),
                       [](QRgb pixel) { return pixel & 0xFFFFFF; });
    }
}

} // namespace

QImage decodeDesign(const QByteArray &bytes) {
    QImage picture;
    try {
        // A failed decoding leaves the picture null, so it ends in the same message as a null
        // result.
        picture = decodePhoto(bytes);
    } catch (const std::exception &) {
    }
    picture.convertTo(QImage::Format_ARGB32);
    if (picture.isNull()) throw Problem("图片无法解码，请重新选择完整的 JPG / PNG 素材");
    return picture;
}

QList<QRectF> findOpenings(const QImage &picture) {
    constexpr int searched = 800; // pixels of the long side: openings are large
    const int longSide = std::max(picture.width(), picture.height());
    const QImage small = longSide > searched ? picture.scaled(searched, searched, Qt::KeepAspectRatio) : picture;
    QList<Opening> openings;
    for (const AreaColour &colour : coloursToTry(small))
        for (const PixelAreas::Area &area : PixelAreas(small, small.rect(), colour).all())
            if (isOpening(area, small.size())) addUnlessKnown(openings, {area.box, colour});

    QList<Opening> exact;
    for (const Opening &opening : openings) {
        // The sides have scales of their own because the small picture's size is rounded: 1000×333
        // becomes 800×266, which makes 1.25 and about 1.252.
        const QRect box = refined(picture, opening, double(picture.width()) / small.width(),
                                  double(picture.height()) / small.height());
        // Two finds that differed in the small picture can refine to the same box, so doubles are
        // dropped again.
        if (!box.isEmpty()) addUnlessKnown(exact, {box, opening.colour});
    }
    // Largest first, so that the limit below drops the smallest. The areas are compared as qint64
    // because an int could overflow.
    std::stable_sort(exact.begin(), exact.end(), [](const Opening &a, const Opening &b) {
        return qint64(a.box.width()) * a.box.height() > qint64(b.box.width()) * b.box.height();
    });
    QList<QRect> boxes;
    for (const Opening &opening : exact.first(std::min<qsizetype>(exact.size(), mostOpenings)))
        boxes << opening.box;
    QList<QRectF> found;
    for (const QRect &box : inReadingOrder(boxes))
        found << QRectF(double(box.x()) / picture.width(), double(box.y()) / picture.height(),
                        double(box.width()) / picture.width(), double(box.height()) / picture.height());
    return found;
}

QRectF withHiddenEdge(const QImage &picture, const QRectF &opening) {
    // For a long side of 3000 pixels the extra edge is 7 and the search goes at most 100 outwards.
    const int longSide = std::max(picture.width(), picture.height()), little = longSide / 500 + 1, most = longSide / 30;
    const double width = picture.width(), height = picture.height();
    const QRect box =
        QRectF(opening.x() * width, opening.y() * height, opening.width() * width, opening.height() * height).toRect();
    // Moves a line outwards from the box until all of it is opaque. A shadow 12 pixels wide gives
    // 12 + 7 = 19; if no opaque line comes before the limit or the picture's edge, only the 7
    // remain. The test for being inside must come before isOpaque(), which reads the rows
    // unchecked.
    const auto edge = [&](QRect line, QPoint outwards) { // a picture that is translucent all over has no shadow
        for (int far = 0; far < most && picture.rect().contains(line); ++far, line.translate(outwards))
            if (isOpaque(picture, line)) return far + little;
        return little;
    };
    // The margins go left, top, right, bottom; the cut with the picture's rectangle keeps the
    // result within 0 to 1.
    const QRect wide = box.marginsAdded({edge({box.left() - 1, box.top(), 1, box.height()}, {-1, 0}),
                                         edge({box.left(), box.top() - 1, box.width(), 1}, {0, -1}),
                                         edge({box.right() + 1, box.top(), 1, box.height()}, {1, 0}),
                                         edge({box.left(), box.bottom() + 1, box.width(), 1}, {0, 1})}) &
                       picture.rect();
    return {wide.x() / width, wide.y() / height, wide.width() / width, wide.height() / height};
}

// Works on its own copy, so if a region throws, the caller's picture is unchanged. Regions are
// cleared in turn, and a later one that overlaps an earlier one meets its cleared pixels as
// transparent.
QImage cutOutOpenings(QImage picture, const QList<QRectF> &regions, const CutOut &how) {
    if (regions.isEmpty() || regions.size() > mostOpenings) throw Problem("请标注 1–32 个照片区域");
    // Settings out of range are moved to the nearest limit, not refused.
    const int tolerance = std::clamp(how.tolerance, 5, 100), inset = std::clamp(how.inset, 0, 20);
    for (const QRectF &region : regions) {
        const QRect box = pixelsOf(region, picture.size(), inset);
        if (how.wholeBox)
            clearBox(picture, box);
        else
            clearOpening(picture, box, tolerance);
    }
    return picture;
}
