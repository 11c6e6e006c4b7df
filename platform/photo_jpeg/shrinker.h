#pragma once

#include "platform/photo_jpeg/photo_jpeg.h"

namespace photo_jpeg {

// For one axis: which old pixels a new one covers, and how much of each.
struct AreaTable {
    AreaTable(int old_length, int new_length);

    int taps; // old pixels that count for each new one
    std::vector<int> firsts;
    std::vector<float> weights; // `taps` for each new pixel, their sum is 1
};

// Shrinks a picture in bands, as they come from the decoder.
class Shrinker {
public:
    Shrinker(Size from, Size to) : columns_(from.width, to.width), rows_(from.height, to.height) {}

    // The first old row that a new one needs, and the one after the last.
    int first_needed(int row) const { return rows_.firsts[size_t(row)]; }
    int end_needed(int row) const { return first_needed(row) + rows_.taps; }

    // Writes the new rows [begin, end). The band begins with the old row `band_top` and holds all that they need.
    void make_rows(const PixelView &band, int band_top, int begin, int end, uint8_t *pixels, size_t stride) const;

private:
    AreaTable columns_, rows_;
};

} // namespace photo_jpeg
