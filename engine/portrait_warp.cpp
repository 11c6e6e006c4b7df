/*
 * Works out how far each point of the picture moves and hands the result to warp as a coarse grid
 * of offsets. For every grid row, active_in selects the primitives that matter and settles what
 * depends on the row alone. For every point, distance adds up their offsets, weakens them near
 * protected segments, then adds the leg band and limits the sum. Rows may run on several threads
 * and share only the marks of who was moved.
 */
#include "engine/portrait_warp.h"

#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"
#include "engine/warping.h"

#include <atomic>

namespace {

// Slope and curvature are zero at both ends, so the ramps of the band join the still rows without
// a visible kink.
float smootherstep(float x) {
    const float t = clamp01(x);
    return t * t * t * (t * (6 * t - 15) + 10);
}

float distance_to(const ProtectSegment &segment, float x, float y) {
    const float dx = segment.x1 - segment.x0, dy = segment.y1 - segment.y0, length = dx * dx + dy * dy;
    // `length` is the squared length. The nearest point is kept on the segment: from (0,0) to
    // (10,0), the point (13,4) is measured from the end and is 5 away. A segment without length
    // counts as a point.
    const float t = length > 0 ? clamp01(((x - segment.x0) * dx + (y - segment.y0) * dy) / length) : 0;
    return std::hypot(x - segment.x0 - t * dx, y - segment.y0 - t * dy);
}

// Zero up to y0, the full shift from y1 to y2, and back to zero at y3. It is negative because rows
// are read from above, which moves the legs down. The strict comparisons also keep both divisors
// from being zero.
float band_shift(const LegBand &band, float y) {
    if (band.shift == 0 || y <= band.y0 || y >= band.y3) return 0;
    if (y < band.y1) return -band.shift * smootherstep((y - band.y0) / (band.y1 - band.y0));
    if (y <= band.y2) return -band.shift;
    return -band.shift * (1 - smootherstep((y - band.y2) / (band.y3 - band.y2)));
}

// How far one person's adjustments reach in one row.
struct RowLimits {
    // The weight is 0 at the limits and rises to 1 over `edge` pixels inside them. `edge` must be
    // above zero.
    float left, right, edge;

    float weight(float x) const { return smoothstep(std::min(x - left, right - x) / edge); }
};

// Above the top and below the bottom the line continues straight up and down.
float spine_x(const BodySubject &body, float y) {
    return body.top_x + clamp01((y - body.top_y) / body.height) * (body.bottom_x - body.top_x);
}

// Starts with a corridor around the person's own centre line and narrows it in rows where a
// neighbour stands, so that the shaping of one does not drag the other along.
RowLimits row_limits(const std::vector<ClassifiedBody> &bodies, size_t index, float y) {
    const BodySubject &body = bodies[index].frame;
    const float centre = spine_x(body, y), half = 0.72f * std::max(body.width, body.width2);
    RowLimits limits{centre - half, centre + half, std::max(0.18f * body.width, 1.f)};
    for (size_t i = 0; i < bodies.size(); ++i) {
        const BodySubject &other = bodies[i].frame;
        if (i == index || other.width <= 0) continue;
        // An estimated body is taken to end soon below its frame, while others are followed down
        // to where legs would be.
        const float below = other.estimated ? 0.2f : 1.8f;
        // How deep the row lies within the neighbour's extent, counted from the nearer end and
        // starting a little above the top. Nothing is narrowed at 0 or less.
        const float beside = std::min(0.6f * other.width + y - other.top_y, below * other.height + other.bottom_y - y);
        if (beside <= 0) continue;
        const float other_centre = spine_x(other, y);
        // The gap is divided in proportion to the widths. Two bodies 100 wide and 120 apart meet
        // at 60, and each then reaches 57 instead of 72, which leaves 6 pixels between them.
        const float split = std::abs((other_centre - centre) * body.width / (body.width + other.width));
        // The narrowing sets in gradually, as a jump from one row to the next would show as a step
        // in the outline.
        const float reach = half + (split - 0.03f * body.width - half) * smootherstep(beside / (0.3f * other.width));
        if (other_centre <= centre)
            limits.left = std::max(limits.left, centre - reach);
        else
            limits.right = std::min(limits.right, centre + reach);
    }
    return limits;
}

// Holds references to its arguments, so it must not outlive the call that made it.
class PortraitWarp {
public:
    PortraitWarp(ImageBuffer &image, const std::vector<WarpPrimitive> &primitives,
                 const std::vector<ClassifiedBody> &bodies, const LegBand &band,
                 const std::vector<ProtectSegment> &protect)
        : image_(image), primitives_(primitives), bodies_(bodies), band_(band), protect_(protect),
          moved_(bodies.size()) {}

    int run() {
        const Area area = whole_cells(working_area());
        if (area.width() <= 0 || area.height() <= 0) return 0;
        Displacement displacement{area, Field(cells_for(area.width()), cells_for(area.height()), 0),
                                  Field(cells_for(area.width()), cells_for(area.height()), 0)};
        each_row(displacement.dx, [&](int y) {
            const float row = area.top + y * cell_size + 1.5f;
            const std::vector<Active> active = active_in(row);
            for (int x = 0; x < displacement.dx.width; ++x) {
                const Point moved = distance(active, area.left + x * cell_size + 1.5f, row);
                displacement.dx.row(y)[x] = moved.x;
                displacement.dy.row(y)[x] = moved.y;
            }
        });
        warp(image_, displacement);
        return int(std::count(moved_.begin(), moved_.end(), true));
    }

private:
    struct Active {
        const WarpPrimitive *primitive;
        RowLimits limits;
        float row_weight; // what depends on the row only
    };

    Area working_area() const {
        const int width = image_.width, height = image_.height;
        // Begins inside out so that the first primitive sets all sides. If nothing widens it, its
        // size is negative and run stops.
        Area area{width, height, 0, 0};
        for (const WarpPrimitive &p : primitives_) {
            area.left = std::min(area.left, int(std::floor(p.cx - p.rx)));
            area.right = std::max(area.right, int(std::ceil(p.cx + p.rx)));
            area.top = std::min(area.top, int(std::floor(p.lower_only ? p.cy : p.cy - p.ry)));
            area.bottom = std::max(area.bottom, int(std::ceil(p.cy + p.ry)));
        }
        // The band moves whole rows, so the area then spans the full width.
        if (band_.shift != 0)
            area = {0, std::min(area.top, int(band_.y0)), width, std::max(area.bottom, int(std::ceil(band_.y3)))};
        return {std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, width),
                std::min(area.bottom, height)};
    }

    std::vector<Active> active_in(float y) const {
        std::vector<Active> active;
        for (const WarpPrimitive &p : primitives_) {
            if (std::abs(y - p.cy) >= p.ry || (p.lower_only && y <= p.cy)) continue;
            // Limits this far away give full weight everywhere, which suits primitives that belong
            // to no person, such as those of faces.
            Active a{&p, {-1e9f, 1e9f, 1}, 1};
            if (p.subject >= 0) a.limits = row_limits(bodies_, p.subject, y);
            if (p.ref_y >= 0) a.row_weight *= smoothstep((y - p.ref_y) / std::max(0.35f * p.ry, 1.f));
            if (p.lower_only) a.row_weight *= smoothstep((y - p.cy) / (0.16f * p.ry));
            if (a.row_weight > 0) active.push_back(a);
        }
        return active;
    }

    // 1 away from arms and faces, 0 on them.
    float freedom(float x, float y) const {
        // The segment with the strongest hold decides. With a radius of 20, nothing moves within
        // 20 pixels, and from 36 pixels on movement is free.
        float closest = 1;
        for (const ProtectSegment &s : protect_)
            closest = std::min(closest, smoothstep((distance_to(s, x, y) - s.radius) / (0.8f * s.radius)));
        return closest;
    }

    Point distance(const std::vector<Active> &active, float x, float y) {
        Point moved;
        int subject = -1;
        for (const Active &a : active) {
            const WarpPrimitive &p = *a.primitive;
            // q is 0 at the centre and 1 on the rim of the ellipse. Halfway to the side it is
            // 0.25, which gives a weight of 0.5625, and the square lets the movement end smoothly
            // at the rim.
            const float nx = (x - p.cx) / p.rx, ny = (y - p.cy) / p.ry, q = nx * nx + ny * ny;
            if (q >= 1) continue;
            const float weight = (1 - q) * (1 - q) * a.row_weight * a.limits.weight(x);
            if (weight <= 0) continue;
            moved.x += weight * ((x - p.cx) * p.sx + p.tx);
            moved.y += weight * ((y - p.cy) * p.sy + p.ty);
            subject = p.subject;
        }
        // Going through all segments is costly, so only points that move do it. The band is added
        // later and is not weakened, because arms and faces must move along with their rows.
        if (moved.x != 0 || moved.y != 0) {
            const float free = freedom(x, y);
            moved = {moved.x * free, moved.y * free};
        }
        if (subject >= 0 && std::abs(moved.x) + std::abs(moved.y) > 0.01f) moved_[subject] = true;
        // In a picture 1000 pixels wide and high, this allows 65 pixels sideways and 45 up or
        // down. The leg band alone stays below that, as leg_band stops at 4 % of the height.
        const float most_x = 0.065f * image_.width, most_y = 0.045f * image_.height;
        moved = {std::clamp(moved.x, -most_x, most_x), std::clamp(moved.y + band_shift(band_, y), -most_y, most_y)};
        return held_at_border(image_, x, y, moved, most_x);
    }

    ImageBuffer &image_;
    const std::vector<WarpPrimitive> &primitives_;
    const std::vector<ClassifiedBody> &bodies_;
    const LegBand &band_;
    const std::vector<ProtectSegment> &protect_;
    // Several rows may mark the same person at once, hence the atomics. Marks are only ever set,
    // so the order does not matter.
    std::vector<std::atomic<bool>> moved_;
};

} // namespace

// Returns how many people were moved by primitives. The leg band alone gives 0, although it
// changes the picture.
int warp_primitives(ImageBuffer &image, std::vector<WarpPrimitive> primitives,
                    const std::vector<ClassifiedBody> &bodies, const LegBand &band,
                    const std::vector<ProtectSegment> &protect) {
    // Primitives without effect would only enlarge the area, and distance divides by both radii.
    std::erase_if(primitives, [](const WarpPrimitive &p) {
        return (p.tx == 0 && p.ty == 0 && p.sx == 0 && p.sy == 0) || p.rx <= 0 || p.ry <= 0;
    });
    if (image.empty() || (primitives.empty() && band.shift == 0)) return 0;
    return PortraitWarp(image, primitives, bodies, band, protect).run();
}
