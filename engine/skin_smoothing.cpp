#include "engine/face_masks.h"
#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"
#include "engine/skin_kernels.h"

namespace {

// Skin in general, whatever face it belongs to.
float skin_likelihood(const uint8_t *bgra) {
    const float b = bgra[0], g = bgra[1], r = bgra[2];
    const float light = 0.299f * r + 0.587f * g + 0.114f * b;
    const float cr = 0.5f * r - 0.419f * g - 0.081f * b + 128, cb = -0.169f * r - 0.331f * g + 0.5f * b + 128;
    return smoothstep((r - g + 4) / 12) * smoothstep((light - 38) / 22) * (1 - smoothstep((light - 225) / 23)) *
           (1 - 0.1f * smoothstep((light - 190) / 45)) * smoothstep((cr - 126) / 12) *
           (1 - smoothstep((cr - 168) / 17)) * smoothstep((cb - 72) / 16) * (1 - smoothstep((cb - 126) / 20));
}

// 1 inside the ellipse around the nearest face, fading to 0.
float near_face(const FaceList &faces, int x, int y) {
    float nearest = 0;
    for (const FaceRecord &face : faces) {
        const float distance = std::hypot((x + 0.5f - face.centre_x) / (1.15f * face.face_w),
                                          (y + 0.5f - face.centre_y) / (1.4f * face.face_h));
        nearest = std::max(nearest, 1 - smoothstep((distance - 0.7f) / 1.3f));
    }
    return nearest;
}

BytePlane gradient_plane(const BytePlane &luma) {
    const int width = luma.width, height = luma.height;
    BytePlane gradient(width, height);
    each_row(height, [&](int y) {
        const uint8_t *row = luma.row(y), *above = luma.row(std::max(y - 1, 0)),
                      *below = luma.row(std::min(y + 1, height - 1));
        for (int x = 0; x < width; ++x) {
            const float gx = (row[std::min(x + 1, width - 1)] - row[std::max(x - 1, 0)]) / 2.f;
            const float gy = (below[x] - above[x]) / 2.f;
            gradient.row(y)[x] = to_byte(std::sqrt(gx * gx + gy * gy));
        }
    });
    return gradient;
}

} // namespace

void smooth_skin(ImageBuffer &image, const FaceList &faces, const BytePlane &skin, const SmoothingControls &controls) {
    if (controls.strength < 0.01f || image.empty()) return;
    const int width = image.width, height = image.height;
    const float strength = std::min(controls.strength, 1.f), scale = size_scale(width, height);
    const int fine_radius = scaled_radius(3, 0.7f * scale);

    const BytePlane features = soft_feature_mask(faces, width, height, scaled_radius(8, 4 * scale));
    const BytePlane luma = luma_plane(image);
    BytePlane fine = luma, coarse = luma;
    box_blur(fine, fine_radius, 2);
    box_blur(coarse, scaled_radius(fine_radius + 4, (6 * controls.radius_scale + 10) * scale), 3);
    BytePlane likelihood(width, height);
    each_row(height, [&](int y) {
        const uint8_t *pixel = image.row(y);
        for (int x = 0; x < width; ++x, pixel += 4)
            likelihood.row(y)[x] = to_byte(255 * skin_likelihood(pixel));
    });
    box_blur(likelihood, scaled_radius(12, 7 * scale));
    BytePlane edges = gradient_plane(luma);
    box_blur(edges, scaled_radius(7, 3.5f * scale));

    const float edge_start = 16 - 10 * clamp01(controls.edge_keep), texture_keep = clamp01(controls.texture_keep);
    const float detail_kept = 1 - 0.38f * strength * (1 - texture_keep);
    const float mid_softened = (0.06f + 0.12f * texture_keep) * strength;
    each_row(height, [&](int y) {
        uint8_t *pixel = image.row(y);
        for (int x = 0; x < width; ++x, pixel += 4) {
            const float open = features.empty() ? 1 : 1 - features.row(y)[x] / 255.f;
            const float likely = likelihood.row(y)[x] / 255.f;
            float weight;
            if (skin.empty()) {
                weight = open > 0 && likely > 0 ? likely * open * near_face(faces, x, y) : 0;
            } else {
                const float mask = skin.row(y)[x] / 255.f;
                weight = open * std::max(0.8f * mask, likely) * mask;
            }
            if (weight < 0.004f) continue;
            const float flat = 1 - smoothstep((edges.row(y)[x] - edge_start) / 22);
            const float level = luma.row(y)[x], f = fine.row(y)[x], c = coarse.row(y)[x];
            const float target =
                c + (1 - mid_softened * flat) * (f - c) + (detail_kept + (1 - detail_kept) * (1 - flat)) * (level - f);
            const float delta = weight * (target - level);
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = to_byte(pixel[channel] + delta);
        }
    });
}

void enhance_skin_detail(ImageBuffer &image, const BytePlane &skin, int radius, float amount) {
    if (image.empty() || amount < 0.01f || skin.empty()) return;
    const float strength = std::min(amount, 1.f);
    const int medium_radius = std::max(radius, 2);
    const BytePlane luma = luma_plane(image);
    BytePlane small = luma, medium = luma;
    box_blur(small, std::max(3, medium_radius / 2), 2);
    box_blur(medium, medium_radius, 2);
    BytePlane large = medium;
    box_blur(large, scaled_radius(medium_radius + 2, 2.2f * medium_radius), 3);
    each_row(image.height, [&](int y) {
        uint8_t *pixel = image.row(y);
        for (int x = 0; x < image.width; ++x, pixel += 4) {
            const float lips = smoothstep((pixel[2] - pixel[1] - 55) / 15.f);
            const float gain = skin.row(y)[x] / 255.f * strength * (1 - lips);
            if (gain == 0) continue;
            const int m = medium.row(y)[x];
            const int fine = std::clamp(small.row(y)[x] - m, -18, 6), mid = std::clamp(m - large.row(y)[x], -18, 6);
            const float delta = (0.65f * fine + 0.35f * mid) * gain;
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = to_byte(pixel[channel] + delta);
        }
    });
}
