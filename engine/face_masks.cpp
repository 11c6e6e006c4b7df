#include "engine/face_masks.h"

#include "engine/kernel_maths.h"
#include "engine/lab_colour.h"
#include "engine/plane_filters.h"
#include "platform/worker_pool/worker_pool.h"

namespace {

void fill_polygon(const FaceRecord &face, landmarks::Run run, BytePlane &plane) {
    if (face.points.size() < size_t(run.first + run.count)) return;
    const Point *points = face.points.data() + run.first;
    const auto [top, bottom] =
        std::minmax_element(points, points + run.count, [](const Point &a, const Point &b) { return a.y < b.y; });
    std::vector<float> crossings;
    for (int y = std::max(int(top->y), 0); y <= std::min(int(bottom->y), plane.height - 1); ++y) {
        crossings.clear();
        for (int i = 0; i < run.count; ++i) {
            const Point &a = points[i], &b = points[(i + 1) % run.count];
            if ((y >= a.y) != (y >= b.y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
        }
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            const int from = std::max(crossings[i], 0.f), to = std::min(crossings[i + 1], plane.width - 1.f);
            if (from <= to) std::fill(plane.row(y) + from, plane.row(y) + to + 1, 255);
        }
    }
}

// Typical skin of one face, and where the face is.
struct SkinStats {
    float a, b; // medians
    float centre_x, box_y, box_w, box_h;
};

// The photo at 256 to 511 pixels on its shorter side: enough to learn and judge skin colours.
struct SmallPhoto {
    int factor;
    Plane<Lab> lab;

    explicit SmallPhoto(const ImageBuffer &image)
        : factor(std::max(std::min(image.width, image.height) / 256, 1)),
          lab((image.width + factor - 1) / factor, (image.height + factor - 1) / factor) {
        parallel_rows(0, lab.height, [&](int begin, int end) {
            for (int y = begin; y < end; ++y)
                for (int x = 0; x < lab.width; ++x) {
                    const uint8_t *pixel = image.row(y * factor) + size_t(x) * factor * 4;
                    lab.row(y)[x] = to_lab(pixel[2], pixel[1], pixel[0]);
                }
        });
    }
};

float median(std::vector<float> &values) {
    const auto middle = values.begin() + values.size() / 2;
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

// Looks at the cheeks, beside the nose. False when hardly anything there has the colour of skin.
bool learn_skin(const SmallPhoto &photo, const FaceRecord &face, SkinStats &stats) {
    const float f = photo.factor;
    if (!(face.box_w >= 4 && face.box_h >= 4) || !std::isfinite(face.box_w + face.box_h + face.centre_x + face.box_y))
        return false;
    const int left = std::max(0.f, (face.centre_x - 0.36f * face.box_w) / f);
    const int right = std::min(photo.lab.width - 1.f, (face.centre_x + 0.36f * face.box_w) / f);
    const int top = std::max(0.f, (face.box_y + 0.3f * face.box_h) / f);
    const int bottom = std::min(photo.lab.height - 1.f, (face.box_y + 0.76f * face.box_h) / f);
    std::vector<float> as, bs;
    for (int y = top; y <= bottom; ++y) {
        const float ny = (f * y - face.box_y) / face.box_h;
        if (ny < 0.38f || ny > 0.7f) continue;
        for (int x = left; x <= right; ++x) {
            const Lab &lab = photo.lab.row(y)[x];
            const bool on_nose = std::abs(f * x - face.centre_x) / face.box_w < 0.1f;
            if (on_nose || lab.l <= 20 || lab.l >= 94 || lab.a <= 3 || lab.a >= 36 || lab.b <= -5 || lab.b >= 44)
                continue;
            as.push_back(lab.a);
            bs.push_back(lab.b);
        }
    }
    if (as.size() < 6) return false;
    stats = {median(as), median(bs), face.centre_x, face.box_y, face.box_w, face.box_h};
    return true;
}

// 1 on the face, neck and upper chest, widening downwards; 0 far from them.
float place_score(const SkinStats &s, float x, float y) {
    const float nx = std::abs(x - s.centre_x) / s.box_w, ny = (y - s.box_y) / s.box_h;
    if (ny > 4.5f || ny < -0.28f || nx > 1.95f) return 0;
    const float half_width = 0.54f + 1.41f * smoothstep((ny - 0.83f) / 1.13f);
    return smoothstep((ny + 0.28f) / 0.22f) * (1 - smoothstep((nx - 0.76f * half_width) / (0.24f * half_width))) *
           (1 - smoothstep((ny - 2.6f) / 1.9f));
}

float colour_score(const SkinStats &s, const Lab &lab) {
    const float a = lab.a - s.a, b = lab.b - s.b;
    return (1 - smoothstep((a - 16) / 8)) * smoothstep((a + 13.5f) / 5) * (1 - smoothstep((b - 18) / 10)) *
           smoothstep((b + 18) / 9);
}

BytePlane small_skin_mask(const SmallPhoto &photo, const std::vector<SkinStats> &faces) {
    const int width = photo.lab.width, height = photo.lab.height;
    BytePlane colour(width, height), light(width, height);
    parallel_rows(0, height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            for (int x = 0; x < width; ++x) {
                const Lab &lab = photo.lab.row(y)[x];
                float score = 0;
                for (const SkinStats &s : faces) {
                    const float place = place_score(s, float(x * photo.factor), float(y * photo.factor));
                    if (place > score) score = std::max(score, place * colour_score(s, lab));
                }
                colour.row(y)[x] = to_byte(255 * score);
                light.row(y)[x] =
                    to_byte(255 * score * smoothstep((lab.l - 12) / 12) * (1 - 0.85f * smoothstep((lab.l - 86) / 10)));
            }
    });
    const int radius = std::max(width / 32, 1);
    max_filter(light, radius);
    box_blur(light, radius);
    for (size_t i = 0; i < light.cells.size(); ++i)
        light.cells[i] = std::min(light.cells[i], colour.cells[i]);
    return light;
}

// Where a full-size pixel lies between two of the small mask; weights in 1/256.
struct Between {
    int first, second, weight;
};

std::vector<Between> upsampling(int full, int small, int factor) {
    std::vector<Between> table(full);
    for (int i = 0; i < full; ++i) {
        const float t = (i + 0.5f) / factor - 0.5f, whole = std::floor(t);
        table[i] = {std::clamp(int(whole), 0, small - 1), std::clamp(int(whole) + 1, 0, small - 1),
                    int((t - whole) * 256 + 0.5f)};
    }
    return table;
}

// Full-size pixels that are bluish, greenish, very dark or blown out are not skin, whatever lies around them.
float skin_gate(const uint8_t *bgra) {
    const float b = bgra[0], g = bgra[1], r = bgra[2], light = 0.114f * b + 0.299f * r + 0.587f * g;
    return smoothstep((r - g - 1) * 0.125f) * (1 - smoothstep((light - 229) / 23)) * smoothstep((light - 35) / 30) *
           smoothstep((r - b - 4) / 14);
}

void fade_feature(BytePlane &mask, const FaceRecord &face, landmarks::Run run, float pad) {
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
    for (int y = std::max(0.f, cy - 1.5f * ry); y < mask.height && y <= cy + 1.5f * ry; ++y)
        for (int x = left; x <= right; ++x) {
            const float nx = (x - cx) / rx, ny = (y - cy) / ry;
            uint8_t &cell = mask.row(y)[x];
            cell = to_byte(smoothstep((nx * nx + ny * ny - 1) / 1.25f) * cell);
        }
}

} // namespace

BytePlane feature_mask(const FaceList &faces, int width, int height) {
    if (width <= 0 || height <= 0 || faces.empty()) return {};
    BytePlane mask(width, height, 0);
    for (const FaceRecord &face : faces)
        for (const landmarks::Run run :
             {landmarks::brows, landmarks::left_eye, landmarks::right_eye, landmarks::nose, landmarks::lips})
            fill_polygon(face, run, mask);
    return mask;
}

BytePlane soft_feature_mask(const FaceList &faces, int width, int height, int feather) {
    const BytePlane sharp = feature_mask(faces, width, height);
    BytePlane soft = sharp;
    box_blur(soft, feather);
    for (size_t i = 0; i < soft.cells.size(); ++i)
        soft.cells[i] = std::max(soft.cells[i], sharp.cells[i]);
    return soft;
}

BytePlane build_skin_mask(const ImageBuffer &image, const FaceList &faces) {
    if (image.width <= 0 || image.height <= 0 || faces.empty()) return {};
    const SmallPhoto photo(image);
    std::vector<SkinStats> skins;
    for (const FaceRecord &face : faces)
        if (SkinStats stats; learn_skin(photo, face, stats)) skins.push_back(stats);
    if (skins.empty()) return {};
    const BytePlane small = small_skin_mask(photo, skins);

    BytePlane mask(image.width, image.height);
    const std::vector<Between> columns = upsampling(mask.width, small.width, photo.factor);
    const std::vector<Between> rows = upsampling(mask.height, small.height, photo.factor);
    parallel_rows(0, mask.height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            const Between &v = rows[y];
            const uint8_t *upper = small.row(v.first), *lower = small.row(v.second), *pixel = image.row(y);
            for (int x = 0; x < mask.width; ++x, pixel += 4) {
                const Between &h = columns[x];
                const int above = upper[h.first] * (256 - h.weight) + upper[h.second] * h.weight;
                const int below = lower[h.first] * (256 - h.weight) + lower[h.second] * h.weight;
                const int score = (above * (256 - v.weight) + below * v.weight) >> 16;
                mask.row(y)[x] = score > 0 ? to_byte(skin_gate(pixel) * score) : 0;
            }
        }
    });

    for (const FaceRecord &face : faces) {
        if (!has_all_points(face)) continue;
        const float pad = std::max(0.018f * face.face_w, 1.f);
        fade_feature(mask, face, landmarks::left_brow, 1.5f * pad);
        fade_feature(mask, face, landmarks::right_brow, 1.5f * pad);
        fade_feature(mask, face, landmarks::left_eye, pad);
        fade_feature(mask, face, landmarks::right_eye, pad);
        fade_feature(mask, face, landmarks::lips, 0.75f * pad);
    }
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
            mask.row(y)[x] *= smoothstep(std::hypot(dx, dy) / radius);
        }
}

} // namespace

BytePlane build_face_region_mask(const FaceRecord &face, int width, int height, bool cut_eyes) {
    BytePlane mask(width, height, 0);
    if (face.points.size() <= 2 || 0.6f * face.box_w < 4 || 0.52f * face.box_h < 4) return mask;
    draw_soft_ellipse(mask, face.centre_x, face.box_y + 0.58f * face.box_h, 0.6f * face.box_w, 0.52f * face.box_h);
    draw_soft_ellipse(mask, face.centre_x, face.box_y + 0.86f * face.box_h, 0.36f * face.box_w, 0.7f * face.box_h);
    if (const float radius = eye_radius(face); cut_eyes && radius > 1) {
        cut_out(mask, centre_of(face, landmarks::left_eye), 1.1f * radius);
        cut_out(mask, centre_of(face, landmarks::right_eye), 1.1f * radius);
    }
    const int radius = std::max(0.004f * std::min(width, height), 2.f) * 0.8f;
    box_blur(mask, std::max(radius, 2), 2);
    return mask;
}
