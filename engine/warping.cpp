/*
 * Moves the pixels of an area by reading them from a copy of the picture at a distance given by
 * two coarse fields. Rows are handled in blocks of up to 128 pixels, and blocks whose distances
 * are close to zero are skipped, so their bytes stay exactly the same.
 */
#include "engine/warping.h"

#include "engine/rows/pixel_rows.h"

namespace {

// Looks one cell beyond the run on its sides, above and below, clipped to the field, so that a
// still run beside a moving cell is not skipped.
bool moves(const Field &field, int x, int y, int n) {
    const int first = x / cell_size, last = std::min(first + cells_for(n) + 1, field.width);
    const int above = std::max(y / cell_size - 1, 0), below = std::min(y / cell_size + 1, field.height - 1);
    for (int row = above; row <= below; ++row)
        for (int column = std::max(first - 1, 0); column < last; ++column)
            if (std::abs(field.row(row)[column]) > 0.001f) return true;
    return false;
}

} // namespace

void warp(ImageBuffer &image, const Displacement &displacement) {
    const auto &[area, dx, dy] = displacement;
    if (image.width < 2 || image.height < 2) return;
    // Only the vertical distance matters for the copy, as its rows span the whole width. A
    // farthest distance of 3.7 gives a reach of 5 rows.
    float farthest = 0;
    for (const float distance : dy.cells)
        farthest = std::max(farthest, std::abs(distance));
    const int reach = int(farthest) + 2, first = std::max(area.top - reach, 0),
              last = std::min(area.bottom + reach, image.height);

    // The picture is overwritten in place, so reading from it directly would pick up pixels
    // already moved. Row 0 of the copy is row first of the picture, hence the subtraction in the
    // call below.
    ImageBuffer before(image.width, last - first); // the rows that are read
    parallel_rows(first, last, [&](int begin, int end) {
        std::copy_n(image.row(begin), size_t(end - begin) * image.stride(), before.row(begin - first));
    });
    constexpr int block = 128;
    each_row(area.height(), [&](int y) {
        for (int x = 0; x < area.width(); x += block) {
            const int n = std::min(block, area.width() - x);
            if (!moves(dx, x, y, n) && !moves(dy, x, y, n)) continue;
            FieldRun run_x, run_y;
            expand(dx, x, y, n, run_x);
            expand(dy, x, y, n, run_y);
            pixel_rows().warp(before.row(0), image.width, before.height, area.left + x, area.top + y - first, run_x,
                              run_y, image.row(area.top + y) + size_t(area.left + x) * 4, n);
        }
    });
}
