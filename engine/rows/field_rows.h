/*
 * Works on rows of bytes and on coarse fields whose cells cover 4 by 4 pixels. The shrink loops
 * average four pixel rows into one row of cells, blur_lines smooths fields, and expand
 * interpolates a field back to four values per cell. The byte blurs run along a row and then down
 * the columns, where the caller keeps the running sums from one row to the next. Sources and
 * outputs must not overlap.
 */
#pragma once

#include "engine/rows/pixel.h"

namespace {

void luma(const uint8_t *__restrict pixels, uint8_t *__restrict out, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        // 299, 587 and 114 thousandths; the sum is never a whole number too low
        out[i] = uint8_t((19596 * red(pixel) + 38470 * green(pixel) + 7472 * blue(pixel)) >> 16);
    }
}

template <int radius>
void blur_row(const uint8_t *__restrict in, uint8_t *__restrict out, int n) {
    // Multiplying by this and shifting by 24 replaces a division by the window's size. The sum
    // starts at the radius, half the size, so that the mean is rounded: seven values of 10 give
    // 73, which comes out as 10.
    constexpr uint32_t share = (1u << 24) / (2 * radius + 1) + 1; // exact for up to 256 values
    for (int i = 0; i < n; ++i) {
        int sum = radius;
#pragma GCC unroll 32
        for (int k = -radius; k <= radius; ++k)
            sum += in[i + k];
        out[i] = uint8_t(uint32_t(sum) * share >> 24);
    }
}

void blur_row(const uint8_t *__restrict in, uint8_t *__restrict out, int n, int radius) {
    if (radius == 3) return blur_row<3>(in, out, n); // those of whole photos
    if (radius == 4) return blur_row<4>(in, out, n);
    // For other radii a running sum keeps the cost independent of the radius. Before each step it
    // holds the 2 * radius values from i - radius on, then one enters, the mean is taken and the
    // oldest leaves.
    const uint32_t size = 2 * radius + 1, share = (1u << 24) / size + 1;
    uint32_t sum = radius;
    for (int k = -radius; k < radius; ++k)
        sum += in[k];
    for (int i = 0; i < n; ++i) {
        sum += in[i + radius];
        out[i] = uint8_t(sum * share >> 24);
        sum -= in[i - radius];
    }
}

// On entry each sum must hold the 2 * radius rows before the entering one, and on return it is
// ready for the next row. With radius 1, a sum of 30 and 30 entering give 60 and a mean of 20, and
// with 10 leaving 50 remains. Sums have 16 bits, enough for windows of up to 257 rows.
void blur_step(uint16_t *__restrict sums, const uint8_t *__restrict entering, const uint8_t *__restrict leaving,
               uint8_t *__restrict out, int n, int radius) {
    const uint32_t share = (1u << 24) / (2 * radius + 1) + 1;
    for (int x = 0; x < n; ++x) {
        const uint16_t sum = uint16_t(sums[x] + entering[x]);
        out[x] = uint8_t((sum + radius) * share >> 24);
        sums[x] = uint16_t(sum - leaving[x]);
    }
}

// Work on cells goes block by block, with a length that the compiler knows for all but the last.
constexpr int cell_block = 32;
// Converts to a constant whatever the object, so a generic lambda compiled for this type has loops
// of fixed length.
struct FullBlock {
    constexpr operator int() const { return cell_block; }
};

// 70 cells become two full blocks, at 0 and 32, and a rest of 6 at 64, which passes a plain int.
// Zero cells make no call.
template <class Function>
inline void each_block(int cells, Function function) {
    int begin = 0;
    for (; begin + cell_block <= cells; begin += cell_block)
        function(begin, FullBlock());
    if (begin < cells) function(begin, cells - begin);
}

// The sum of the four values of each cell, times `share`.
template <class Number, class Count>
inline void add_cells(const Number *sums, float share, float *__restrict out, Count cells) {
    for (int i = 0; i < cells; ++i)
        out[i] = float(sums[4 * i] + sums[4 * i + 1] + sums[4 * i + 2] + sums[4 * i + 3]) * share;
}

void shrink_colour(const uint8_t *const *rows, float *__restrict blues, float *__restrict greens,
                   float *__restrict reds, int cells) {
    each_block(cells, [&](int begin, auto count) {
        // One sum for each byte of four pixels, down four rows: at most 1020, so 16 bits do.
        uint16_t sums[cell_block * 16];
        const uint8_t *a = rows[0] + 16 * begin, *b = rows[1] + 16 * begin, *c = rows[2] + 16 * begin,
                      *d = rows[3] + 16 * begin;
        for (int i = 0; i < count * 16; ++i)
            sums[i] = uint16_t(a[i] + b[i] + c[i] + d[i]);
        for (int i = 0; i < count; ++i) {
            const uint16_t *cell = sums + 16 * i;
            blues[begin + i] = float(cell[0] + cell[4] + cell[8] + cell[12]) / 16;
            greens[begin + i] = float(cell[1] + cell[5] + cell[9] + cell[13]) / 16;
            reds[begin + i] = float(cell[2] + cell[6] + cell[10] + cell[14]) / 16;
        }
    });
}

// The colours come out multiplied by the weight, which runs from 0 to 1, so a mean colour needs a
// division by it, and where the mask is empty all four are 0. If half of a cell's pixels have mask
// 255 and blue 100 and the others mask 0, the weight is 0.5 and the blue 50.
void shrink_skin(const uint8_t *const *rows, const uint8_t *const *masks, float *__restrict weights,
                 float *__restrict blues, float *__restrict greens, float *__restrict reds, int cells) {
    each_block(cells, [&](int begin, auto count) {
        int ws[cell_block * 4], bs[cell_block * 4], gs[cell_block * 4], rs[cell_block * 4];
        const uint8_t *a = rows[0] + 16 * begin, *b = rows[1] + 16 * begin, *c = rows[2] + 16 * begin,
                      *d = rows[3] + 16 * begin;
        const uint8_t *ma = masks[0] + 4 * begin, *mb = masks[1] + 4 * begin, *mc = masks[2] + 4 * begin,
                      *md = masks[3] + 4 * begin;
        for (int i = 0; i < count * 4; ++i) {
            const uint32_t pa = load(a, i), pb = load(b, i), pc = load(c, i), pd = load(d, i);
            const int wa = ma[i], wb = mb[i], wc = mc[i], wd = md[i];
            ws[i] = wa + wb + wc + wd;
            bs[i] = wa * blue(pa) + wb * blue(pb) + wc * blue(pc) + wd * blue(pd);
            gs[i] = wa * green(pa) + wb * green(pb) + wc * green(pc) + wd * green(pd);
            rs[i] = wa * red(pa) + wb * red(pb) + wc * red(pc) + wd * red(pd);
        }
        constexpr float share = 1 / (16 * 255.f);
        add_cells(ws, share, weights + begin, count);
        add_cells(bs, share, blues + begin, count);
        add_cells(gs, share, greens + begin, count);
        add_cells(rs, share, reds + begin, count);
    });
}

void shrink_bytes(const uint8_t *const *rows, float *__restrict out, int cells) {
    each_block(cells, [&](int begin, auto count) {
        uint16_t sums[cell_block * 4];
        const uint8_t *a = rows[0] + 4 * begin, *b = rows[1] + 4 * begin, *c = rows[2] + 4 * begin,
                      *d = rows[3] + 4 * begin;
        for (int i = 0; i < count * 4; ++i)
            sums[i] = uint16_t(a[i] + b[i] + c[i] + d[i]);
        add_cells(sums, 1 / 16.f, out + begin, count);
    });
}

// Mean steepness of a cell's 16 pixels, from the differences between neighbours on both sides. It
// needs six rows, and the middle four are also read one byte beyond each end. A ramp of 10 per
// pixel gives differences of 20, and 16 * 20 / 32 = 10.
void shrink_gradient(const uint8_t *const *rows, float *__restrict out, int cells) {
    each_block(cells, [&](int begin, auto count) {
        float sums[cell_block * 4];
        const uint8_t *a = rows[0] + 4 * begin, *b = rows[1] + 4 * begin, *c = rows[2] + 4 * begin,
                      *d = rows[3] + 4 * begin, *e = rows[4] + 4 * begin, *f = rows[5] + 4 * begin;
        const auto slope = [](int dx, int dy) { return __builtin_sqrtf(float(dx * dx + dy * dy)); };
        for (int i = 0; i < count * 4; ++i)
            sums[i] = slope(b[i + 1] - b[i - 1], c[i] - a[i]) + slope(c[i + 1] - c[i - 1], d[i] - b[i]) +
                      slope(d[i + 1] - d[i - 1], e[i] - c[i]) + slope(e[i + 1] - e[i - 1], f[i] - d[i]);
        add_cells(sums, 1 / 32.f, out + begin, count); // halved, as the neighbours are two pixels apart
    });
}

void expand(const float *__restrict upper, const float *__restrict lower, float lower_share, float *__restrict out,
            int first_cell, int cells, int field_width) {
    float mixed[130]; // the longest run and a neighbour on both sides
    const auto mix = [&](int at) { return upper[at] + lower_share * (lower[at] - upper[at]); };
    // Beyond the field's ends the outermost cell is repeated, so the border stays flat. At most
    // 128 cells fit into one call.
    mixed[0] = mix(larger(first_cell - 1, 0));
    for (int i = 0; i < cells; ++i)
        mixed[i + 1] = mix(first_cell + i);
    mixed[cells + 1] = mix(smaller(first_cell + cells, field_width - 1));
    // Pixel centres lie 1.5 and 0.5 pixels from the centre of a cell 4 wide, hence 0.375 and
    // 0.125. Cells of 0, 8 and 16 give 5, 7, 9 and 11 for the middle one, and the next cell
    // carries on at 13.
    for (int i = 0; i < cells; ++i) {
        const float left = mixed[i], here = mixed[i + 1], right = mixed[i + 2];
        out[4 * i] = here + 0.375f * (left - here);
        out[4 * i + 1] = here + 0.125f * (left - here);
        out[4 * i + 2] = here + 0.125f * (right - here);
        out[4 * i + 3] = here + 0.375f * (right - here);
    }
}

void blur_lines(const float *in, float *out, int n, int whole, float share) {
    using Lines [[gnu::vector_size(8 * sizeof(float)), gnu::may_alias]] = float;
    // The share allows blur widths between whole ones: whole 1 and share 0.5 weigh five values
    // 0.5, 1, 1, 1, 0.5 and divide by 4.
    const float size = 1 / (float(2 * whole + 1) + 2 * share);
    for (int half = 0; half < 2; ++half) {
        // Each half handles 8 of the 16 lines as one vector, so both arrays must be aligned to 32
        // bytes.
        const Lines *const from = reinterpret_cast<const Lines *>(in) + half;
        Lines *const to = reinterpret_cast<Lines *>(out) + half;
        // Positions beyond either end take the first or last value, so the divisor stays the same
        // along the line.
        const auto at = [&](int i) -> const Lines & { return from[2 * larger(smaller(i, n - 1), 0)]; };
        Lines sums = {};
        for (int i = -whole; i <= whole; ++i)
            sums += at(i);
        for (int i = 0; i < n; ++i) {
            const Lines after = at(i + whole + 1);
            to[2 * i] = (sums + share * (at(i - whole - 1) + after)) * size;
            // Moves the window on by one. It reads a value that lies behind i, so writing over the
            // input would spoil the sums.
            sums += after - at(i - whole);
        }
    }
}

void largest(const uint16_t *__restrict a, const uint16_t *__restrict b, uint16_t *__restrict out, int n) {
    for (int i = 0; i < n; ++i)
        out[i] = a[i] > b[i] ? a[i] : b[i];
}

void smallest(const uint16_t *__restrict a, const uint16_t *__restrict b, uint16_t *__restrict out, int n) {
    for (int i = 0; i < n; ++i)
        out[i] = a[i] < b[i] ? a[i] : b[i];
}

} // namespace
