#pragma once

#include "engine/image_buffer.h"
#include "engine/plane.h"

// What changes slowly over a picture, such as wide blurs and weights, is kept as one value for 4 × 4 pixels. That costs
// a sixteenth and differs from full size by less than the eye can see.
using Field = FloatPlane;
constexpr int cell_size = 4;
constexpr int cells_for(int pixels) { return (pixels + cell_size - 1) / cell_size; }

// The mean of each cell.
struct ColourFields {
    Field blue, green, red;

    Field luma() const;
};
ColourFields shrink(const ImageBuffer &image);
Field shrink(const BytePlane &plane);

// How much neighbouring pixels differ, on average.
Field gradient(const BytePlane &luma);

// As `passes` box blurs of this radius would do in the full-size picture. What was already blurred counts as `soft`.
enum class Origin { pixels, soft };
void blur(Field &field, float radius, int passes, Origin origin = Origin::pixels);

// The part of a field that belongs to an area; `left` and `top` are cells.
Field crop(const Field &field, int left, int top, int width, int height);

// The values at `n` pixels of row y, from pixel x on, which starts a cell. Writes whole cells.
constexpr int longest_run = 512;
using FieldRun = float[longest_run + cell_size];
void expand(const Field &field, int x, int y, int n, FieldRun &out);
