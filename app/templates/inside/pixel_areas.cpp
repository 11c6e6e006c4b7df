/*
 * Finds connected areas of matching pixels by cutting each row of the window into runs and joining
 * those that touch a run in the row above. The constructor does all of the search, then points
 * each run straight at its root and adds up boxes and pixels there. The root's index in runs_ is
 * the number of the area, which nearestToMiddle() returns and area() and clear() take.
 */
#include "templates/inside/pixel_areas.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr int nearlyTransparent = 40; // alpha below it

// Without branches, so that the compiler makes it fast.
void mark(const QRgb *pixels, int count, const AreaColour &colour, uchar *marks) {
    // A limit of 0 switches the alpha test off, as no alpha is below it, and 256 below switches
    // the colour test off. When transparent pixels are wanted, alpha 39 matches and 40 doesn't.
    const int transparentBelow = colour.transparent || colour.orTransparent ? nearlyTransparent : 0;
    const int opaqueFrom = colour.transparent ? 256 : colour.leastAlpha;
    for (int i = 0; i < count; ++i) {
        const QRgb pixel = pixels[i];
        const int r = (pixel >> 16) & 255, g = (pixel >> 8) & 255, b = pixel & 255, a = int(pixel >> 24);
        const int low = std::min(std::min(r, g), b), high = std::max(std::max(r, g), b);
        marks[i] = uchar((a < transparentBelow) | ((a >= opaqueFrom) & (low >= colour.lowest) &
                                                   (high <= colour.highest) & (high - low <= colour.spread)));
    }
}

} // namespace

PixelAreas::PixelAreas(const QImage &picture, const QRect &window, const AreaColour &colour) : window_(window) {
    std::vector<uchar> marks(size_t(window.width()) + 1, 0); // the last one ends every run
    size_t above = 0, aboveEnd = 0;                          // the runs of the row above
    for (int y = window.top(); y <= window.bottom(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(picture.constScanLine(y)) + window.left();
        mark(row, window.width(), colour, marks.data());
        const size_t first = runs_.size();
        const uchar *const begin = marks.data(), *const end = begin + window.width();
        for (const uchar *at = begin; at < end;) {
            at = static_cast<const uchar *>(std::memchr(at, 1, size_t(end - at)));
            if (!at) break;
            // Looks one byte past the row, where the closing 0 is, so a run that reaches the right
            // edge ends there and `stop` is never null.
            const auto *stop = static_cast<const uchar *>(std::memchr(at, 0, size_t(end - at) + 1));
            const Run run{y, window.left() + int(at - begin), window.left() + int(stop - begin), int(runs_.size())};
            runs_.push_back(run);
            // Ends are exclusive: a run above from 2 to 5 and one here from 5 to 8 meet only at a
            // corner and stay apart.
            while (above < aboveEnd && runs_[above].end <= run.begin)
                ++above;
            // `above` itself stays, since a wide run can touch several here: one from 0 to 10
            // joins both 1 to 3 and 5 to 8.
            for (size_t i = above; i < aboveEnd && runs_[i].begin < run.end; ++i)
                join(int(runs_.size()) - 1, int(i));
            at = stop;
        }
        // A row without runs leaves this range empty, so nothing is joined across it.
        above = first;
        aboveEnd = runs_.size();
    }
    areas_.resize(runs_.size());
    for (size_t i = 0; i < runs_.size(); ++i) {
        // A parent never has a higher index than its run, so it has been pointed at its root
        // already and the search is short.
        const int root = rootOf(int(i));
        runs_[i].parent = root;
        Area &area = areas_[size_t(root)];
        area.box |= QRect(runs_[i].begin, runs_[i].y, runs_[i].end - runs_[i].begin, 1);
        area.pixels += runs_[i].end - runs_[i].begin;
    }
}

int PixelAreas::rootOf(int run) const {
    while (runs_[size_t(run)].parent != run)
        run = runs_[size_t(run)].parent;
    return run;
}

// The root is the first run in reading order.
void PixelAreas::join(int run, int with) {
    const int a = rootOf(run), b = rootOf(with);
    runs_[size_t(std::max(a, b))].parent = std::min(a, b);
    runs_[size_t(run)].parent = std::min(a, b); // shortens the way for the next
}

// The copies don't carry their area numbers, so a position in this list can't be passed to area()
// or clear().
std::vector<PixelAreas::Area> PixelAreas::all() const {
    std::vector<Area> found;
    for (const Area &area : areas_)
        if (area.pixels > 0) found.push_back(area);
    return found;
}

int PixelAreas::nearestToMiddle(const QRect &part) const {
    const double x = window_.left() + window_.width() / 2.0, y = window_.top() + window_.height() / 2.0;
    double nearest = INFINITY;
    int area = -1;
    for (const Run &run : runs_) {
        const int begin = std::max(run.begin, part.left()), end = std::min(run.end, part.right() + 1);
        if (begin >= end || run.y < part.top() || run.y > part.bottom()) continue;
        // The run's column closest to the middle. With the middle at 50, a run from 60 to 80 gives
        // 60, and a squared distance of 100 on the middle row.
        const double column = std::clamp(std::round(x), double(begin), double(end - 1));
        const double distance = (column - x) * (column - x) + (run.y - y) * (run.y - y);
        // Of equally near runs the first in reading order stays.
        if (distance >= nearest) continue;
        nearest = distance;
        area = run.parent;
    }
    return area;
}

void PixelAreas::clear(int area, QImage &picture) const {
    for (const Run &run : runs_) {
        if (run.parent != area) continue;
        auto *row = reinterpret_cast<QRgb *>(picture.scanLine(run.y));
        // Clears the alpha byte alone and keeps the colour. For area -1 no run matches, and the
        // picture stays as it is.
        std::transform(row + run.begin, row + run.end, row + run.begin, [](QRgb pixel) { return pixel & 0xFFFFFF; });
    }
}
