/*
 * Turns faces into masks that say where skin kernels may work. The skin mask is learnt on a
 * shrunken photo: cheek samples give each face its typical colour, every small row is scored
 * against those colours, and the result is enlarged, checked against the real pixels and faded
 * around brows, eyes and lips. The feature field instead fills landmark polygons on a coarse grid,
 * and the region mask needs little more than the face's box. Work is split by rows, and a worker
 * writes just its own rows, so the masks need no locks.
 */
#include "engine/face_masks.h"

#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"
#include "engine/rows/pixel_rows.h"
#include "platform/worker_pool/worker_pool.h"

namespace {

// Adds to each cell the share of its pixels that lie in the polygon.
void fill_polygon(const FaceRecord &face, landmarks::Run run, int first_row, int end_row, Field &field) {
    if (face.points.size() < size_t(run.first + run.count)) return;
    const Point *points = face.points.data() + run.first;
    const auto [top, bottom] =
        std::minmax_element(points, points + run.count, [](const Point &a, const Point &b) { return a.y < b.y; });
    std::vector<float> crossings;
    // Limited to the worker's own rows, since the same polygon is handed to every worker and its
    // cells are added to, not set.
    for (int y = std::max(int(top->y), first_row); y <= std::min(int(bottom->y), end_row - 1); ++y) {
        crossings.clear();
        for (int i = 0; i < run.count; ++i) {
            const Point &a = points[i], &b = points[(i + 1) % run.count];
            // An edge counts when its ends lie on different sides of the row, with an end exactly
            // on the row counted as below. A corner is thus not counted twice by an edge passing
            // through it, the crossings come in pairs, and a level edge is skipped before its zero
            // height could divide.
            if ((y >= a.y) != (y >= b.y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
        }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            const int end = int(std::min(crossings[i + 1], field.width * cell_size - 1.f)) + 1;
            for (int x = std::max(crossings[i], 0.f); x < end;) {
                // Cuts the span at cell borders. Were cells 4 pixels wide, pixels 2 to 6 would add
                // 2/16 to the first cell and 3/16 to the second; the rows of a cell add up to its
                // covered share.
                const int next = std::min((x / cell_size + 1) * cell_size, end);
                field.row(y / cell_size)[x / cell_size] += float(next - x) / (cell_size * cell_size);
                x = next;
            }
        }
    }
}

// Typical skin of one face, and where the face is.
struct SkinStats {
    float a, b; // medians
    // In pixels of the full photo, which is why score_row() multiplies small coordinates by the
    // factor.
    float centre_x, box_y, box_w, box_h;
};

// The photo at 256 to 511 pixels on its shorter side, in L*a*b*: enough to learn and judge skin colours.
struct SmallPhoto {
    int factor;
    FloatPlane l, a, b;

    // 4000 × 3000 gives 3000 / 256 = 11 and a small photo of 364 × 273. Pictures with a shorter
    // side below 512 keep their size.
    explicit SmallPhoto(const ImageBuffer &image) : factor(std::max(std::min(image.width, image.height) / 256, 1)) {
        const int width = (image.width + factor - 1) / factor, height = (image.height + factor - 1) / factor;
        l = a = b = FloatPlane(width, height);
        parallel_rows(0, height, [&](int begin, int end) {
            std::vector<uint8_t> pixels(size_t(width) * 4);
            for (int y = begin; y < end; ++y) {
                // One pixel is picked out of each block, without averaging. The sizes are rounded
                // up, yet the last pick stays inside: 363 × 11 = 3993 of 4000.
                const uint8_t *row = image.row(y * factor);
                for (int x = 0; x < width; ++x)
                    std::copy_n(row + size_t(x) * factor * 4, 4, &pixels[size_t(x) * 4]);
                pixel_rows().to_lab(pixels.data(), l.row(y), a.row(y), b.row(y), width);
            }
        });
    }
};

// Reorders the values and needs at least one. For an even count it takes the upper of the two
// middle ones, so the fourth smallest of six.
float median(std::vector<float> &values) {
    const auto middle = values.begin() + values.size() / 2;
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

// Looks at the cheeks, beside the nose. False when hardly anything there has the colour of skin.
bool learn_skin(const SmallPhoto &photo, const FaceRecord &face, SkinStats &stats) {
    const float f = photo.factor;
    // Written as a negation so that NaN fails too. The sum is finite only if its parts are, which
    // keeps the conversions to int below meaningful.
    if (!(face.box_w >= 4 && face.box_h >= 4) || !std::isfinite(face.box_w + face.box_h + face.centre_x + face.box_y))
        return false;
    const int left = std::max(0.f, (face.centre_x - 0.36f * face.box_w) / f);
    const int right = std::min(photo.l.width - 1.f, (face.centre_x + 0.36f * face.box_w) / f);
    const int top = std::max(0.f, (face.box_y + 0.3f * face.box_h) / f);
    const int bottom = std::min(photo.l.height - 1.f, (face.box_y + 0.76f * face.box_h) / f);
    std::vector<float> as, bs;
    for (int y = top; y <= bottom; ++y) {
        const float ny = (f * y - face.box_y) / face.box_h;
        if (ny < 0.38f || ny > 0.7f) continue;
        for (int x = left; x <= right; ++x) {
            const float l = photo.l.row(y)[x], a = photo.a.row(y)[x], b = photo.b.row(y)[x];
            // Leaves out a strip of a tenth of the face's width on both sides of its middle. The
            // limits after it drop samples that are too dark, too bright or of a colour far from
            // skin, so that beards, glasses or highlights pull less on the medians.
            const bool on_nose = std::abs(f * x - face.centre_x) / face.box_w < 0.1f;
            if (on_nose || l <= 20 || l >= 94 || a <= 3 || a >= 36 || b <= -5 || b >= 44) continue;
            as.push_back(a);
            bs.push_back(b);
        }
    }
    // Fewer than six samples say too little about a colour; the face then contributes no skin of
    // its own.
    if (as.size() < 6) return false;
    stats = {median(as), median(bs), face.centre_x, face.box_y, face.box_w, face.box_h};
    return true;
}

// Raises the scores of one row where skin like that of this face may be: on the face, neck and upper chest, widening
// downwards.
void score_row(const SkinStats &s, const SmallPhoto &photo, int y, float *scores) {
    const float factor = photo.factor, down = (factor * y - s.box_y) / s.box_h;
    // `down` counts face heights from the top of the box. The weight rises from 0 at -0.28 to 1 at
    // -0.06, holds until 2.6 and is gone at 4.5.
    const float weight = smoothstep((down + 0.28f) / 0.22f) * (1 - smoothstep((down - 2.6f) / 1.9f));
    if (weight <= 0) return;
    // Half the width that is searched: 0.54 box widths down to 0.83 face heights, then widening to
    // 1.95 box widths at 1.96, where shoulders and chest may be.
    const float reach = (0.54f + 1.41f * smoothstep((down - 0.83f) / 1.13f)) * s.box_w;
    const int first = std::max(0.f, (s.centre_x - reach) / factor);
    const int last = std::min(photo.l.width - 1.f, (s.centre_x + reach) / factor);
    if (first > last) return;
    // All three pointers start at `first`. `from` and `step` give the place across the reach,
    // which runs from about -1 through 0 at the face's middle to about 1.
    pixel_rows().score_skin(
        photo.a.row(y) + first, photo.b.row(y) + first, scores + first,
        {.a = s.a, .b = s.b, .weight = weight, .from = (factor * first - s.centre_x) / reach, .step = factor / reach},
        last - first + 1);
}

BytePlane small_skin_mask(const SmallPhoto &photo, const std::vector<SkinStats> &faces) {
    const int width = photo.l.width, height = photo.l.height;
    BytePlane colour(width, height), light(width, height);
    parallel_rows(0, height, [&](int begin, int end) {
        std::vector<float> scores(width);
        for (int y = begin; y < end; ++y) {
            // The scores of all faces gather in one row before it is gated, so they have to start
            // from zero for each row.
            std::fill(scores.begin(), scores.end(), 0.f);
            for (const SkinStats &face : faces)
                score_row(face, photo, y, scores.data());
            pixel_rows().gate_light(scores.data(), photo.l.row(y), colour.row(y), light.row(y), width);
        }
    });
    // Spreads the light mask over its surroundings, by 11 cells for a width of 364, and softens
    // it. The minimum with the colour mask then takes back whatever spilled over cells that don't
    // have the colour of skin.
    const int radius = std::max(width / 32, 1);
    light = box_blur(max_filter(light, radius), radius);
    for (size_t i = 0; i < light.cells.size(); ++i)
        light.cells[i] = std::min(light.cells[i], colour.cells[i]);
    return light;
}

// Brings the small mask to full size and takes out pixels that are bluish, greenish, very dark or blown out: they are
// not skin, whatever lies around them.
BytePlane full_skin_mask(const ImageBuffer &image, const BytePlane &small, int factor) {
    // From the middle of one cell to that of the next, all have the same weights.
    const int middle = factor / 2;
    // A factor of 4 gives 0.125, 0.375, 0.625 and 0.875; a factor of 3 gives 0, 1/3 and 2/3. The
    // pattern starts at a cell's middle pixel.
    std::vector<float> weights;
    for (int i = 0; i < factor; ++i)
        weights.push_back((float(i + middle) + 0.5f) / float(factor) - 0.5f);

    BytePlane mask(image.width, image.height);
    parallel_rows(0, image.height, [&](int begin, int end) {
        std::vector<float> mixed(small.width + 2), score((small.width + 2) * factor); // with an edge on both sides
        for (int y = begin; y < end; ++y) {
            // Adding the factor before dividing keeps the numerator from going negative. With a
            // factor of 4, y = 0 gives row -1 and y = 2 gives row 0. Rows beyond the edge are
            // replaced by the nearest one.
            const int row = (y - middle + factor) / factor - 1; // the last whose middle lies above
            const float weight = weights[(y - middle + factor) % factor];
            const uint8_t *upper = small.row(std::max(row, 0)), *lower = small.row(std::min(row + 1, small.height - 1));
            int first = small.width, last = -1;
            for (int x = 0; x < small.width; ++x) {
                mixed[x + 1] = float(upper[x]) + weight * float(lower[x] - upper[x]);
                if (mixed[x + 1] == 0) continue;
                first = std::min(first, x);
                last = x;
            }
            mixed.front() = mixed[1];
            mixed.back() = mixed[small.width];
            // Pixels outside the middles of the neighbouring cells can't be above zero. With a
            // factor of 4 and values in cells 10 to 12, the work covers pixels 38 to 53. In a row
            // of zeros both ends coincide, and the two fills clear it all.
            const int from = std::clamp((first - 1) * factor + middle, 0, image.width);
            const int to = std::clamp((last + 1) * factor + middle, from, image.width);
            for (int x = first - 1; x <= last; ++x) {
                const float here = mixed[x + 1], change = mixed[x + 2] - here;
                // Pixel p lies at score[factor + p]; the extra cell in front leaves room for the
                // half cell before the first middle.
                float *values = score.data() + (x + 1) * factor + middle;
                for (int i = 0; i < factor; ++i)
                    values[i] = here + weights[i] * change;
            }
            uint8_t *out = mask.row(y);
            std::fill(out, out + from, 0);
            pixel_rows().skin_gate(image.row(y) + size_t(from) * 4, score.data() + factor + from, out + from,
                                   to - from);
            std::fill(out + to, out + image.width, 0);
        }
    });
    return mask;
}

// Reads the points unchecked, so the caller makes sure that the face has them all. The mask is
// multiplied, so where features overlap the fading adds up and never brightens.
void fade_feature(const FaceRecord &face, landmarks::Run run, float pad, int first_row, int end_row, BytePlane &mask) {
    const Point *points = face.points.data() + run.first;
    Point low = points[0], high = points[0];
    for (int i = 0; i < run.count; ++i) {
        if (!std::isfinite(points[i].x + points[i].y)) return;
        low = {std::min(low.x, points[i].x), std::min(low.y, points[i].y)};
        high = {std::max(high.x, points[i].x), std::max(high.y, points[i].y)};
    }
    if (high.x - low.x < 1) return;
    const float rx = 0.55f * (high.x - low.x) + pad, ry = 0.55f * (high.y - low.y) + pad;
    const float cx = (low.x + high.x) / 2, cy = (low.y + high.y) / 2;
    const int left = std::max(0.f, cx - 1.5f * rx), right = std::min(mask.width - 1.f, cx + 1.5f * rx);
    for (int y = std::max(int(cy - 1.5f * ry), first_row); y < end_row && y <= cy + 1.5f * ry; ++y)
        for (int x = left; x <= right; ++x) {
            const float nx = (x - cx) / rx, ny = (y - cy) / ry;
            uint8_t &cell = mask.row(y)[x];
            // The squared distance is 1 on the ellipse, where the mask is still zero, and 2.25 at
            // 1.5 radii, where it is back to its full value. That is why the loops end at 1.5
            // radii.
            cell = to_byte(smoothstep((nx * nx + ny * ny - 1) / 1.25f) * cell);
        }
}

} // namespace

Field feature_field(const FaceList &faces, int width, int height, int feather) {
    Field sharp(cells_for(width), cells_for(height));
    parallel_rows(0, sharp.height, [&](int begin, int end) {
        std::fill(sharp.row(begin), sharp.row(end), 0.f);
        for (const FaceRecord &face : faces)
            for (const landmarks::Run run :
                 {landmarks::brows, landmarks::left_eye, landmarks::right_eye, landmarks::nose, landmarks::lips})
                fill_polygon(face, run, begin * cell_size, std::min(end * cell_size, height), sharp);
        for (float *cell = sharp.row(begin); cell < sharp.row(end); ++cell)
            *cell = std::min(*cell, 1.f); // where polygons or faces overlap
    });
    if (feather == 0) return sharp;
    Field soft = sharp;
    // Blurring also lowers the inside of a feature near its rim. The maximum with the sharp field
    // restores it, leaving the fade on the outside alone.
    blur(soft, feather, 1);
    each_row(soft, [&](int y) {
        for (int x = 0; x < soft.width; ++x)
            soft.row(y)[x] = std::max(soft.row(y)[x], sharp.row(y)[x]);
    });
    return soft;
}

BytePlane build_skin_mask(const ImageBuffer &image, const FaceList &faces) {
    if (image.width <= 0 || image.height <= 0 || faces.empty()) return {};
    const SmallPhoto photo(image);
    std::vector<SkinStats> skins;
    for (const FaceRecord &face : faces)
        if (SkinStats stats; learn_skin(photo, face, stats)) skins.push_back(stats);
    if (skins.empty()) return {};
    BytePlane mask = full_skin_mask(image, small_skin_mask(photo, skins), photo.factor);
    parallel_rows(0, mask.height, [&](int begin, int end) {
        // Includes faces whose own skin could not be learnt, as the mask of a neighbour may reach
        // them.
        for (const FaceRecord &face : faces) {
            if (!has_all_points(face)) continue;
            // A face 400 pixels wide has a pad of 7.2, which makes 10.8 around the brows and 5.4
            // around the lips.
            const float pad = std::max(0.018f * face.face_w, 1.f);
            fade_feature(face, landmarks::left_brow, 1.5f * pad, begin, end, mask);
            fade_feature(face, landmarks::right_brow, 1.5f * pad, begin, end, mask);
            fade_feature(face, landmarks::left_eye, pad, begin, end, mask);
            fade_feature(face, landmarks::right_eye, pad, begin, end, mask);
            fade_feature(face, landmarks::lips, 0.75f * pad, begin, end, mask);
        }
    });
    return mask;
}

namespace {

void draw_soft_ellipse(BytePlane &mask, float cx, float cy, float rx, float ry) {
    if (rx < 4 || ry < 4) return;
    constexpr float inner = 0.72f, outer = 1.18f;
    const int left = std::max(0.f, cx - outer * rx), right = std::min(float(mask.width), cx + outer * rx + 1);
    const int top = std::max(0.f, cy - outer * ry), bottom = std::min(float(mask.height), cy + outer * ry + 1);
    for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x) {
            const float e = std::hypot((x - cx) / rx, (y - cy) / ry);
            // 255 up to 0.72 of the radius, 127 at 0.95 and 0 from 1.18 on. The maximum joins
            // overlapping ellipses without a seam.
            const uint8_t value = 255 * smoothstep(1 - (e - inner) / (outer - inner));
            mask.row(y)[x] = std::max(mask.row(y)[x], value);
        }
}

void cut_out(BytePlane &mask, Point eye, float radius) {
    const int n = radius;
    for (int dy = -n; dy <= n; ++dy)
        for (int dx = -n; dx <= n; ++dx) {
            const int x = int(eye.x) + dx, y = int(eye.y) + dy;
            if (x < 0 || y < 0 || x >= mask.width || y >= mask.height) continue;
            // Falls to zero at the eye's centre and leaves the mask as it is from the radius
            // outwards.
            mask.row(y)[x] *= smoothstep(std::hypot(dx, dy) / radius);
        }
}

} // namespace

BytePlane build_face_region_mask(const FaceRecord &face, int width, int height, bool cut_eyes) {
    BytePlane mask(width, height, 0);
    // A box too small for the first ellipse gives a mask of zeros, in the full size.
    if (face.points.size() <= 2 || 0.6f * face.box_w < 4 || 0.52f * face.box_h < 4) return mask;
    draw_soft_ellipse(mask, face.centre_x, face.box_y + 0.58f * face.box_h, 0.6f * face.box_w, 0.52f * face.box_h);
    // Narrower and lower than the first: its half height of 0.7 around 0.86 reaches past the chin,
    // down the neck.
    draw_soft_ellipse(mask, face.centre_x, face.box_y + 0.86f * face.box_h, 0.36f * face.box_w, 0.7f * face.box_h);
    if (const float radius = eye_radius(face); cut_eyes && radius > 1) {
        cut_out(mask, centre_of(face, landmarks::left_eye), 1.1f * radius);
        cut_out(mask, centre_of(face, landmarks::right_eye), 1.1f * radius);
    }
    // A shorter side of 3000 gives 12 × 0.8, cut to 9. Small pictures come to 1 and are raised to
    // 2 below.
    const int radius = std::max(0.004f * std::min(width, height), 2.f) * 0.8f;
    return box_blur(mask, std::max(radius, 2), 2);
}
