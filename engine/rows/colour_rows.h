/*
 * Changes the colours of a row of pixels, by sharpening, a hue shift, a tone curve or a matrix,
 * and resamples a row from shifted positions. The colour loops write over the row they are given,
 * while warp reads one picture and writes another. Results are rounded and clamped to 0 to 255.
 * Nothing is kept between calls, so rows can be done in any order, as long as sharpen gets
 * unsharpened copies of its neighbours.
 */
#pragma once

#include "engine/rows/pixel.h"

namespace {

void sharpen(uint8_t *__restrict pixels, const uint8_t *__restrict above, const uint8_t *__restrict row,
             const uint8_t *__restrict below, float strength, int n) {
    const int16_t gain = int16_t(strength * 64 + (strength < 0 ? -0.5f : 0.5f)); // 2 × strength in 1/32
    constexpr int block = 512;                                                   // bytes
    for (int begin = 0; begin < 4 * n; begin += block) {
        const int count = smaller(4 * n - begin, block);
        const uint8_t *up = above + begin, *here = row + begin, *down = below + begin;
        int16_t sums[block + 8];
        for (int i = 0; i < count + 8; ++i)
            sums[i] = int16_t(up[i] + 2 * here[i] + down[i]);
        for (int i = 0; i < count; ++i) {
            // 16 times the difference between a pixel and its 3 by 3 blur with weights 1 2 1, 2 4
            // 2, 1 2 1. The rows start one pixel early, so i + 4 is the pixel itself. A 116 among
            // 100s gives 1856 - 1664 = 192, and at strength 0.5 the gain is 32, which adds 12.
            int16_t detail = int16_t(16 * here[i + 4] - sums[i] - 2 * sums[i + 4] - sums[i + 8]);
            // Limits halos to differences of about 15 levels and keeps the product below within 16
            // bits for gains up to 132, a strength of about 2.
            detail = detail < -245 ? int16_t(-245) : detail > 245 ? int16_t(245) : detail;
            const int16_t value = int16_t(here[i + 4] + (int16_t(detail * gain + 256) >> 9));
            pixels[begin + i] = uint8_t(value < 0 ? 0 : value > 255 ? 255 : value);
        }
    }
    // The loop above sharpened alpha along with the colours, so it is put back from the untouched
    // row.
    for (int i = 0; i < n; ++i)
        store(pixels, i, (load(pixels, i) & 0xffffff) | (load(row, i + 1) & 0xff000000));
}

void shift_q(uint8_t *__restrict pixels, float amount, int n) {
    constexpr float most = 0.5226f * 255;
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel));
        const float y = brightness(b, g, r), in_phase = 0.596f * r - 0.274f * g - 0.322f * b;
        // Shifts Q by a tenth of its range per unit of amount, leaving brightness and the other
        // colour axis alone. Grey 128 with amount 1 becomes blue 151, green 119, red 136.
        const float q = within(0.212f * r - 0.523f * g + 0.311f * b + amount * most * 0.1f, -most, most);
        store(pixels, i,
              coloured(pixel, y - 1.105f * in_phase + 1.702f * q, y - 0.272f * in_phase - 0.647f * q,
                       y + 0.956f * in_phase + 0.621f * q));
    }
}

void adjust_tone(uint8_t *__restrict pixels, float offset, float contrast, float saturation, float warm, int n) {
    // The offset comes before the contrast and is scaled by it: 200 with offset 10 and contrast
    // 1.5 gives 251. The result is already rounded and clamped here, so saturation works on what
    // is left: 240 would reach 311 and is cut to 255.
    const auto toned = [&](int v) { return float(level((float(v) + offset - 127.5f) * contrast + 127.5f)); };
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = toned(blue(pixel)), g = toned(green(pixel)), r = toned(red(pixel)), grey = brightness(b, g, r);
        store(pixels, i,
              coloured(pixel, (b - grey) * saturation + grey - warm, (g - grey) * saturation + grey,
                       (r - grey) * saturation + grey + warm));
    }
}

// Four rows of five factors give red, green, blue and alpha, each from red, green, blue, alpha and
// a constant in levels. Unlike the other colour loops, this one recomputes alpha.
void apply_matrix(uint8_t *__restrict pixels, const float *__restrict m, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel)), a = float(int(pixel >> 24));
        const uint32_t alpha = level(m[15] * r + m[16] * g + m[17] * b + m[18] * a + m[19]);
        store(pixels, i,
              coloured(alpha << 24, m[10] * r + m[11] * g + m[12] * b + m[13] * a + m[14],
                       m[5] * r + m[6] * g + m[7] * b + m[8] * a + m[9],
                       m[0] * r + m[1] * g + m[2] * b + m[3] * a + m[4]));
    }
}

void warp(const uint8_t *__restrict picture, int width, int height, int x, int y, const float *__restrict dx,
          const float *__restrict dy, uint8_t *__restrict out, int n) {
    using Bytes [[gnu::vector_size(8)]] = uint8_t; // two neighbouring pixels
    using Levels [[gnu::vector_size(16)]] = int16_t;
    using Pixel [[gnu::vector_size(16)]] = int;
    constexpr int block = 128, one = 128;
    // Stops short of the last column and row, so that the four pixels read below exist. With a
    // width of 1000 the furthest position is 998.999: column 998, with a share that rounds to 128
    // of 128 for column 999. Width and height must be at least 2.
    const float right = float(width) - 1.001f, bottom = float(height) - 1.001f;
    for (int begin = 0; begin < n; begin += block) {
        const int count = smaller(n - begin, block);
        int corners[block], across[block], down[block];
        for (int i = 0; i < count; ++i) {
            const float from_x = within(float(x + begin + i) + dx[begin + i], 0, right);
            const float from_y = within(float(y) + dy[begin + i], 0, bottom);
            const int column = int(from_x), row = int(from_y);
            corners[i] = row * width + column;
            across[i] = int((from_x - float(column)) * one + 0.5f);
            down[i] = int((from_y - float(row)) * one + 0.5f);
        }
        for (int i = 0; i < count; ++i) {
            const uint8_t *const corner = picture + 4L * corners[i];
            Bytes upper, lower;
            __builtin_memcpy(&upper, corner, 8);
            __builtin_memcpy(&lower, corner + 4L * width, 8);
            const Levels above = __builtin_convertvector(upper, Levels), below = __builtin_convertvector(lower, Levels);
            // With shares in 1/128 the largest value is 255 * 128 = 32,640, which still fits 16
            // bits. Shares in 1/256 would not.
            const Levels mixed = above * int16_t(one) + (below - above) * int16_t(down[i]);
            const Pixel left = {mixed[0], mixed[1], mixed[2], mixed[3]};
            const Pixel beside = {mixed[4], mixed[5], mixed[6], mixed[7]};
            // Mixes sideways in 32 bits and removes both factors of 128 at once, with half a level
            // added to round. A quarter of the way from 100 to 200 gives 125.
            const Pixel levels = (left * one + (beside - left) * across[i] + one * one / 2) >> 14;
            store(out, begin + i,
                  uint32_t(levels[0]) | uint32_t(levels[1]) << 8 | uint32_t(levels[2]) << 16 |
                      uint32_t(levels[3]) << 24);
        }
    }
}

} // namespace
