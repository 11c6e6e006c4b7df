#include "platform/film_look/glow_map.h"

#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int most_cells = 384;

// The mean of 2 × radius + 1 values; beyond the ends they repeat.
void blur_line(const float *from, float *to, int count, int step, int radius) {
    const auto at = [&](int i) { return from[ptrdiff_t(std::clamp(i, 0, count - 1)) * step]; };
    double sum = 0;
    for (int i = -radius; i <= radius; ++i)
        sum += at(i);
    for (int i = 0; i < count; ++i) {
        to[ptrdiff_t(i) * step] = float(sum / (2 * radius + 1));
        sum += at(i + radius + 1) - at(i - radius);
    }
}

} // namespace

GlowMap::GlowMap(const uint8_t *pixels, int width, int height, size_t stride, const FilmLook &film)
    : photo_width_(width), photo_height_(height), threshold_(film.glow_threshold) {
    if (film.glow_strength <= 0) return;
    const auto [red, green, blue] = film.monochrome ? std::array{1.f, 1.f, 1.f} : film.glow_color;
    color_ = Vector{blue, green, red, 0} * film.glow_strength;
    const float scale = std::min(float(most_cells) / float(std::max(width, height)), 1.f);
    width_ = std::max(1, int(std::lround(float(width) * scale)));
    height_ = std::max(1, int(std::lround(float(height) * scale)));
    cells_.resize(size_t(width_) * size_t(height_));
    for (int x = 0; x < width; ++x)
        columns_.push_back(place(x, width_, width));
    collect(pixels, height, stride);
    blur();
}

float GlowMap::highlight(float luma) const { return std::max(luma - threshold_, 0.f) / std::max(1 - threshold_, 0.1f); }

// Every cell gets the mean over its part of the photo.
void GlowMap::collect(const uint8_t *pixels, int photo_height, size_t stride) {
    parallel_rows(0, height_, [&](int begin, int end) {
        std::vector<int> counts(static_cast<size_t>(width_));
        for (int row = begin; row < end; ++row) {
            float *const cells = &cells_[size_t(row) * size_t(width_)];
            std::ranges::fill(counts, 0);
            // The photo's rows whose cell row, y × height_ / photo_height, is this one.
            const auto first_of = [&](int cell) { return int((int64_t(cell) * photo_height + height_ - 1) / height_); };
            for (int y = first_of(row); y < std::min(first_of(row + 1), photo_height); ++y) {
                const uint8_t *pixel = pixels + size_t(y) * stride;
                for (int x = 0; x < photo_width_; ++x, pixel += 4) {
                    const int cell = int(int64_t(x) * width_ / photo_width_);
                    cells[cell] += highlight(luma(load_pixel(pixel)) / 255);
                    ++counts[size_t(cell)];
                }
            }
            for (int x = 0; x < width_; ++x)
                cells[x] /= float(std::max(counts[size_t(x)], 1));
        }
    });
}

void GlowMap::blur() {
    const int radius = std::max(1, int(std::lround(float(std::max(width_, height_)) * 0.006f)));
    std::vector<float> other(cells_.size());
    for (int round = 0; round < 3; ++round) {
        for (int y = 0; y < height_; ++y) {
            blur_line(&cells_[size_t(y) * size_t(width_)], &other[size_t(y) * size_t(width_)], width_, 1, radius);
        }
        for (int x = 0; x < width_; ++x)
            blur_line(&other[size_t(x)], &cells_[size_t(x)], height_, width_, radius);
    }
}

GlowMap::Place GlowMap::place(int position, int cells, int length) {
    const float at = std::clamp((float(position) + 0.5f) * float(cells) / float(length) - 0.5f, 0.f, float(cells - 1));
    return {int(at), std::min(int(at) + 1, cells - 1), at - std::floor(at)};
}

void GlowMap::Row::move_to(int y) {
    if (values_.empty()) return;
    const Place row = place(y, map_.height_, map_.photo_height_);
    const float *const upper = &map_.cells_[size_t(row.low) * values_.size()];
    const float *const lower = &map_.cells_[size_t(row.high) * values_.size()];
    for (size_t x = 0; x < values_.size(); ++x)
        values_[x] = upper[x] + (lower[x] - upper[x]) * row.part;
}

Vector GlowMap::Row::lit(int x, Vector pixel) const {
    if (values_.empty()) return pixel;
    const Place &column = map_.columns_[size_t(x)];
    const float low = values_[size_t(column.low)], high = values_[size_t(column.high)];
    const float light = std::max(low + (high - low) * column.part - map_.highlight(luma(pixel)), 0.f);
    return clamp(pixel + map_.color_ * light, 0, 1);
}
