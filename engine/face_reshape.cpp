/*
 * Slims faces and necks and enlarges eyes by telling the warp, for each pixel, where its colour
 * comes from. Reshape first turns every face into handles, which pull or scale, and a region that
 * confines them. For a pixel, distance() then moves the source place by contour, eyes and neck in
 * that order, each starting from the place the one before has left. warp_face_contour() works
 * alone, with a single ellipse around one face.
 */
#include "engine/face_reshape.h"

#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"
#include "engine/warping.h"

#include <atomic>
#include <cstdio>
#include <numbers>

namespace {

// region_of() reads the brows, up to index 24, without a check, so shorter lists must be turned
// away first.
constexpr size_t least_points = 27;

// Positions and reaches of the handles are shares of the picture's width (x, radius) and height (y).
struct ContourPush {
    float x, y, radius, strength;
    float direction; // 1 on the left side of a face, -1 on the right one
};

struct EyeHandle {
    float x, y, radius, strength;
};

// Starts at y, the bottom of the contour, and runs down by `span`; `half_width` extends to both
// sides of x.
struct NeckBand {
    float x, y, span, half_width, strength;
};

// Limits the handles to the face, in pixels.
struct FaceRegion {
    float left, right, top, bottom;
    // Widths of the soft rims inside the box, over which movement fades to nothing.
    float edge, top_fade, bottom_fade;
};

float lowest_contour(const FaceRecord &face) {
    float lowest = 0;
    for (const Point &point : face.contour)
        lowest = std::max(lowest, point.y);
    // Without a contour, the chin is taken to be half a face height below the centre.
    return lowest > 0 ? lowest : face.centre_y + 0.5f * face.face_h;
}

FaceRegion region_of(const FaceRecord &face) {
    float half_width = 0;
    for (const Point &point : face.contour)
        half_width = std::max(half_width, std::abs(point.x - face.centre_x));
    // A contour that is missing or hardly a pixel wide says nothing about the width, so the box
    // decides.
    if (half_width <= 1) half_width = 0.5f * face.face_w;
    float top = face.points[landmarks::brows.first].y;
    for (int i = 0; i < landmarks::brows.count; ++i)
        top = std::min(top, face.points[landmarks::brows.first + i].y);
    // With a half width of 200 and a face 400 pixels wide, the region reaches 248 to either side.
    // The 48 beyond the contour are as wide as the side fade, so the contour itself moves fully.
    const float reach = half_width + 0.12f * face.face_w, bottom = lowest_contour(face) + 0.06f * face.face_h;
    return {face.centre_x - reach,
            face.centre_x + reach,
            top,
            bottom,
            0.12f * face.face_w,
            0.125f * face.face_h,
            0.26f * std::max(bottom - top, 1.f)};
}

class Reshape {
public:
    Reshape(const ImageBuffer &image, const FaceList &faces, const ReshapeStrengths &strengths)
        : width_(image.width), height_(image.height), strengths_(strengths) {
        for (const FaceRecord &face : faces) {
            log_face(face);
            if (face.points.size() < least_points) continue;
            // Stored even if the face gets no handle: distance() looks at the regions for its
            // weights, whatever handles there are.
            regions_.push_back(region_of(face));
            if (strengths.thin > 0) push_contour(face);
            if (strengths.eyes > 0) enlarge_eyes(face);
            if (strengths.neck > 0.0001f)
                necks_.push_back({face.centre_x / width_, lowest_contour(face) / height_,
                                  std::max(0.48f * face.face_h, 1.f) / height_,
                                  std::max(0.62f * face.face_w, 1.f) / width_, strengths.neck});
        }
        if (!empty()) log_handles(faces.size());
    }

    bool empty() const { return pushes_.empty() && eyes_.empty() && necks_.empty(); }

    // The pixels that may move.
    Area area(const ImageBuffer &image) const {
        // Starts inside out, so that the first box included sets all four sides.
        float left = width_, top = height_, right = 0, bottom = 0;
        const auto include = [&](float x0, float y0, float x1, float y1) {
            left = std::min(left, x0), top = std::min(top, y0), right = std::max(right, x1),
            bottom = std::max(bottom, y1);
        };
        for (const FaceRegion &region : regions_)
            include(region.left, region.top, region.right, region.bottom);
        // Only the top needs the eyes. To the sides and below, the region already stops them, but
        // distance() lets eyes move above the region's top.
        for (const EyeHandle &eye : eyes_)
            top = std::min(top, eye.y * height_ - eye.radius * width_);
        for (const NeckBand &neck : necks_)
            include((neck.x - neck.half_width) * width_, neck.y * height_, (neck.x + neck.half_width) * width_,
                    (neck.y + neck.span) * height_);
        return clipped(left, top, right + 1, bottom + 1, image);
    }

    // How far from the picture's border faces may move fully.
    float border() const {
        float widest = 1;
        // At least one pixel, and otherwise the side fade of the widest face.
        for (const FaceRegion &region : regions_)
            widest = std::max(widest, region.edge);
        return widest;
    }

    // Where the colour at a place comes from, as the distance from there.
    Point distance(float column, float row) const {
        // Works with the pixel's middle, and subtracts the same middle at the end, so a place that
        // nothing moves has a distance of zero.
        const Point pixel{column + 0.5f, row + 0.5f};
        float contour_weight = 0, eye_weight = 0;
        for (const FaceRegion &region : regions_) {
            if (pixel.x <= region.left || pixel.x >= region.right || pixel.y >= region.bottom) continue;
            // The smaller of the fades at the bottom and at the nearer side. Over several faces
            // the largest weight counts, not the sum, so overlapping regions can't move a pixel
            // more than fully.
            const float inside =
                std::min(smoothstep((region.bottom - pixel.y) / region.bottom_fade),
                         smoothstep(std::min(region.right - pixel.x, pixel.x - region.left) / region.edge));
            eye_weight = std::max(eye_weight, inside);
            // The contour also fades out towards the brows, so that slimming stays below them,
            // while the eyes keep the weight without that fade.
            contour_weight =
                std::max(contour_weight, std::min(inside, smoothstep((pixel.y - region.top) / region.top_fade)));
        }
        Point at{pixel.x / width_, pixel.y / height_};
        if (contour_weight > 0) at.x += contour_weight * (pushed(at) - at.x);
        if (eye_weight > 0) {
            const Point enlarged = magnified(at);
            at.x += eye_weight * (enlarged.x - at.x);
            at.y += eye_weight * (enlarged.y - at.y);
        }
        // Not weighted by the regions: the neck lies mostly below them and has fades of its own,
        // judged by the pixel and not by the moved place.
        at.x = neck_slimmed(at.x, pixel);
        return {at.x * width_ - pixel.x, at.y * height_ - pixel.y};
    }

private:
    void push_contour(const FaceRecord &face) {
        if (face.contour.empty()) return;
        const auto [top, bottom] = std::minmax_element(face.contour.begin(), face.contour.end(),
                                                       [](const Point &a, const Point &b) { return a.y < b.y; });
        const float span = std::max(bottom->y - top->y, 1.f), face_width = std::max(face.face_w, 1.f) / width_;
        // Grows evenly up to a setting of 0.085, where it reaches 0.05; half of that setting gives
        // 0.025, and larger ones add nothing.
        const float thin = clamp01(strengths_.thin / 0.085f) * 0.05f;
        for (int band = 0; band < 10; ++band) {
            // Ten bands cover the contour from 42 to 98 percent of its height, with middles from
            // 0.448 to 0.952. `t` is the place within that range, from 0.05 to 0.95.
            const float t = (band + 0.5f) / 10, middle = top->y + (0.42f + 0.056f * (band + 0.5f)) * span;
            const Point *left = nullptr, *right = nullptr;
            for (const Point &point : face.contour) {
                if (point.y < middle - 0.028f * span || point.y > middle + 0.028f * span + 1) continue;
                // Keeps the outermost point of the band on each side. A side without a point in
                // the band gets no handle.
                if (point.x < face.centre_x && (!left || point.x < left->x)) left = &point;
                if (point.x >= face.centre_x && (!right || point.x > right->x)) right = &point;
            }
            // The sine makes the middle bands strongest. From t = 0.58 on, the first factor
            // weakens the pull towards the chin, to about 0.34 in the last band, so that the chin
            // isn't pinched.
            const float strength = (1 - 0.75f * clamp01((t - 0.58f) / 0.42f)) *
                                   (0.74f + 0.26f * std::sin(std::numbers::pi_v<float> * t)) * thin * face_width;
            const auto add = [&](const Point *point, float direction) {
                if (point)
                    pushes_.push_back({point->x / width_, point->y / height_, 0.26f * face_width, strength, direction});
            };
            add(left, 1);
            add(right, -1);
        }
    }

    void enlarge_eyes(const FaceRecord &face) {
        const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
        // Eyes 300 pixels apart in a picture 2000 wide give 0.0675, or 135 pixels. The lower limit
        // of 0.02 keeps the radius above zero, since magnified() divides by it.
        const float radius = std::max(0.02f, 0.45f * std::hypot(right.x - left.x, right.y - left.y) / width_);
        for (const Point &eye : {left, right})
            eyes_.push_back({eye.x / width_, eye.y / height_, radius, strengths_.eyes});
    }

    float pushed(Point at) const {
        for (const ContourPush &push : pushes_) {
            // Brings the height to the scale of the width, so that the reach is a circle in pixels
            // and not an ellipse.
            const float dx = at.x - push.x, dy = (at.y - push.y) * height_ / width_;
            const float squared = dx * dx + dy * dy, left = push.radius * push.radius - squared;
            if (left <= 0) continue;
            // The ratio is close to 1 at the handle and 0 at the edge of its reach, so the
            // movement ends without a step. `left` is positive here, and so is the divisor.
            const float beyond = std::sqrt(squared) - push.strength, ratio = left / (beyond * beyond + left);
            // On the left side the colour comes from farther left, which moves the cheek to the
            // right and makes the face narrower. Later handles see the moved place, so their order
            // matters.
            at.x -= push.strength * ratio * ratio * push.direction;
        }
        return at.x;
    }

    Point magnified(Point at) const {
        for (const EyeHandle &eye : eyes_) {
            const float dx = at.x - eye.x, dy = at.y - eye.y;
            const float seen_dy = dy * height_ / width_ * (dy < 0 ? 1.35f : 1); // the lid moves less than the cheek
            const float distance = std::hypot(dx, seen_dy) / eye.radius;
            if (distance >= 1) continue;
            // Full strength within 60 percent of the radius, none at its edge. A strength of 0.1
            // takes colours from 0.9 of the distance, which shows the eye about 11 percent larger.
            const float scale = 1 - eye.strength * (1 - smoothstep((distance - 0.6f) / 0.4f));
            at = {eye.x + dx * scale, eye.y + dy * scale};
        }
        return at;
    }

    float neck_slimmed(float x, const Point &pixel) const {
        for (const NeckBand &neck : necks_) {
            const float down = (pixel.y / height_ - neck.y) / neck.span, side = std::abs(pixel.x / width_ - neck.x);
            if (down < 0 || down >= 1 || side >= neck.half_width) continue;
            // What face slimming, capped at 0.16, asks for beyond the neck's own strength. It is
            // added in the upper 55 percent of the band, so that a slimmed jaw passes into the
            // neck without a ledge.
            const float jaw = std::max(std::min(strengths_.thin, 0.16f) - neck.strength, 0.f);
            // Fades in over the first 12 percent below the chin, out towards the bottom, and out
            // again over the outer 30 percent of each side.
            const float pull = smoothstep(1 - down) * (smoothstep((0.55f - down) / 0.55f) * jaw + neck.strength) *
                               smoothstep(down / 0.12f) *
                               smoothstep((neck.half_width - side) / (0.3f * neck.half_width));
            // Looks farther from the middle line than the pixel lies, which draws the neck
            // together.
            if (pull > 0) x = neck.x + (1 + pull) * (x - neck.x);
        }
        return x;
    }

    // One face and one call in sixty, so that a booth's log shows what was reshaped without filling up.
    void log_face(const FaceRecord &face) const {
        static std::atomic<unsigned> faces = 0;
        if (faces++ % 60 != 0) return;
        std::fprintf(stderr,
                     "[RESHAPE-GEO] pts=%zu contour=%zu cxPx=%.1f faceW=%.1f faceH=%.1f imgW=%d imgH=%d thinD=%.4f "
                     "bigD=%.4f pass27=%d\n",
                     face.points.size(), face.contour.size(), face.centre_x, face.face_w, face.face_h, int(width_),
                     int(height_), strengths_.thin, strengths_.eyes, face.points.size() >= least_points);
    }

    void log_handles(size_t faces) const {
        static std::atomic<unsigned> calls = 0;
        if (calls++ % 60 != 0) return;
        std::fprintf(stderr,
                     "[RESHAPE-PAIRS] faces=%zu pairs=%zu kBands=10 R=0.26fw span=[0.42,0.98] envelope=sin necks=%zu "
                     "neckSpan=0.48fh halfW=0.45fw(v4733)\n",
                     faces, pushes_.size() + eyes_.size(), necks_.size());
    }

    // Nothing here changes once the constructor is done, so distance() answers the same in
    // whatever order pixels are asked for.
    const float width_, height_;
    const ReshapeStrengths strengths_;
    std::vector<ContourPush> pushes_;
    std::vector<EyeHandle> eyes_;
    std::vector<NeckBand> necks_;
    std::vector<FaceRegion> regions_;
};

} // namespace

void reshape_faces(ImageBuffer &image, const FaceList &faces, const ReshapeStrengths &strengths) {
    const auto off = [](float value) { return std::abs(value) < 0.0001f; };
    // Negative strengths pass this test but create no handles. empty() ends the call for them, as
    // it does when every face has too few points.
    if (image.empty() || faces.empty() || (off(strengths.thin) && off(strengths.eyes) && off(strengths.neck))) return;
    const Reshape reshape(image, faces, strengths);
    if (reshape.empty()) return;
    warp(image, reshape.area(image),
         [&](float x, float y) { return held_at_border(image, x, y, reshape.distance(x, y), reshape.border()); });
}

void warp_face_contour(ImageBuffer &image, const FaceRecord &face, float strength) {
    const float rx = 0.65f * face.face_w, ry = 0.75f * face.face_h, cx = face.centre_x, cy = face.centre_y;
    if (strength < 0.01f || face.points.size() < 3 || !(rx >= 5 && ry >= 5)) return;
    // An estimate for faces whose list ends before the brows do; 21 contour points and 4 brow
    // points make the 25 asked for below.
    float brows = cy - 0.3f * face.face_h;
    if (face.points.size() >= 25) {
        brows = face.points[landmarks::brows.first].y;
        for (int i = 0; i < landmarks::brows.count; ++i)
            brows = std::min(brows, face.points[landmarks::brows.first + i].y);
    }
    // Just beyond 1.6, where the ring below has faded to nothing, so the area cuts off no
    // movement.
    constexpr float reach = 1.62f;
    const Area area = clipped(cx - reach * rx, cy - reach * ry, cx + reach * rx + 1, cy + reach * ry + 1, image);
    // At most 8 percent; strengths above 1 count as 1.
    const float pull = -0.08f * std::min(strength, 1.f);
    warp(image, area, [&](float x, float y) {
        const float nx = (x - cx) / rx, ny = (y - cy) / ry, distance = std::hypot(nx, ny);
        // Above the brows only the sides move, so that the forehead keeps its shape.
        const float above = 1 - smoothstep((y + 0.5f - brows) / (0.12f * face.face_h));
        // Well below the brows the weight is 1 everywhere. At and above them it is 0 up to 0.75 of
        // the half width and rises to 1 at the full half width.
        const float weight = 1 - (1 - smoothstep((std::abs(nx) - 0.75f) * 4)) * above;
        // Nothing moves at the centre; the effect is greatest at 1.2 radii and gone at 1.6, so
        // features stay nearly in place while the outline shrinks.
        const float ring = smoothstep(distance / 1.2f) * (1 - smoothstep((distance - 1.2f) / 0.4f));
        // A full pull of -0.08 gives 1 / 0.92 - 1, about 0.087: the colour comes from 8.7 percent
        // farther out, which draws the outline inwards.
        const float outwards = 1 / (1 + pull * ring * weight) - 1;
        return held_at_border(image, x, y, {(x - cx) * outwards, (y - cy) * outwards}, 0.3f * rx);
    });
}
