#include "platform/film_look/grain.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t common_seed = 0x6d2b79f5, blue_seed = 0x9abc, green_seed = 0x5678, red_seed = 0x1234;

// -1 to 1, the same for the same key.
float hash_noise(uint32_t key, uint32_t seed) {
    const uint32_t mixed = key ^ seed, hash = (mixed ^ mixed >> 13) * 1274126177u;
    return float((hash & 0xFFFF) ^ hash >> 16) / 32767.5f - 1;
}

} // namespace

Grain::Grain(int width, int height, const FilmLook &film, float strength)
    : width_(width), amplitude_(film.grain_amount * 255 * strength),
      cell_(std::max(float(std::max(width, height)) * film.grain_size / 1200, 0.7f)), monochrome_(film.monochrome) {
    if (amplitude_ <= 0) return;
    for (int x = 0; x < width; ++x) {
        const float at = float(x) / cell_;
        columns_.push_back({int(at), at - std::floor(at)});
    }
    lattice_width_ = columns_.back().point + 2;
}

Vector Grain::noise(uint32_t row, uint32_t column) const {
    const uint32_t key = (row * 668265263u) ^ (column * 374761393u);
    const float common = hash_noise(key, common_seed);
    if (monochrome_) return Vector{common, common, common, 0};
    return Vector{common, common, common, 0} * 0.85f +
           Vector{hash_noise(key, blue_seed), hash_noise(key, green_seed), hash_noise(key, red_seed), 0} * 0.15f;
}

void Grain::Row::move_to(uint32_t lattice_row) {
    if (lattice_row == lattice_row_) return;
    const auto fill = [&](std::vector<Vector> &points, uint32_t row) {
        for (size_t i = 0; i < points.size(); ++i)
            points[i] = grain_.noise(row, uint32_t(i));
    };
    above_.swap(below_);
    if (lattice_row != lattice_row_ + 1) fill(above_, lattice_row);
    fill(below_, lattice_row + 1);
    lattice_row_ = lattice_row;
}

void Grain::Row::add(int y, uint8_t *row) {
    if (grain_.columns_.empty()) return;
    const float at = float(y) / grain_.cell_, part = at - std::floor(at);
    move_to(uint32_t(at));
    for (size_t i = 0; i < points_.size(); ++i)
        points_[i] = above_[i] + (below_[i] - above_[i]) * part;
    for (int x = 0; x < grain_.width_; ++x) {
        const Vector level = load_pixel(row + x * 4);
        const float light = luma(level) / 255;
        const float amount = grain_.amplitude_ * (2.6f * std::sqrt(std::max(light * (1 - light), 0.f)) + 0.35f);
        const Place &column = grain_.columns_[size_t(x)];
        const Vector left = points_[size_t(column.point)], right = points_[size_t(column.point) + 1];
        store_pixel(level + (left + (right - left) * column.part) * amount, row + x * 4);
    }
}
