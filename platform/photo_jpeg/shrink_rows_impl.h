// The body of shrink_rows_v2.cpp and shrink_rows_v3.cpp. Nothing from the standard library is called here: the linker
// might keep a copy that only the newest processors understand, and everyone would use it.

#include "platform/photo_jpeg/shrink_rows.h"

namespace {

using Pixel = float __attribute__((vector_size(16)));
using Integers = int32_t __attribute__((vector_size(16)));

void mix_rows(const uint8_t *const *rows, const float *weights, int count, float *__restrict sums, int n) {
    // Rows that are not there are replaced by the first one with weight 0, so one loop serves one
    // row and two. `count` must be at least 1.
    const uint8_t *const a = rows[0], *const b = rows[count > 1 ? 1 : 0], *const c = rows[count > 2 ? 2 : 0];
    const float first = weights[0], second = count > 1 ? weights[1] : 0, third = count > 2 ? weights[2] : 0;
    if (count <= 2) {
        for (int i = 0; i < n; ++i)
            sums[i] = first * float(a[i]) + second * float(b[i]);
        return;
    }
    for (int i = 0; i < n; ++i)
        sums[i] = first * float(a[i]) + second * float(b[i]) + third * float(c[i]);
    // The first three rows were written in one pass; the others are added to what is there, so
    // this must come second.
    for (int row = 3; row < count; ++row) {
        const uint8_t *const next = rows[row];
        const float weight = weights[row];
        for (int i = 0; i < n; ++i)
            sums[i] += weight * float(next[i]);
    }
}

// A fixed number of taps lets the compiler unroll the inner loop; 0 takes the number from the
// argument.
template <int fixed_taps>
void mix_pixels(const float *sums, const int *firsts, const float *weights, int taps, uint8_t *out, int n) {
    if (fixed_taps > 0) taps = fixed_taps;
    for (int i = 0; i < n; ++i, weights += taps) {
        // Converting to integers cuts off the fraction, so the added half makes it round: 99.6
        // becomes 100.1, then 100.
        Pixel sum = {0.5f, 0.5f, 0.5f, 0.5f};
        for (int t = 0; t < taps; ++t) {
            Pixel pixel;
            // Copied, because four floats from any pixel on need not lie at a multiple of 16
            // bytes.
            __builtin_memcpy(&pixel, sums + 4 * (firsts[i] + t), sizeof pixel);
            sum += pixel * weights[t];
        }
        const Integers levels = __builtin_convertvector(sum, Integers);
        // Rounding may reach 256 where weights sum to a little more than one.
        const Integers most = Integers{} + 255, whole = levels < most ? levels : most;
        // The highest byte is shifted as unsigned, since 255 << 24 does not fit a signed int.
        const uint32_t pixel = uint32_t(whole[3]) << 24 | uint32_t(whole[2] << 16 | whole[1] << 8 | whole[0]);
        __builtin_memcpy(out + 4 * i, &pixel, 4);
    }
}

// Faces are searched in grey, in many sizes.
template <int fixed_taps>
void mix_greys(const float *sums, const int *firsts, const float *weights, int taps, uint8_t *out, int n) {
    if (fixed_taps > 0) taps = fixed_taps;
    for (int i = 0; i < n; ++i, weights += taps) {
        float sum = 0.5f;
        for (int t = 0; t < taps; ++t)
            sum += weights[t] * sums[firsts[i] + t];
        // Limited before the conversion, as a float of 256 or more does not fit the byte.
        out[i] = uint8_t(sum < 255 ? sum : 255);
    }
}

void mix_columns(const float *sums, const int *firsts, const float *weights, int taps, int channels, uint8_t *out,
                 int n) {
    if (channels == 4) {
        if (taps == 2) return mix_pixels<2>(sums, firsts, weights, taps, out, n);
        if (taps == 3) return mix_pixels<3>(sums, firsts, weights, taps, out, n);
        return mix_pixels<0>(sums, firsts, weights, taps, out, n);
    }
    if (channels == 1) {
        if (taps == 3) return mix_greys<3>(sums, firsts, weights, taps, out, n);
        return mix_greys<0>(sums, firsts, weights, taps, out, n);
    }
    // The general way, for three channels for instance: each channel is summed on its own,
    // `channels` floats apart.
    for (int i = 0; i < n; ++i, weights += taps) {
        for (int c = 0; c < channels; ++c) {
            float sum = 0.5f;
            for (int t = 0; t < taps; ++t)
                sum += weights[t] * sums[channels * (firsts[i] + t) + c];
            *out++ = uint8_t(sum < 255 ? sum : 255);
        }
    }
}

// The unnamed namespace gives each including source its own copy of the loops, so the linker
// cannot merge those built for different processors.
constexpr ShrinkRows all = {mix_rows, mix_columns};

} // namespace
