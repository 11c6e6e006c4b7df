/*
 * Makes film grain as noise on a coarse grid whose values come only from a hash of the grid
 * position, so a picture of the same size and look gets the same grain each time. The constructor
 * works out where each pixel column lies between two grid columns. Grain::Row does this for a
 * pixel row, keeps the grid rows above and below it and blends them. Its result is still one value
 * per grid column; columns() holds what is needed to blend across.
 */
#include "platform/film_look/grain.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t common_seed = 0x6d2b79f5, blue_seed = 0x9abc, green_seed = 0x5678, red_seed = 0x1234;

// -1 to 1, the same for the same key.
float hash_noise(uint32_t key, uint32_t seed) {
    const uint32_t mixed = key ^ seed, hash = (mixed ^ mixed >> 13) * 1274126177u;
    // Both halves of the hash fold into 0 to 65535, which the division and the -1 bring to -1 to
    // 1.
    return float((hash & 0xFFFF) ^ hash >> 16) / 32767.5f - 1;
}

BetweenPoints place(int position, float cell) {
    const float at = float(position) / cell;
    return {int(at), at - std::floor(at)};
}

} // namespace

// The longer side counts, so grain scales with the photo: 3000 pixels and a grain_size of 2 give
// cells of 5 pixels.
Grain::Grain(int width, int height, const FilmLook &film, float strength)
    : amplitude_(film.grain_amount * 255 * strength),
      cell_(std::max(float(std::max(width, height)) * film.grain_size / 1200, 0.7f)), monochrome_(film.monochrome) {
    if (amplitude_ <= 0) return;
    for (int x = 0; x < width; ++x)
        columns_.push_back(place(x, cell_));
}

std::vector<Pixel> Grain::noise(uint32_t grid_row) const {
    std::vector<Pixel> points;
    // The last pixel column blends its point with the next one, hence 2 more: a last point of 4
    // needs columns 0 to 5. columns_ must not be empty here.
    for (uint32_t column = 0; column < uint32_t(columns_.back().point) + 2; ++column) {
        const uint32_t key = (grid_row * 668265263u) ^ (column * 374761393u);
        const float common = hash_noise(key, common_seed);
        Pixel point{common, common, common, 0};
        if (!monochrome_) {
            const Pixel own{hash_noise(key, blue_seed), hash_noise(key, green_seed), hash_noise(key, red_seed), 0};
            point = point * 0.85f + own * 0.15f;
        }
        points.push_back(point);
    }
    return points;
}

const std::vector<Pixel> &Grain::Row::noise_on(int row) {
    const BetweenPoints between = place(row, grain_.cell_);
    if (between.point != grid_row_) {
        // One grid row further down, the old lower row is the new upper one. The start at -2 keeps
        // row 0 from taking the still empty below_.
        above_ = between.point == grid_row_ + 1 ? std::move(below_) : grain_.noise(uint32_t(between.point));
        below_ = grain_.noise(uint32_t(between.point) + 1);
        grid_row_ = between.point;
        mixed_.resize(above_.size());
    }
    for (size_t i = 0; i < mixed_.size(); ++i)
        mixed_[i] = above_[i] + (below_[i] - above_[i]) * between.part;
    return mixed_;
}
