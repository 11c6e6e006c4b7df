/*
 * Divides a picture into square cells and marks which of them lie inside a face, on a border
 * around one, or far from all. The constructor marks the faces one after another, and the cells
 * are then handed out as strips of pixels, one cell high. The strips of changed() and elsewhere()
 * together cover the picture without overlapping.
 */
#include "gpu_bridge/face_areas.h"

#include <algorithm>
#include <cmath>

// Counts of cells are rounded up: a width of 100 gives 7 columns, the last just 4 pixels wide.
static constexpr int cell = 16; // pixels

FaceAreas::FaceAreas(const std::vector<FaceShape> &faces, int width, int height)
    : width_(width), height_(height), columns_((width + cell - 1) / cell), rows_((height + cell - 1) / cell),
      places_(size_t(columns_) * size_t(rows_)) {
    for (const FaceShape &face : faces)
        add(face);
}

void FaceAreas::add(const FaceShape &face) {
    constexpr float blurred = 40; // pixels
    const float side = face.width + blurred, above = 0.9f * face.height + blurred,
                below = 1.35f * face.height + blurred;
    // Upright box around the tilted face; the absolute values make the direction of the tilt
    // irrelevant. An upright face 200 wide and 300 high at (500, 600) reaches 240 to the sides,
    // 310 up and 445 down, which marks columns 16 to 46 and rows 18 to 65.
    const float upright = std::abs(face.right.x), tilt = std::abs(face.right.y);
    const float across = upright * side + tilt * std::max(above, below);
    // Rounds down, also below zero: pixel -5 belongs to cell -1, where a plain cast would give 0.
    const auto cell_of = [](float pixel) { return int(std::floor(pixel / cell)); };
    const int left = cell_of(face.middle.x - across), right = cell_of(face.middle.x + across);
    const int top = cell_of(face.middle.y - upright * above - tilt * side);
    const int bottom = cell_of(face.middle.y + upright * below + tilt * side);
    mark(left - 1, top - 1, right + 1, bottom + 1, border);
    mark(left, top, right, bottom, inside);
}

void FaceAreas::mark(int left, int top, int right, int bottom, Place place) {
    for (int y = std::max(top, 0); y <= std::min(bottom, rows_ - 1); ++y) {
        for (int x = std::max(left, 0); x <= std::min(right, columns_ - 1); ++x) {
            Place &known = places_[size_t(y * columns_ + x)];
            // Keeps the higher mark, so the border of one face never hides the inside of another,
            // whatever their order. This relies on the order far, border, inside in the enum.
            known = std::max(known, place);
        }
    }
}

std::vector<PixelRect> FaceAreas::strips(Place least, Place most) const {
    const auto wanted = [&](int x, int y) { return at(x, y) >= least && at(x, y) <= most; };
    std::vector<PixelRect> found;
    for (int y = 0; y < rows_; ++y) {
        for (int x = 0, end; x < columns_; x = end) {
            // Each run holds at least one cell and ends where the answer changes. If cells 3 to 5
            // are wanted, the strip spans pixels 48 to 96, its right edge not included.
            for (end = x + 1; end < columns_ && wanted(end, y) == wanted(x, y);)
                ++end;
            if (wanted(x, y)) found.push_back(rect(x, y, end));
        }
    }
    return found;
}

PixelRect FaceAreas::rect(int x, int y, int end) const {
    return {x * cell, y * cell, std::min(end * cell, width_), std::min((y + 1) * cell, height_)};
}
