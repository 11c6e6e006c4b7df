/*
 * Samples a picture into a grid of float colours, blurs that grid and gives it back row by row at
 * the picture's size. The constructor does the blurring, each pass first along rows and then along
 * columns, so reading a row changes nothing. Small pictures get a point for each pixel; for larger
 * ones read_row() mixes the four points around a pixel.
 */
#include "platform/plain_retouch/soft_copy.h"

#include "platform/worker_pool/worker_pool.h"

#include <algorithm>

namespace {

constexpr int64_t largest_whole = 500'000; // pixels
constexpr int step = 8;

Channels operator+(const Channels &a, const Channels &b) { return {a.blue + b.blue, a.green + b.green, a.red + b.red}; }
Channels operator-(const Channels &a, const Channels &b) { return {a.blue - b.blue, a.green - b.green, a.red - b.red}; }
Channels operator*(const Channels &a, float f) { return {a.blue * f, a.green * f, a.red * f}; }

// The mean around each point; at the ends of those that are there.
void blur_line(const Channels *from, Channels *to, int count, int stride, int radius) {
    // A running sum, so the cost per point does not grow with the radius. With 5 points and radius
    // 1, point 0 averages 2 values, point 1 averages 3 and point 4 again 2. The two lines must not
    // overlap, as values already passed are read again to be subtracted.
    Channels sum{};
    for (int i = 0; i < std::min(radius, count); ++i)
        sum = sum + from[i * stride];
    for (int i = 0; i < count; ++i) {
        if (i + radius < count) sum = sum + from[(i + radius) * stride];
        if (i - radius - 1 >= 0) sum = sum - from[(i - radius - 1) * stride];
        const int used = std::min(i + radius, count - 1) - std::max(i - radius, 0) + 1;
        to[i * stride] = sum * (1.f / float(used));
    }
}

} // namespace

Between::Between(int at, int length, int points) {
    // The ends of the grid lie on the ends of the picture: pixel 10 of 17 on 3 points gives 2 * 10
    // / 16 = 1.25, so low is 1, high is 2 and part is 0.25.
    const float place = length > 1 ? float(points - 1) * float(at) / float(length - 1) : 0;
    low = std::min(int(place), points - 1);
    high = std::min(low + 1, points - 1);
    part = place - float(low);
}

SoftCopy::SoftCopy(const uint8_t *pixels, int width, int height, size_t stride, int radius, int passes)
    : width_(width), height_(height) {
    const bool whole = int64_t(width) * height <= largest_whole;
    const int every = whole ? 1 : step;
    // Rounded up, so that an incomplete last step gets a point too: a width of 1001 gives 126
    // points, the last at pixel 1000.
    columns_ = (width + every - 1) / every;
    rows_ = (height + every - 1) / every;
    points_.resize(size_t(columns_) * size_t(rows_));
    for (int y = 0; y < rows_; ++y) {
        for (int x = 0; x < columns_; ++x) {
            const uint8_t *const pixel = pixels + size_t(y * every) * stride + size_t(x * every) * 4;
            points_[size_t(y * columns_ + x)] = {float(pixel[0]), float(pixel[1]), float(pixel[2])};
        }
    }
    for (int pass = 0; pass < passes; ++pass)
        blur(whole ? radius : std::clamp(radius, 1, 6));
}

void SoftCopy::blur(int radius) {
    KeptVector<Channels> between(points_.size());
    const auto along_rows = [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            blur_line(&points_[size_t(y * columns_)], &between[size_t(y * columns_)], columns_, 1, radius);
    };
    const auto along_columns = [&](int begin, int end) {
        for (int x = begin; x < end; ++x)
            blur_line(&between[size_t(x)], &points_[size_t(x)], rows_, columns_, radius);
    };
    // The columns read what the rows have left in between, so the first call has to be complete
    // before the second starts.
    parallel_rows(0, rows_, along_rows);
    parallel_rows(0, columns_, along_columns);
}

void SoftCopy::read_row(int y, Channels *row) const {
    const Between vertical(y, height_, rows_);
    const Channels *const low = &points_[size_t(vertical.low * columns_)],
                          *const high = &points_[size_t(vertical.high * columns_)];
    if (columns_ == width_) {
        std::copy_n(low, width_, row);
        return;
    }
    const float scale = float(columns_ - 1) / float(std::max(width_ - 1, 1));
    for (int x = 0; x < width_; ++x) {
        const float place = float(x) * scale;
        const int left = std::min(int(place), columns_ - 1), right = std::min(left + 1, columns_ - 1);
        const float part = place - float(left);
        const Channels above = low[left] * (1 - part) + low[right] * part;
        const Channels below = high[left] * (1 - part) + high[right] * part;
        row[x] = above * (1 - vertical.part) + below * vertical.part;
    }
}
