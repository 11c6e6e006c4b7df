#pragma once

#include "engine/kernel_maths.h"
#include "engine/plane.h"
#include "engine/plane_filters.h"
#include "platform/image_codec/image_buffer.h"

// What changes slowly over a picture, such as wide blurs and weights, is kept as one value for 4 × 4 pixels. That costs
// a sixteenth and differs from full size by less than the eye can see.
using Field = FloatPlane;
constexpr int cell_size = 4;
constexpr int cells_for(int pixels) { return (pixels + cell_size - 1) / cell_size; }

// Moves the area's start to that of a cell.
inline Area whole_cells(Area area) {
    area.left -= area.left % cell_size;
    area.top -= area.top % cell_size;
    return area;
}

// Calls function(x, y, column, row) for the cells of an area: their place in the area and their centre in the picture.
template <class Function>
void each_cell(const Area &area, Function function) {
    each_row(cells_for(area.height()), [&](int y) {
        for (int x = 0; x < cells_for(area.width()); ++x)
            function(x, y, area.left + x * cell_size + 1.5f, area.top + y * cell_size + 1.5f);
    });
}

// The mean of each cell.
struct ColourFields {
    Field blue, green, red;

    Field luma() const;
};
ColourFields shrink(const ImageBuffer &image);
Field shrink(const BytePlane &plane);

// The same within an area that starts at a whole cell, each pixel multiplied by its weight of 0 to 1.
struct SkinFields {
    Field weight;
    ColourFields colour;
};
SkinFields shrink_skin(const ImageBuffer &image, const BytePlane &skin, const Area &area);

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
