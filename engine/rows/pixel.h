#pragma once

// What the loops over pixels share. The sources of this folder compile them once for each kind of processor, so nothing
// from the standard library is called in them: the linker might keep a copy that only the newest processors understand,
// and everyone would use it. Loops have no branches, so that the compiler turns them into vector instructions.

#include <cstdint>

namespace {

inline float smaller(float a, float b) { return a < b ? a : b; }
inline float larger(float a, float b) { return a > b ? a : b; }
inline float within(float x, float low, float high) { return smaller(larger(x, low), high); }
inline float magnitude(float x) { return larger(x, -x); }
inline int smaller(int a, int b) { return a < b ? a : b; }
inline int larger(int a, int b) { return a > b ? a : b; }
inline int magnitude(int x) { return larger(x, -x); }

inline float smoothstep(float x) {
    const float t = within(x, 0, 1);
    return t * t * (3 - 2 * t);
}

// One pixel is one integer, as shuffling single bytes costs more than shifting.
inline uint32_t load(const uint8_t *pixels, int i) {
    uint32_t pixel;
    __builtin_memcpy(&pixel, pixels + 4 * i, 4);
    return pixel;
}
inline void store(uint8_t *pixels, int i, uint32_t pixel) { __builtin_memcpy(pixels + 4 * i, &pixel, 4); }
inline int blue(uint32_t pixel) { return int(pixel & 255); }
inline int green(uint32_t pixel) { return int(pixel >> 8 & 255); }
inline int red(uint32_t pixel) { return int(pixel >> 16 & 255); }
inline uint32_t level(float x) { return uint32_t(int(within(x + 0.5f, 0, 255))); }
inline uint32_t coloured(uint32_t pixel, float b, float g, float r) {
    return (pixel & 0xff000000) | level(r) << 16 | level(g) << 8 | level(b);
}
// Adds the same to all three: rounded once, as the levels are whole numbers.
inline uint32_t lightened(uint32_t pixel, float by) {
    const int levels = int(by + 256.5f) - 256;
    const auto changed = [&](int level) { return uint32_t(larger(smaller(level + levels, 255), 0)); };
    return (pixel & 0xff000000) | changed(red(pixel)) << 16 | changed(green(pixel)) << 8 | changed(blue(pixel));
}
inline float brightness(float b, float g, float r) { return 0.114f * b + 0.587f * g + 0.299f * r; }

} // namespace
