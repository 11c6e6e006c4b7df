#pragma once

#include <cstdint>

// The inner loops of shrinking, compiled once for every kind of processor (shrink_rows_v2.cpp, shrink_rows_v3.cpp).
struct ShrinkRows {
    // The weighted sum of some rows.
    void (*mix_rows)(const uint8_t *const *rows, const float *weights, int count, float *sums, int n);

    // Each new pixel is the weighted sum of `taps` neighbours, from firsts[i] on.
    void (*mix_columns)(const float *sums, const int *firsts, const float *weights, int taps, int channels,
                        uint8_t *out, int n);
};

const ShrinkRows &shrink_rows();

extern const ShrinkRows shrink_rows_v2, shrink_rows_v3;
