#include "engine/plane_filters.h"

#include "platform/worker_pool/worker_pool.h"

#include <algorithm>

namespace {

void blur_row(const uint8_t *from, uint8_t *to, int width, int r) {
    int sum = 0;
    for (int j = -r; j <= r; ++j)
        sum += from[std::clamp(j, 0, width - 1)];
    for (int x = 0; x < width; ++x) {
        to[x] = sum / (2 * r + 1);
        sum += from[std::min(x + r + 1, width - 1)] - from[std::max(x - r, 0)];
    }
}

void blur_columns(const BytePlane &from, BytePlane &to, int begin, int end, int r) {
    std::vector<int> sums(end - begin);
    const auto add = [&](int y, int sign) {
        const uint8_t *row = from.row(std::clamp(y, 0, from.height - 1)) + begin;
        for (int &sum : sums)
            sum += sign * *row++;
    };
    for (int y = -r; y <= r; ++y)
        add(y, 1);
    for (int y = 0; y < from.height; ++y) {
        uint8_t *out = to.row(y) + begin;
        for (const int sum : sums)
            *out++ = sum / (2 * r + 1);
        add(y + r + 1, 1);
        add(y - r, -1);
    }
}

// Radii are small, so comparing whole rows, shifted pixel by pixel, beats a queue of candidates.
template <class T, class Pick>
void window_filter(Plane<T> &plane, int radius, Pick pick) {
    const int width = plane.width, height = plane.height;
    if (radius <= 0 || plane.empty()) return;
    Plane<T> scratch(width, height);
    parallel_rows(0, height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            const T *in = plane.row(y);
            T *out = scratch.row(y);
            std::copy_n(in, width, out);
            for (int k = 1; k <= std::min(radius, width - 1); ++k) {
                for (int x = 0; x < width - k; ++x)
                    out[x] = pick(out[x], in[x + k]);
                for (int x = k; x < width; ++x)
                    out[x] = pick(out[x], in[x - k]);
            }
        }
    });
    parallel_rows(0, height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            T *out = plane.row(y);
            std::copy_n(scratch.row(y), width, out);
            for (int other = std::max(y - radius, 0); other <= std::min(y + radius, height - 1); ++other) {
                const T *in = scratch.row(other);
                for (int x = 0; x < width; ++x)
                    out[x] = pick(out[x], in[x]);
            }
        }
    });
}

} // namespace

BytePlane luma_plane(const ImageBuffer &image) {
    BytePlane plane(image.width, image.height);
    parallel_rows(0, image.height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            const uint8_t *pixel = image.row(y);
            uint8_t *out = plane.row(y);
            for (int x = 0; x < image.width; ++x, pixel += 4)
                out[x] = luma(pixel);
        }
    });
    return plane;
}

void box_blur(BytePlane &plane, int radius, int passes) {
    if (plane.empty()) return;
    BytePlane scratch(plane.width, plane.height);
    for (int pass = 0; pass < passes; ++pass) {
        parallel_rows(0, plane.height, [&](int begin, int end) {
            for (int y = begin; y < end; ++y)
                blur_row(plane.row(y), scratch.row(y), plane.width, radius);
        });
        parallel_rows(0, plane.width, [&](int begin, int end) { blur_columns(scratch, plane, begin, end, radius); });
    }
}

void max_filter(BytePlane &plane, int radius) {
    window_filter(plane, radius, [](uint8_t a, uint8_t b) { return std::max(a, b); });
}

void close_holes(FloatPlane &plane, int radius) {
    window_filter(plane, radius, [](float a, float b) { return std::max(a, b); });
    window_filter(plane, radius, [](float a, float b) { return std::min(a, b); });
}
