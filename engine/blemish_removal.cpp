#include "engine/face_masks.h"
#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"
#include "engine/skin_kernels.h"

namespace {

constexpr int sure_skin = 101, surer_skin = 139;

// Brightness in which reddish skin counts as darker; 0 outside skin.
FloatPlane spot_brightness(const ImageBuffer &image, const BytePlane &skin) {
    FloatPlane plane(image.width, image.height);
    each_row(image.height, [&](int y) {
        const uint8_t *pixel = image.row(y);
        for (int x = 0; x < image.width; ++x, pixel += 4) {
            const float b = pixel[0], g = pixel[1], r = pixel[2];
            plane.row(y)[x] = skin.row(y)[x] <= sure_skin ? 0
                                                          : 0.299f * r + 0.587f * g + 0.114f * b + 40 -
                                                                0.75f * (0.5f * r - 0.419f * g - 0.081f * b - 24);
        }
    });
    return plane;
}

// Dark, compact, round spots with strong contrast. `depth` tells how much darker a pixel is than what surrounds it.
class MoleFinder {
public:
    MoleFinder(const ImageBuffer &image, const BytePlane &skin, const FloatPlane &depth, int largest_side)
        : image_(image), skin_(skin), depth_(depth), largest_side_(largest_side), visited_(image.width, image.height),
          moles_(image.width, image.height) {}

    BytePlane find() {
        for (int y = 0; y < image_.height; ++y)
            for (int x = 0; x < image_.width; ++x)
                if (visit(x, y)) grow(x, y);
        return std::move(moles_);
    }

private:
    struct Cell {
        int x, y;
    };

    bool visit(int x, int y) {
        if (x < 0 || y < 0 || x >= image_.width || y >= image_.height) return false;
        if (visited_.row(y)[x] || skin_.row(y)[x] <= surer_skin || depth_.row(y)[x] <= 20) return false;
        const uint8_t *pixel = image_.row(y) + size_t(x) * 4;
        if (pixel[2] - pixel[1] >= 65) return false;
        visited_.row(y)[x] = 1;
        return true;
    }

    void grow(int seed_x, int seed_y) {
        spot_ = {{seed_x, seed_y}};
        Cell low = spot_[0], high = spot_[0];
        float deepest = 0;
        for (size_t i = 0; i < spot_.size(); ++i) {
            const auto [x, y] = spot_[i];
            low = {std::min(low.x, x), std::min(low.y, y)};
            high = {std::max(high.x, x), std::max(high.y, y)};
            deepest = std::max(deepest, depth_.row(y)[x]);
            for (const Cell next : {Cell{x - 1, y}, Cell{x + 1, y}, Cell{x, y - 1}, Cell{x, y + 1}})
                if (visit(next.x, next.y)) spot_.push_back(next);
        }
        const int width = high.x - low.x + 1, height = high.y - low.y + 1;
        const float shape = float(width) / height;
        if (deepest < 30 || spot_.size() <= 2 || width > largest_side_ || height > largest_side_) return;
        if (shape < 0.45f || shape > 2.2f || spot_.size() < size_t(0.4f * width * height)) return;
        for (const Cell &cell : spot_)
            moles_.row(cell.y)[cell.x] = 255;
    }

    const ImageBuffer &image_;
    const BytePlane &skin_;
    const FloatPlane &depth_;
    const int largest_side_;
    BytePlane visited_, moles_;
    std::vector<Cell> spot_;
};

} // namespace

void remove_blemishes(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, bool keep_moles, float amount,
                      float scale) {
    if (amount < 0.01f || image.empty() || skin.empty()) return;
    const int width = image.width, height = image.height;
    const float strength = std::min(amount, 1.f);
    scale = std::clamp(scale, 1.f, 6.f);
    const int spot_radius = scaled_radius(2, 1.25f * scale);

    const BytePlane features = soft_feature_mask(faces, width, height, scaled_radius(4, 2 * scale));
    const FloatPlane brightness = spot_brightness(image, skin);
    FloatPlane depth = brightness;
    close_holes(depth, spot_radius);
    each_row(height, [&](int y) {
        for (int x = 0; x < width; ++x)
            depth.row(y)[x] -= brightness.row(y)[x];
    });
    BytePlane moles;
    if (keep_moles) moles = MoleFinder(image, skin, depth, scaled_radius(6, 4 * scale)).find();

    // Where spots lie close together they are texture or stubble, not blemishes.
    BytePlane crowd(width, height);
    each_row(height, [&](int y) {
        for (int x = 0; x < width; ++x)
            crowd.row(y)[x] = to_byte(255 * smoothstep((depth.row(y)[x] - 6) / 8));
    });
    box_blur(crowd, 3 * spot_radius);
    BytePlane light = luma_plane(image);
    box_blur(light, 3 * spot_radius);
    BytePlane inner_skin = skin;
    box_blur(inner_skin, spot_radius);

    each_row(height, [&](int y) {
        uint8_t *pixel = image.row(y);
        for (int x = 0; x < width; ++x, pixel += 4) {
            const float deep = depth.row(y)[x];
            const int mask = skin.row(y)[x];
            if (mask <= sure_skin || deep <= 1 || (keep_moles && moles.row(y)[x])) continue;
            float weight = mask / 255.f * smoothstep((inner_skin.row(y)[x] / 255.f - 0.55f) / 0.35f) *
                           smoothstep((light.row(y)[x] - 62) / 40.f) * strength * smoothstep((deep - 8) / 10) *
                           (1 - smoothstep((crowd.row(y)[x] / 255.f - 0.2f) / 0.16f));
            if (!features.empty()) weight *= 1 - features.row(y)[x] / 255.f;
            if (weight < 0.004f) continue;
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = to_byte(pixel[channel] + weight * std::min(deep, 48.f));
        }
    });
}
