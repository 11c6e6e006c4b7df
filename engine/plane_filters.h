#pragma once

#include "engine/plane.h"
#include "platform/image_codec/image_buffer.h"
#include "platform/worker_pool/worker_pool.h"

template <class Function>
void each_row(int height, Function row) {
    parallel_rows(0, height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            row(y);
    });
}

// For the rows of a plane. Small ones, as live frames have them, are done before other threads would have woken up.
constexpr size_t worth_sharing = 1 << 15;
template <class T, class Function>
void each_row(const Plane<T> &plane, Function row) {
    if (plane.cells.size() >= worth_sharing) return each_row(plane.height, row);
    for (int y = 0; y < plane.height; ++y)
        row(y);
}

BytePlane luma_plane(const ImageBuffer &image);

// The mean of the square window of 2 × radius + 1 pixels (up to 255), `passes` times over. Edges repeat.
BytePlane box_blur(const BytePlane &plane, int radius, int passes = 1);

// The largest value in the square window.
BytePlane max_filter(const BytePlane &plane, int radius);

// Each value becomes the pick (the largest or smallest) of the window that begins there and reaches 2 × radius to the
// right and down. What the last columns and rows hold then is useless.
using Pick = void (*)(const uint16_t *, const uint16_t *, uint16_t *, int);
void pick_from_windows(KeptVector<uint16_t> &values, KeptVector<uint16_t> &scratch, int width, int radius, Pick pick);
