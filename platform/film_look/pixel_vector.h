/*
 * Turns four-byte pixels into vectors of four floats, so that one operation works on all channels,
 * and back into bytes.
 */
#pragma once

#include <cstdint>
#include <cstring>

// One pixel as four floats: blue, green, red, alpha.
using Vector = float __attribute__((vector_size(16)));
using IntVector = int32_t __attribute__((vector_size(16)));

inline Vector clamp(Vector v, float low, float high) {
    // Adding a number to a zero vector puts it in all four places; the comparisons below then
    // choose place by place.
    const Vector lowest = Vector{} + low, highest = Vector{} + high;
    v = v < lowest ? lowest : v;
    return v > highest ? highest : v;
}

inline Vector load_pixel(const uint8_t *pixel) {
    uint8_t bytes __attribute__((vector_size(4)));
    std::memcpy(&bytes, pixel, 4);
    return __builtin_convertvector(bytes, Vector);
}

// Rounds to the nearest levels and keeps alpha.
inline void store_pixel(Vector levels, uint8_t *pixel) {
    using Bytes = uint8_t __attribute__((vector_size(4)));
    // The cast cuts off fractions, so 0.5 is added first: 99.6 becomes 100.1 and then 100. Without
    // the clamp a level of 256 would wrap to 0 in its byte.
    const Bytes bytes =
        __builtin_convertvector(__builtin_convertvector(clamp(levels + 0.5f, 0, 255), IntVector), Bytes);
    std::memcpy(pixel, &bytes, 3);
}

inline float luma(Vector pixel) { return 0.0722f * pixel[0] + 0.7152f * pixel[1] + 0.2126f * pixel[2]; }
