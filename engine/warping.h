#pragma once

#include "engine/coarse_fields.h"
#include "engine/face_list.h"

// Lessens a distance near the border of the picture, where it would draw the last pixels out into streaks.
inline Point held_at_border(const ImageBuffer &image, float x, float y, const Point &distance, float reach) {
    const auto weight = [&](float at, int size) { return smoothstep(std::min(at, float(size) - 1 - at) / reach); };
    return {distance.x * weight(x, image.width), distance.y * weight(y, image.height)};
}

// Where the pixels of an area take their colour from, as distances from their own place, which change slowly.
struct Displacement {
    Area area; // starts at a whole cell
    Field dx, dy;
};

void warp(ImageBuffer &image, const Displacement &displacement);

// The same from a function that gives the distances for a place in the picture.
template <class Function>
void warp(ImageBuffer &image, const Area &where, Function distance) {
    const Area area = whole_cells(where);
    if (area.width() <= 0 || area.height() <= 0) return;
    const int width = cells_for(area.width()), height = cells_for(area.height());
    Displacement displacement{area, Field(width, height), Field(width, height)};
    each_cell(area, [&](int x, int y, float column, float row) {
        const Point moved = distance(column, row);
        displacement.dx.row(y)[x] = moved.x;
        displacement.dy.row(y)[x] = moved.y;
    });
    warp(image, displacement);
}
