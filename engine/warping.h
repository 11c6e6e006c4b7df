#pragma once

#include "engine/image_buffer.h"

#include <algorithm>

// What all warps share: they read a copy of the rows they touch and write into the picture.

// A picture of the same size in which only rows `top` to `bottom` (exclusive, as far as they exist) are filled.
ImageBuffer copy_rows(const ImageBuffer &image, int top, int bottom);

// The colour between four pixels. Positions are pixel centres at whole numbers; edges repeat.
inline void sample(const ImageBuffer &image, float x, float y, uint8_t *out) {
    constexpr int one = 1 << 11;
    x = std::clamp(x, 0.f, image.width - 1.f);
    y = std::clamp(y, 0.f, image.height - 1.f);
    const int column = int(x), row = int(y), fx = int((x - column) * one), fy = int((y - row) * one);
    const int right = column + 1 < image.width ? 4 : 0;
    const uint8_t *upper = image.row(row) + size_t(column) * 4;
    const uint8_t *lower = row + 1 < image.height ? upper + image.stride() : upper;
    for (int channel = 0; channel < 4; ++channel) {
        const int above = upper[channel] * (one - fx) + upper[right + channel] * fx;
        const int below = lower[channel] * (one - fx) + lower[right + channel] * fx;
        out[channel] = (above * (one - fy) + below * fy + one * one / 2) >> 22;
    }
}
