/*
 * Evens blotchy colour and lifts shadows, face by face. areas_around picks the usable faces and
 * their rectangles, and each_face runs the work so that faces that touch follow one another. For
 * each face, coarse fields of targets and weights are computed per cell, then expanded along the
 * runs of marked skin for a row function to apply. Claims is shared by the faces of one call and
 * gives a cell to one face only, so overlapping faces do not change a pixel's cell twice.
 */
#include "engine/face_masks.h"
#include "engine/rows/pixel_rows.h"
#include "engine/skin_kernels.h"
#include "engine/skin_runs.h"

#include <array>
#include <span>

namespace {

// The part of the picture around a face, in shares of the face's size. Starts at a whole cell.
Area around(const FaceRecord &face, const ImageBuffer &image, float side, float above, float below) {
    return whole_cells(clipped(face.centre_x - side * face.face_w, face.centre_y - above * face.face_h,
                               face.centre_x + side * face.face_w + 1, face.centre_y + below * face.face_h + 1, image));
}

bool can_be_evened(const FaceRecord &face) {
    // One test on the sum covers both coordinates, since infinity or NaN in either leaves the sum
    // not finite.
    return has_all_points(face) && std::isfinite(face.centre_x + face.centre_y) && std::isfinite(face.face_w) &&
           std::isfinite(face.face_h) && face.face_w >= 24 && face.face_h >= 24;
}

// 1 in the middle, fading to 0 at the rim. Too small a zone never applies.
struct Zone {
    float x, y, rx, ry;
    float start; // of the fading, as a share of the squared radius

    float operator()(float px, float py) const {
        // This also keeps the divisions below away from a radius of 0.
        if (rx < 1 || ry < 1) return 0;
        const float nx = (px - x) / rx, ny = (py - y) / ry;
        // With a start of 0.35 the zone is full out to about 0.59 of its radius, the root of 0.35.
        return 1 - smoothstep((nx * nx + ny * ny - start) / (1 - start));
    }
};

// Points into the list of faces, which must outlive it.
struct FaceArea {
    const FaceRecord *face;
    Area area;
    uint8_t number; // from 1 on
};

std::vector<FaceArea> areas_around(const FaceList &faces, const ImageBuffer &image, float side, float above,
                                   float below) {
    constexpr int smallest = 5;
    std::vector<FaceArea> found;
    for (const FaceRecord &face : faces) {
        if (!can_be_evened(face)) continue;
        const Area area = around(face, image, side, above, below);
        if (area.width() >= smallest && area.height() >= smallest)
            found.push_back({&face, area, uint8_t(found.size() + 1)});
    }
    return found;
}

// A large group is worked on face by face side by side, as each of them is small. Faces that touch keep their order.
template <class Work>
void each_face(std::vector<FaceArea> waiting, Work work) {
    const auto touch = [](const Area &a, const Area &b) {
        // The margin of one cell also separates faces whose rectangles merely lie side by side, as
        // they could share cells at the border.
        return a.left <= b.right + cell_size && b.left <= a.right + cell_size && a.top <= b.bottom + cell_size &&
               b.top <= a.bottom + cell_size;
    };
    // The first waiting face has none before it, so each round finishes at least one and the loop
    // ends.
    while (!waiting.empty()) {
        std::vector<FaceArea> ready, later;
        for (const FaceArea &face : waiting) {
            // Checks against those that still wait themselves, which preserves the order. If A
            // touches B and B touches C, C waits for B although it is clear of A, and three rounds
            // follow.
            const auto before = std::span(waiting.data(), size_t(&face - waiting.data()));
            const bool free =
                std::ranges::none_of(before, [&](const FaceArea &other) { return touch(face.area, other.area); });
            (free ? ready : later).push_back(face);
        }
        // A small group runs one after another, and the work can still spread its rows over the
        // threads.
        if (int(ready.size()) < parallel_width()) {
            std::ranges::for_each(ready, work);
        } else {
            parallel_parts(int(ready.size()), [&](int i, int) { work(ready[i]); });
        }
        waiting = std::move(later);
    }
}

// Where faces overlap, each cell belongs to the first of them.
class Claims {
public:
    explicit Claims(const ImageBuffer &image) : owners_(cells_for(image.width), cells_for(image.height), 0) {}

    // Takes coordinates in pixels of the picture. A face may claim its own cell again. No lock is
    // needed because faces that could meet in a cell never run in the same round of each_face.
    bool claim(float column, float row, uint8_t face) {
        uint8_t &owner = owners_.row(int(row) / cell_size)[int(column) / cell_size];
        if (owner == 0) owner = face;
        return owner == face;
    }

private:
    BytePlane owners_;
};

// What the skin around each cell of a face looks like, and how far to move towards it.
struct EvenTone {
    Field cb, cr, lift, amount;
};

class ToneEvener {
public:
    // Features and light are taken once, before any face is changed. The picture is held by
    // reference, so look_at sees what earlier faces have done to it when it gathers colour.
    ToneEvener(const ImageBuffer &image, const BytePlane &skin, const FaceList &faces, float amount)
        : image_(image), skin_(skin), amount_(amount), features_(feature_field(faces, image.width, image.height, 0)),
          light_(shrink(image).luma()), claims_(image) {}

    // Returns fields that start at the corner of the area, not of the picture. Call it for a face
    // before changing that face, and in the order of each_face, since it claims cells.
    EvenTone look_at(const FaceRecord &face, const Area &area, uint8_t number) {
        const int left = area.left / cell_size, top = area.top / cell_size;
        const int width = cells_for(area.width()), height = cells_for(area.height());
        const Field features = crop(features_, left, top, width, height);
        Field light = crop(light_, left, top, width, height);
        blur(light, std::clamp(int(std::lround(0.012f * face.face_w)), 2, 10), 1);

        // Weighted by skin, so that hair, lips and background do not count.
        auto [skin, colour] = shrink_skin(image_, skin_, area);
        const int reach = std::clamp(int(std::lround(0.07f * face.face_w)), 4, 64);
        // Coverage and colours get the same factor and the same blur, so dividing them later gives
        // a mean over skin alone. A skin cell of blue 100 beside an empty one blurs to 50 with
        // coverage 0.5, which is 100 again.
        for (Field *field : {&skin, &colour.blue, &colour.green, &colour.red}) {
            for (size_t i = 0; i < field->cells.size(); ++i)
                field->cells[i] *= 1 - features.cells[i];
            blur(*field, reach, 1);
        }

        EvenTone tone{Field(width, height), Field(width, height), Field(width, height), Field(width, height)};
        const Zone whole{face.centre_x, face.centre_y, 0.54f * face.face_w, 0.58f * face.face_h, 0.38f};
        each_cell(area, [&](int x, int y, float column, float row) {
            // The floor of 0.01 avoids a division by 0 where there is no skin; such cells get no
            // amount anyway.
            const float coverage = skin.row(y)[x], share = 1 / std::max(coverage, 0.01f), on_face = whole(column, row);
            const float b = colour.blue.row(y)[x] * share, g = colour.green.row(y)[x] * share,
                        r = colour.red.row(y)[x] * share;
            tone.cb.row(y)[x] = 0.5f * b - 0.168736f * r - 0.331264f * g;
            tone.cr.row(y)[x] = 0.5f * r - 0.418688f * g - 0.081312f * b;
            const float darker = 0.299f * r + 0.587f * g + 0.114f * b - light.row(y)[x];
            // Moves half way to the surroundings, by 4 at most: a cell darker by 6 is lifted by 3.
            // Differences from 10 to 22 fade out.
            tone.lift.row(y)[x] = (1 - smoothstep((std::abs(darker) - 10) / 12)) * std::clamp(darker / 2, -4.f, 4.f);
            // The claim has to come last. Otherwise a face would take cells that it does not
            // change and block them for the next one.
            const bool own = coverage >= 0.5f && on_face > 0.001f && claims_.claim(column, row, number);
            tone.amount.row(y)[x] = own ? (1 - features.row(y)[x]) * on_face * amount_ *
                                              smoothstep((coverage - 0.5f) / 0.35f) *
                                              (1 - smoothstep((edge(light, x, y) - 3) / 9))
                                        : 0;
        });
        return tone;
    }

private:
    // The difference between two pixels on both sides of a cell's middle.
    static float edge(const Field &light, int x, int y) {
        const float *row = light.row(y);
        // At the rim the cell itself stands in for the missing neighbour.
        const float dx = row[std::min(x + 1, light.width - 1)] - row[std::max(x - 1, 0)];
        const float dy = light.row(std::min(y + 1, light.height - 1))[x] - light.row(std::max(y - 1, 0))[x];
        return std::max(std::abs(dx), std::abs(dy)) / cell_size;
    }

    const ImageBuffer &image_;
    const BytePlane &skin_;
    const float amount_;
    const Field features_, light_;
    Claims claims_;
};

// Under the eyes, at their outer corners, and the folds between nose and mouth.
std::array<Zone, 5> shadow_zones(const FaceRecord &face) {
    const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
    const Point nose = centre_of(face, landmarks::nose), lips = centre_of(face, landmarks::lips);
    const float w = face.face_w, h = face.face_h, start = 0.35f;
    // The minimum keeps the folds from vanishing when nose and lips lie close together. With the
    // nose at 100, the lips at 140 and h = 200, the half height is 26 around 120.
    const float fold = std::max(0.65f * (lips.y - nose.y), 0.08f * h), fold_y = (nose.y + lips.y) / 2;
    return {Zone{face.centre_x, face.centre_y - 0.3f * h, 0.34f * w, 0.13f * h, start},
            {std::max(left.x, right.x) + 0.12f * w, right.y + 0.035f * h, 0.11f * w, 0.12f * h, start},
            {std::min(left.x, right.x) - 0.12f * w, left.y + 0.035f * h, 0.11f * w, 0.12f * h, start},
            {lips.x + 0.19f * w, fold_y, 0.075f * w, fold, start},
            {lips.x - 0.19f * w, fold_y, 0.075f * w, fold, start}};
}

// The luma of an area with one more pixel around it. Edges of the picture repeat.
BytePlane luma_around(const ImageBuffer &image, const Area &area) {
    // The border gives lift_shadows the neighbours it reads. Row y here is row area.top + y - 1 of
    // the picture.
    BytePlane luma(area.width() + 2, area.height() + 2);
    each_row(luma, [&](int y) {
        const uint8_t *row = image.row(std::clamp(area.top + y - 1, 0, image.height - 1));
        uint8_t *out = luma.row(y);
        pixel_rows().luma(row + size_t(area.left) * 4, out + 1, area.width());
        pixel_rows().luma(row + size_t(std::max(area.left - 1, 0)) * 4, out, 1);
        pixel_rows().luma(row + size_t(std::min(area.right, image.width - 1)) * 4, out + area.width() + 1, 1);
    });
    return luma;
}

} // namespace

void even_skin_tone(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, float amount) {
    if (amount <= 0.001f || image.empty() || faces.empty() || skin.empty()) return;
    ToneEvener evener(image, skin, faces, std::min(amount, 1.f));
    // The rectangle is wider than the zone of 0.54 by 0.58 in look_at, so the blur sees some skin
    // beyond the part that changes.
    each_face(areas_around(faces, image, 0.62f, 0.66f, 0.62f), [&](const FaceArea &part) {
        const Area &area = part.area;
        const EvenTone tone = evener.look_at(*part.face, area, part.number);
        each_skin_run(skin, area, [&](int x, int y, int n) {
            FieldRun cb, cr, lift, weight;
            // The fields count from the corner of the area, while picture and mask keep their own
            // coordinates.
            const int column = x - area.left, row = y - area.top;
            expand(tone.cb, column, row, n, cb);
            expand(tone.cr, column, row, n, cr);
            expand(tone.lift, column, row, n, lift);
            expand(tone.amount, column, row, n, weight);
            pixel_rows().shift_tone(image.row(y) + size_t(x) * 4, skin.row(y) + x, {cb, cr, lift, weight}, n);
        });
    });
}

void lift_face_shadows(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, bool keep_moles, float lift,
                       float zone_lift) {
    if ((lift <= 0.001f && zone_lift <= 0.001f) || image.empty() || faces.empty() || skin.empty()) return;
    const Field features = feature_field(faces, image.width, image.height, 0);
    Claims claims(image);
    each_face(areas_around(faces, image, 0.58f, 0.62f, 0.58f), [&](const FaceArea &part) {
        const FaceRecord &face = *part.face;
        const Area &area = part.area;
        // A copy from before the change, so rows written side by side do not disturb the edges and
        // differences measured from it.
        const BytePlane luma = luma_around(image, area);
        const BytePlane blurred = box_blur(luma, std::clamp(int(std::lround(0.012f * face.face_w)), 2, 8));
        const Zone whole{face.centre_x, face.centre_y, 0.54f * face.face_w, 0.57f * face.face_h, 0.35f};
        const std::array<Zone, 5> zones = shadow_zones(face);
        Field weight(cells_for(area.width()), cells_for(area.height())), zone_weight(weight.width, weight.height);
        each_cell(area, [&](int x, int y, float column, float row) {
            const float here = whole(column, row);
            const bool own = here >= 0.01f && claims.claim(column, row, part.number);
            // The features cover the whole picture, hence the index from picture coordinates
            // instead of x and y.
            weight.row(y)[x] = own ? here * (1 - features.row(int(row) / cell_size)[int(column) / cell_size]) : 0;
            float strongest = 0;
            // Takes the strongest zone and not the sum, so overlapping zones do not lift twice.
            for (const Zone &zone : zones)
                strongest = std::max(strongest, zone(column, row));
            zone_weight.row(y)[x] = strongest;
        });
        each_skin_run(skin, area, [&](int x, int y, int n) {
            FieldRun weights, zone_weights;
            const int column = x - area.left, row = y - area.top;
            expand(weight, column, row, n, weights);
            expand(zone_weight, column, row, n, zone_weights);
            // The offsets of 1 skip the border of luma_around, so row + 1 is the row of the pixel
            // itself. When moles are kept, the zone lift fades from a darkness of 14 instead of
            // 22, which leaves deep spots dark.
            pixel_rows().lift_shadows(image.row(y) + size_t(x) * 4, skin.row(y) + x,
                                      {.above = luma.row(row) + column + 1,
                                       .row = luma.row(row + 1) + column + 1,
                                       .below = luma.row(row + 2) + column + 1,
                                       .blurred = blurred.row(row + 1) + column + 1,
                                       .weight = weights,
                                       .zone_weight = zone_weights,
                                       .lift = lift,
                                       .zone_lift = zone_lift > 0.001f ? zone_lift : 0,
                                       .deepest = keep_moles ? 14.f : 22.f},
                                      n);
        });
    });
}
