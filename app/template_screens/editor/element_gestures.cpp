/*
 * Turns drags and taps on the canvas into new element boxes and selections. gripAt() tells which
 * part is held and guidesFor() collects the resting lines; dragged() then works out the element
 * from its state at the start of the drag, so `by` is the whole way since then and snapping errors
 * do not add up. moved() and resized() both end in snapValue() when snapping is on. For taps,
 * elementsAt() lists what lies under the point and TapCycle picks one of the list.
 */
#include "template_screens/editor/element_gestures.h"

#include "templates/canvas_geometry.h"

#include <QLineF>
#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double tiny = 1e-10, narrowest = 0.02, lowest = 0.01;

// Half of the space that a turned element takes.
QSizeF halfExtent(const TemplateElement &e, QSizeF canvas) {
    // Turned in pixels, because fractions of a canvas that is not square would be skewed. On 1000
    // by 2000 pixels, w 0.4 and h 0.1 are 400 by 200; at 90 degrees the halves are 0.1 and 0.1
    // instead of 0.2 and 0.05.
    const double angle = e.rotation * std::numbers::pi / 180;
    const double c = std::abs(std::cos(angle)), s = std::abs(std::sin(angle));
    const double width = e.w * canvas.width(), height = e.h * canvas.height();
    return {(c * width + s * height) / canvas.width() / 2, (s * width + c * height) / canvas.height() / 2};
}

double snapCentre(double value, double half, const QList<double> &guides, double extent, bool snaps) {
    // Keeps the whole extent on the canvas: a half of 0.1 allows centres from 0.1 to 0.9.
    // Something wider than the canvas, say a half of 0.7, is held at 0.5.
    const double lower = std::min(half, 0.5), upper = 1 - lower;
    if (!snaps) return std::clamp(value, lower, upper);
    // The three offsets let either side or the centre come to rest on a guide.
    return snapValue(value, {-half, 0, half}, guides, extent, lower, upper);
}

TemplateElement moved(TemplateElement e, QPointF by, const Guides &guides) {
    const QSizeF half = halfExtent(e, guides.canvas);
    e.x = snapCentre(e.x + by.x(), half.width(), guides.x, guides.canvas.width(), guides.snaps);
    e.y = snapCentre(e.y + by.y(), half.height(), guides.y, guides.canvas.height(), guides.snaps);
    return e;
}

// One direction of a box: from `first` to `last`.
struct Span {
    double first, last;
    double size() const { return last - first; }
    double middle() const { return (first + last) / 2; }
};

double snapSide(double value, const QList<double> &guides, double extent, double lower, double upper, bool snaps) {
    // std::clamp needs ordered limits, and they cross when the fixed side leaves less room than
    // the smallest size. The side then stays where the finger put it.
    if (lower > upper) return value;
    return snaps ? snapValue(value, {0}, guides, extent, lower, upper) : std::clamp(value, lower, upper);
}

// Moves only the held side. Its limits keep the size between `smallest` and the whole canvas and
// the side itself on the canvas; side 0 returns the span unchanged.
Span stretched(Span start, int side, double by, double smallest, const QList<double> &guides, double extent,
               bool snaps) {
    Span now = start;
    if (side < 0)
        now.first =
            snapSide(start.first + by, guides, extent, std::max(start.last - 1, 0.0), start.last - smallest, snaps);
    if (side > 0)
        now.last = snapSide(start.last + by, guides, extent, now.first + smallest, std::min(now.first + 1, 1.0), snaps);
    return now;
}

// How long a span may become when it grows away from the side that stays.
double room(Span start, int side) {
    if (side < 0) return std::min(start.last, 1.0);
    if (side > 0) return std::min(1 - start.first, 1.0);
    // No side is held, so the span grows both ways until the nearer edge stops it: a middle of 0.3
    // allows 0.6.
    return std::min(2 * std::min(start.middle(), 1 - start.middle()), 1.0);
}

Span scaled(Span start, int side, double scale) {
    const double size = start.size() * scale;
    if (side < 0) return {start.last - size, start.last};
    if (side > 0) return {start.first, start.first + size};
    return {start.middle() - size / 2, start.middle() + size / 2};
}

// The one scale that a drag means while the proportions are locked.
double lockedScale(Grip grip, Span x0, Span y0, Span x, Span y) {
    const double sx = x.size() / x0.size(), sy = y.size() / y0.size();
    // A side grip uses its own direction. At a corner the larger relative change wins: 1.5 in
    // width against 1.2 in height scales both by 1.5.
    const bool byWidth = grip.y == 0 || (grip.x != 0 && std::abs(sx - 1) >= std::abs(sy - 1));
    const double most = std::min(room(x0, grip.x) / x0.size(), room(y0, grip.y) / y0.size());
    // Capped by `most`, so that the limits stay in order; where both cannot be met, staying on the
    // canvas beats the smallest size.
    const double least = std::min(std::max(narrowest / x0.size(), lowest / y0.size()), most);
    return std::clamp(byWidth ? sx : sy, least, most);
}

TemplateElement resized(TemplateElement e, Grip grip, QPointF by, const Guides &guides) {
    // The sides of a turned element do not run along the guides, so it is resized without
    // snapping.
    const bool snaps = guides.snaps && std::abs(e.rotation) < 0.001;
    const Span x0{e.x - e.w / 2, e.x + e.w / 2}, y0{e.y - e.h / 2, e.y + e.h / 2};
    Span x = stretched(x0, grip.x, by.x(), narrowest, guides.x, guides.canvas.width(), snaps);
    Span y = stretched(y0, grip.y, by.y(), lowest, guides.y, guides.canvas.height(), snaps);
    // The sizes are divisors in lockedScale(), so an empty box is left to the free result.
    if (e.lockAspectRatio && x0.size() > 0 && y0.size() > 0) {
        const double scale = lockedScale(grip, x0, y0, x, y);
        x = scaled(x0, grip.x, scale);
        y = scaled(y0, grip.y, scale);
    }
    // Must run before e.w is overwritten: from width 0.4 to 0.6 the image scale grows by 1.5.
    if (e.type == ElementType::Image && e.lockAspectRatio && e.w > 0) e.imageScale *= x.size() / e.w;
    if (e.type == ElementType::Image && !e.lockAspectRatio) e.imageStretch = true;
    e.x = x.middle();
    e.y = y.middle();
    e.w = x.size();
    e.h = y.size();
    return e;
}

} // namespace

const std::array<Grip, 8> handles{{{-1, -1}, {1, -1}, {-1, 1}, {1, 1}, {0, -1}, {0, 1}, {-1, 0}, {1, 0}}};

Grip gripAt(QPointF point, QSizeF box) {
    constexpr double corner = 20, along = 30, across = 14; // half of a zone that a finger hits
    // The zones overlap on a small box, and the first match wins; corners stand first in
    // `handles`, so they stay reachable.
    for (const Grip grip : handles) {
        // Maps -1, 0 and 1 to the start, middle and end of the box: 0, 100 and 200 on a width of
        // 200.
        const QPointF centre((grip.x + 1) * box.width() / 2, (grip.y + 1) * box.height() / 2);
        const bool isCorner = grip.x != 0 && grip.y != 0;
        const QSizeF half = isCorner      ? QSizeF(corner, corner)
                            : grip.x == 0 ? QSizeF(along, across)
                                          : QSizeF(across, along);
        const QPointF off = point - centre;
        if (std::abs(off.x()) <= half.width() && std::abs(off.y()) <= half.height()) return grip;
    }
    // No handle was hit, and the default grip means a move.
    return {};
}

Guides guidesFor(const QList<TemplateElement> &elements, const QString &dragged, QSizeF canvas, bool snaps) {
    Guides guides{canvas, {0, 1 / 3.0, 2 / 3.0, 1, 0.5}, {0, 1 / 3.0, 2 / 3.0, 1, 0.5}, snaps};
    for (const TemplateElement &e : elements) {
        // The dragged element would otherwise be caught by its own starting place.
        if (e.id == dragged || !e.visible || !(e.opacity > 0)) continue;
        const QSizeF half = halfExtent(e, canvas);
        guides.x << e.x - half.width() << e.x << e.x + half.width();
        guides.y << e.y - half.height() << e.y << e.y + half.height();
    }
    std::sort(guides.x.begin(), guides.x.end());
    std::sort(guides.y.begin(), guides.y.end());
    return guides;
}

double snapValue(double value, const QList<double> &offsets, const QList<double> &guides, double extentInPixels,
                 double lower, double upper) {
    constexpr double reach = 6; // pixels
    double best = std::clamp(value, lower, upper);
    if (extentInPixels <= 0) return best;
    // The reach as a fraction: 6 pixels on a 600 pixel canvas are 0.01. A value of 0.495 then goes
    // to a guide at 0.5, as 0.005 is within reach.
    double nearest = reach / extentInPixels + tiny;
    for (const double guide : guides)
        for (const double offset : offsets) {
            const double candidate = guide - offset, distance = std::abs(candidate - value);
            if (candidate < lower - tiny || candidate > upper + tiny) continue;
            // Of two candidates equally near, the smaller one wins; `tiny` absorbs rounding in the
            // comparison.
            const bool isAsNear = std::abs(distance - nearest) <= tiny && distance <= reach / extentInPixels;
            if (distance >= nearest - tiny && !(isAsNear && candidate < best)) continue;
            best = candidate;
            nearest = distance;
        }
    // Takes back the overshoot of `tiny` that the limit check lets through.
    return std::clamp(best, lower, upper);
}

TemplateElement dragged(const TemplateElement &start, Grip grip, QPointF by, const Guides &guides) {
    const TemplateElement now = grip.isMove() ? moved(start, by, guides) : resized(start, grip, by, guides);
    return fitElementToCanvas(now, guides.canvas.width() / guides.canvas.height());
}

QStringList elementsAt(const QList<TemplateElement> &elements, QPointF point) {
    const QPointF inside(std::clamp(point.x(), 0.0, 1.0), std::clamp(point.y(), 0.0, 1.0));
    QStringList hits;
    for (auto e = elements.rbegin(); e != elements.rend(); ++e) {
        const QRectF box = elementRect(*e, {1, 1});
        const bool isHit = inside.x() >= box.left() && inside.x() < box.right() && inside.y() >= box.top() &&
                           inside.y() < box.bottom();
        if (isHit && e->visible && !e->locked) hits << e->id;
    }
    return hits;
}

QString TapCycle::choose(const QStringList &hits, QPointF pixel, qint64 milliseconds, bool below) {
    // The same hits within 500 milliseconds and 6 pixels of the last tap go one deeper: A, B, C,
    // then A again. The check for empty hits_ also keeps the modulo below from dividing by zero.
    const bool again =
        !hits_.isEmpty() && hits == hits_ && milliseconds - time_ <= 500 && QLineF(pixel, pixel_).length() <= 6;
    index_ = again ? (index_ + 1) % hits.size() : below && hits.size() > 1 ? 1 : 0;
    hits_ = hits;
    pixel_ = pixel;
    time_ = milliseconds;
    // An empty list gives an empty id, which EditorState::select() takes as no selection.
    return hits.value(index_);
}
