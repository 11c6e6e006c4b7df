#pragma once

#include "templates/template.h"

#include <QPointF>
#include <QSizeF>

// What fingers do to elements on the editor's canvas. Places and lengths are fractions of the canvas, as elements have
// them, except where pixels are named.

// The part of a selected element that a drag holds: all of it, or the sides that follow the finger.
struct Grip {
    int x = 0, y = 0; // -1: the left or upper side, 1: the right or lower one
    bool isMove() const { return x == 0 && y == 0; }
    bool operator==(const Grip &) const = default;
};

// Where the eight handles stand on a selected element, in their order of precedence.
extern const std::array<Grip, 8> handles;

// The grip under a finger that came down at this point of an element's unturned box; both in pixels.
Grip gripAt(QPointF point, QSizeF box);

// Where elements come to rest: thirds, the middle, the sides, and the other elements.
struct Guides {
    QSizeF canvas; // in pixels
    QList<double> x, y;
    bool snaps = true;
};
Guides guidesFor(const QList<TemplateElement> &elements, const QString &dragged, QSizeF canvas, bool snaps);

// The value between the limits that puts one of the offsets on a guide, if one is as near as 6 pixels.
double snapValue(double value, const QList<double> &offsets, const QList<double> &guides, double extentInPixels,
                 double lower, double upper);

// The element after a drag from its start. It never leaves the canvas.
TemplateElement dragged(const TemplateElement &start, Grip grip, QPointF by, const Guides &guides);

// Which elements a tap meets, the topmost first. Locked and hidden ones let it through.
QStringList elementsAt(const QList<TemplateElement> &elements, QPointF point);

// Taps at one place reach one element below the other.
class TapCycle {
public:
    // The element to select; `below`: the Alt key wants the second one.
    QString choose(const QStringList &hits, QPointF pixel, qint64 milliseconds, bool below);
    void forget() { *this = {}; }

private:
    QStringList hits_;
    QPointF pixel_;
    qint64 time_ = 0;
    qsizetype index_ = 0;
};
