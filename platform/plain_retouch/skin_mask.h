#pragma once

#include "platform/worker_pool/kept_memory.h"

#include <cstdint>

// Where a picture shows skin, with soft edges.
class SkinMask {
public:
    SkinMask(const uint8_t *pixels, int width, int height, size_t stride);

    void read_row(int y, float *row) const; // from 0 to 1

private:
    template <class Rule>
    void change_inner_cells(Rule rule);

    int width_, height_;
    int columns_, rows_;
    KeptVector<uint8_t> cells_; // one for 4 × 4 pixels
};
