#include "engine/face_masks.h"
#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"
#include "engine/skin_kernels.h"

#include <array>

namespace {

constexpr int skin_threshold = 79;

// The part of the picture around a face, in shares of the face's size.
Area around(const FaceRecord &face, const ImageBuffer &image, float side, float above, float below) {
    return clipped(face.centre_x - side * face.face_w, face.centre_y - above * face.face_h,
                   face.centre_x + side * face.face_w + 1, face.centre_y + below * face.face_h + 1, image);
}

BytePlane luma_of(const ImageBuffer &image, const Area &area) {
    BytePlane plane(area.width(), area.height());
    each_row(area.height(), [&](int y) {
        const uint8_t *pixel = image.row(area.top + y) + size_t(area.left) * 4;
        for (int x = 0; x < area.width(); ++x, pixel += 4)
            plane.row(y)[x] = luma(pixel);
    });
    return plane;
}

bool can_be_evened(const FaceRecord &face) {
    return has_all_points(face) && std::isfinite(face.centre_x + face.centre_y) && std::isfinite(face.face_w) &&
           std::isfinite(face.face_h) && face.face_w >= 24 && face.face_h >= 24;
}

struct Chroma {
    float cb, cr;
};

Chroma chroma(float b, float g, float r) {
    return {0.5f * b - 0.168736f * r - 0.331264f * g, 0.5f * r - 0.418688f * g - 0.081312f * b};
}

// Sums over the skin in a square window that slides down an area, one row at a time. All fit into 32 bits, and the
// running sums may wrap: their differences are still exact.
struct SkinSums {
    uint32_t weight = 0, light = 0, blue = 0, green = 0, red = 0;

    SkinSums &operator+=(const SkinSums &o) {
        weight += o.weight, light += o.light, blue += o.blue, green += o.green, red += o.red;
        return *this;
    }
    SkinSums &operator-=(const SkinSums &o) {
        weight -= o.weight, light -= o.light, blue -= o.blue, green -= o.green, red -= o.red;
        return *this;
    }
};

// Evens one face. `done` marks pixels that an earlier face has changed.
class ToneEvener {
public:
    ToneEvener(ImageBuffer &image, const BytePlane &skin, const BytePlane &features, BytePlane &done,
               const FaceRecord &face, float strength)
        : image_(image), skin_(skin), features_(features), done_(done), face_(face), strength_(strength),
          area_(around(face, image, 0.62f, 0.66f, 0.62f)),
          reach_(std::clamp(int(std::lround(0.07f * face.face_w)), 4, 64)) {}

    void run() {
        if (area_.width() < 5 || area_.height() < 5) return;
        light_ = luma_of(image_, area_);
        box_blur(light_, std::clamp(int(std::lround(0.012f * face_.face_w)), 2, 10));
        // The windows read the colours that the face had before.
        before_ = BytePlane(area_.width() * 4, area_.height());
        each_row(area_.height(), [&](int y) {
            std::copy_n(image_.row(area_.top + y) + size_t(area_.left) * 4, area_.width() * 4, before_.row(y));
        });
        const int strips = parallel_width() * 2, rows = area_.height() / strips + 1;
        parallel_parts(strips, [&](int strip, int) {
            even_rows(std::max(strip * rows, 1), std::min((strip + 1) * rows, area_.height() - 1));
        });
    }

private:
    void even_rows(int begin, int end) {
        if (begin >= end) return;
        std::vector<SkinSums> columns(area_.width()), before(area_.width() + 1);
        for (int y = begin - reach_; y < begin + reach_; ++y)
            add_row<1>(y, columns);
        for (int y = begin; y < end; ++y) {
            add_row<1>(y + reach_, columns);
            for (int x = 0; x < area_.width(); ++x)
                (before[x + 1] = before[x]) += columns[x];
            even_row(y, before);
            add_row<-1>(y - reach_, columns);
        }
    }

    template <int sign>
    void add_row(int y, std::vector<SkinSums> &columns) const {
        if (y < 0 || y >= area_.height()) return;
        const size_t left = area_.left;
        const uint8_t *skin = skin_.row(area_.top + y) + left, *feature = features_.row(area_.top + y) + left;
        const uint8_t *pixel = before_.row(y), *light = light_.row(y);
        for (int x = 0; x < area_.width(); ++x, pixel += 4) {
            const uint32_t w = feature[x] ? 0 : skin[x];
            const SkinSums cell{w, w * light[x], w * pixel[0], w * pixel[1], w * pixel[2]};
            if constexpr (sign > 0)
                columns[x] += cell;
            else
                columns[x] -= cell;
        }
    }

    void even_row(int y, const std::vector<SkinSums> &before) {
        const int width = area_.width(), row = area_.top + y;
        const int window_height = std::min(y + reach_ + 1, area_.height()) - std::max(y - reach_, 0);
        const uint8_t *light = light_.row(y);
        for (int x = 1; x < width - 1; ++x) {
            const int column = area_.left + x, mask = skin_.row(row)[column];
            if (mask <= skin_threshold || features_.row(row)[column] || done_.row(row)[column]) continue;
            const float nx = (column - face_.centre_x) / (0.54f * face_.face_w);
            const float ny = (row - face_.centre_y) / (0.58f * face_.face_h);
            const float on_face = 1 - smoothstep((nx * nx + ny * ny - 0.38f) / 0.62f);
            if (on_face <= 0.001f) continue;

            const int from = std::max(x - reach_, 0), to = std::min(x + reach_ + 1, width);
            SkinSums sums = before[to];
            sums -= before[from];
            const float coverage = sums.weight / 255.f / (float(to - from) * window_height);
            if (sums.weight < 255 || coverage < 0.5f) continue;
            done_.row(row)[column] = 1;

            const int edge =
                std::max(std::abs(light[x + 1] - light[x - 1]), std::abs(light_.row(y + 1)[x] - light_.row(y - 1)[x]));
            const float share = 1.f / sums.weight, darker = sums.light * share - light[x];
            const float amount = (1 - smoothstep((edge - 3) / 9.f)) * smoothstep((coverage - 0.5f) / 0.35f) * mask /
                                 255 * on_face * strength_;
            const float lift =
                (1 - smoothstep((std::abs(darker) - 10) / 12)) * std::clamp(darker / 2, -4.f, 4.f) * amount;
            uint8_t *pixel = image_.row(row) + size_t(column) * 4;
            const Chroma mean = chroma(sums.blue * share, sums.green * share, sums.red * share);
            const Chroma own = chroma(pixel[0], pixel[1], pixel[2]);
            const float cb = std::clamp(mean.cb - own.cb, -7.f, 7.f) * 0.85f * amount;
            const float cr = std::clamp(mean.cr - own.cr, -7.f, 7.f) * 0.85f * amount;
            pixel[0] = to_byte(pixel[0] + 1.772f * cb + lift);
            pixel[1] = to_byte(pixel[1] - 0.344136f * cb - 0.714136f * cr + lift);
            pixel[2] = to_byte(pixel[2] + 1.402f * cr + lift);
        }
    }

    ImageBuffer &image_;
    const BytePlane &skin_, &features_;
    BytePlane &done_;
    const FaceRecord &face_;
    const float strength_;
    const Area area_;
    const int reach_;
    BytePlane light_, before_;
};

// Weight 1 in the middle of an ellipse, fading to 0 at its rim. Too small a one never applies.
struct Zone {
    float x, y, rx, ry;

    float operator()(float px, float py) const {
        if (rx < 1 || ry < 1) return 0;
        const float nx = (px - x) / rx, ny = (py - y) / ry;
        return 1 - smoothstep((nx * nx + ny * ny - 0.35f) / 0.65f);
    }
};

// Under the eyes, at their outer corners, and the folds between nose and mouth.
std::array<Zone, 5> shadow_zones(const FaceRecord &face) {
    const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
    const Point nose = centre_of(face, landmarks::nose), lips = centre_of(face, landmarks::lips);
    const float w = face.face_w, h = face.face_h;
    const float fold = std::max(0.65f * (lips.y - nose.y), 0.08f * h), fold_y = (nose.y + lips.y) / 2;
    return {Zone{face.centre_x, face.centre_y - 0.3f * h, 0.34f * w, 0.13f * h},
            {std::max(left.x, right.x) + 0.12f * w, right.y + 0.035f * h, 0.11f * w, 0.12f * h},
            {std::min(left.x, right.x) - 0.12f * w, left.y + 0.035f * h, 0.11f * w, 0.12f * h},
            {lips.x + 0.19f * w, fold_y, 0.075f * w, fold},
            {lips.x - 0.19f * w, fold_y, 0.075f * w, fold}};
}

} // namespace

void even_skin_tone(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, float amount) {
    if (amount <= 0.001f || image.empty() || faces.empty() || skin.empty()) return;
    const BytePlane features = feature_mask(faces, image.width, image.height);
    BytePlane done(image.width, image.height, 0);
    for (const FaceRecord &face : faces)
        if (can_be_evened(face)) ToneEvener(image, skin, features, done, face, std::min(amount, 1.f)).run();
}

void lift_face_shadows(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, bool keep_moles, float lift,
                       float zone_lift) {
    if ((lift <= 0.001f && zone_lift <= 0.001f) || image.empty() || faces.empty() || skin.empty()) return;
    const float deepest = keep_moles ? 14 : 22;
    const BytePlane features = feature_mask(faces, image.width, image.height);
    BytePlane done(image.width, image.height, 0);
    for (const FaceRecord &face : faces) {
        const Area area = around(face, image, 0.58f, 0.62f, 0.58f);
        if (!can_be_evened(face) || area.width() < 4 || area.height() < 4) continue;
        const BytePlane light = luma_of(image, area);
        BytePlane blurred = light;
        box_blur(blurred, std::clamp(int(std::lround(0.012f * face.face_w)), 2, 8));
        const Zone whole{face.centre_x, face.centre_y, 0.54f * face.face_w, 0.57f * face.face_h};
        const std::array<Zone, 5> zones = shadow_zones(face);

        parallel_rows(1, area.height() - 1, [&](int begin, int end) {
            for (int y = begin; y < end; ++y)
                for (int x = 1; x < area.width() - 1; ++x) {
                    const int row = area.top + y, column = area.left + x, mask = skin.row(row)[column];
                    if (mask <= skin_threshold || features.row(row)[column] || done.row(row)[column]) continue;
                    const float weight = mask / 255.f * whole(column, row);
                    if (weight < 0.01f) continue;
                    const int edge = std::max(std::abs(light.row(y)[x + 1] - light.row(y)[x - 1]),
                                              std::abs(light.row(y + 1)[x] - light.row(y - 1)[x]));
                    const float darker = blurred.row(y)[x] - light.row(y)[x];
                    float change = (1 - smoothstep((std::abs(darker) - 8) / 10)) * darker * 0.24f * lift;
                    if (zone_lift > 0.001f && darker > 1) {
                        float zone_weight = 0;
                        for (const Zone &zone : zones)
                            zone_weight = std::max(zone_weight, zone(column, row));
                        change += std::min(0.45f * darker, 6.f) * zone_lift * zone_weight *
                                  (1 - smoothstep((darker - deepest) / 12));
                    }
                    const float delta = std::clamp(weight * change * (1 - smoothstep((edge - 10) / 20.f)), -4.f, 6.f);
                    if (std::abs(delta) < 0.5f) continue;
                    uint8_t *pixel = image.row(row) + size_t(column) * 4;
                    for (int channel = 0; channel < 3; ++channel)
                        pixel[channel] = to_byte(pixel[channel] + delta);
                    done.row(row)[column] = 1;
                }
        });
    }
}
