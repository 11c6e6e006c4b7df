#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace glow {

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

} // namespace glow
