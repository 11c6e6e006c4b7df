/*
 * Makes a small, blurred map of a photo's highlights, from which light spreads to the pixels
 * around them. The constructor sets the size of the map and the constants of the light, then has
 * collect fill the cells and blur spread them. After that light_on only reads the map and
 * stretches it to one row of the photo at a time. Without glow strength the cells stay empty and
 * no pixel is read.
 */
#include "platform/film_look/glow_map.h"

#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <cmath>

namespace {

// Along the longer side: 6000 × 4000 pixels become 384 × 256 cells. Smaller photos keep their
// size.
constexpr int most_cells = 384;

// The mean of 2 × radius + 1 values; beyond the ends they repeat.
void blur_line(const float *from, float *to, int count, int step, int radius) {
    const auto at = [&](int i) { return from[ptrdiff_t(std::clamp(i, 0, count - 1)) * step]; };
    // A running sum, so the cost for each value doesn't grow with the radius; double keeps the
    // rounding errors of all the adding and subtracting small.
    double sum = 0;
    for (int i = -radius; i <= radius; ++i)
        sum += at(i);
    for (int i = 0; i < count; ++i) {
        to[ptrdiff_t(i) * step] = float(sum / (2 * radius + 1));
        sum += at(i + radius + 1) - at(i - radius);
    }
}

// Compares the centres of pixels and cells. With 8 pixels on 4 cells, position 3 lies at 3.5 × 4 /
// 8 - 0.5 = 1.25, so point 1 and part 0.25. At the far end `point` may be the last cell, with part
// 0.
BetweenPoints place(int position, int cells, int length) {
    const float at = std::clamp((float(position) + 0.5f) * float(cells) / float(length) - 0.5f, 0.f, float(cells - 1));
    return {int(at), at - std::floor(at)};
}

} // namespace

GlowMap::GlowMap(const uint8_t *pixels, int width, int height, size_t stride, const FilmLook &film)
    : photo_height_(height) {
    if (film.glow_strength <= 0) return;
    const float scale = std::min(float(most_cells) / float(std::max(width, height)), 1.f);
    // At least one cell, even for a very narrow photo.
    width_ = std::max(1, int(std::lround(float(width) * scale)));
    height_ = std::max(1, int(std::lround(float(height) * scale)));
    cells_.resize(size_t(width_) * size_t(height_));
    for (int x = 0; x < width; ++x)
        columns_.push_back(place(x, width_, width));
    // Taken once the vector is full, since growing may move it.
    light_.columns = columns_.data();
    light_.threshold = film.glow_threshold;
    // Makes full white count as 1, such as 5 for a threshold of 0.8, but never more than 10, so a
    // threshold near 1 doesn't divide by almost nothing.
    light_.scale = 1 / std::max(1 - film.glow_threshold, 0.1f);
    // The look's colour starts with red, the light's with blue.
    for (size_t c = 0; c < 3; ++c)
        light_.color[c] = film.glow_strength * (film.monochrome ? 1 : film.glow_color[2 - c]);
    collect(pixels, width, height, stride);
    blur();
}

// Every cell gets the mean highlight of its part of the photo.
void GlowMap::collect(const uint8_t *pixels, int photo_width, int photo_height, size_t stride) {
    // Rounded up, with the end of the last cell included: 10 pixels on 4 cells give 0, 3, 5, 8,
    // 10. Each pixel thus belongs to exactly one cell.
    std::vector<int> starts; // of the cells, along a row
    for (int cell = 0; cell <= width_; ++cell)
        starts.push_back(int((int64_t(cell) * photo_width + width_ - 1) / width_));
    // Each call writes only its own rows of cells and has its own `highlights`.
    parallel_rows(0, height_, [&](int begin, int end) {
        std::vector<float> highlights(static_cast<size_t>(photo_width));
        for (int row = begin; row < end; ++row) {
            float *const cells = &cells_[size_t(row) * size_t(width_)];
            const auto first_of = [&](int cell) { return int((int64_t(cell) * photo_height + height_ - 1) / height_); };
            const int top = first_of(row), bottom = std::min(first_of(row + 1), photo_height);
            for (int y = top; y < bottom; ++y) {
                const uint8_t *const from = pixels + size_t(y) * stride;
                for (int x = 0; x < photo_width; ++x) {
                    const float luma = 0.0722f * float(from[4 * x]) + 0.7152f * float(from[4 * x + 1]) +
                                       0.2126f * float(from[4 * x + 2]);
                    highlights[size_t(x)] = std::max(luma / 255 - light_.threshold, 0.f);
                }
                for (int x = 0; x < width_; ++x) {
                    for (int i = starts[size_t(x)]; i < starts[size_t(x) + 1]; ++i)
                        cells[x] += highlights[size_t(i)];
                }
            }
            for (int x = 0; x < width_; ++x) {
                // Turns the sum into a mean and scales it as split scales a pixel's own light, so
                // that the two can be subtracted.
                cells[x] *=
                    light_.scale / float(std::max((bottom - top) * (starts[size_t(x) + 1] - starts[size_t(x)]), 1));
            }
        }
    });
}

void GlowMap::blur() {
    // For 384 cells this is 2.
    const int radius = std::max(1, int(std::lround(float(std::max(width_, height_)) * 0.006f)));
    std::vector<float> other(cells_.size());
    // Three box blurs come close to a Gaussian one. Rows go into `other` and columns back, so the
    // result ends in `cells_`.
    for (int round = 0; round < 3; ++round) {
        for (int y = 0; y < height_; ++y) {
            blur_line(&cells_[size_t(y) * size_t(width_)], &other[size_t(y) * size_t(width_)], width_, 1, radius);
        }
        for (int x = 0; x < width_; ++x)
            blur_line(&other[size_t(x)], &cells_[size_t(x)], height_, width_, radius);
    }
}

// The result points into `spread`, which the caller must keep unchanged while it uses the light.
FilmRows::Light GlowMap::light_on(int row, std::vector<float> &spread) const {
    const BetweenPoints between = place(row, height_, photo_height_);
    const float *const upper = &cells_[size_t(between.point) * size_t(width_)];
    // The last row has none below and is mixed with itself.
    const float *const lower = between.point + 1 < height_ ? upper + width_ : upper;
    spread.resize(size_t(width_) + 1);
    for (int x = 0; x < width_; ++x)
        spread[size_t(x)] = upper[x] + (lower[x] - upper[x]) * between.part;
    // The extra entry that split reads beside the last cell.
    spread.back() = spread[size_t(width_) - 1];
    FilmRows::Light light = light_;
    light.spread = spread.data();
    return light;
}
