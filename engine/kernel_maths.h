#pragma once

#include "platform/image_codec/image_buffer.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

// The small formulas that nearly every retouch kernel uses.

inline float clamp01(float x) { return std::min(std::max(x, 0.f), 1.f); }

inline float smoothstep(float x) {
    const float t = clamp01(x);
    return t * t * (3 - 2 * t);
}

inline uint8_t to_byte(float level) { return uint8_t(std::max(std::min(level + 0.5f, 255.f), 0.f)); }

// Radii and other sizes of the kernels grow with the photo, from 640 pixels up to six times that.
inline float size_scale(int width, int height) { return std::clamp(std::max(width, height) / 640.f, 1.f, 6.f); }

inline int scaled_radius(int least, float size) { return std::max(least, int(std::lround(size))); }

// Part of a picture; right and bottom lie outside.
struct Area {
    int left = 0, top = 0, right = 0, bottom = 0;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
};

// What lies inside the picture.
inline Area clipped(float left, float top, float right, float bottom, const ImageBuffer &image) {
    const auto inside = [](float at, int size) { return int(std::clamp(at, 0.f, float(size))); };
    return {inside(left, image.width), inside(top, image.height), inside(right, image.width),
            inside(bottom, image.height)};
}
