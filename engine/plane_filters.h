#pragma once

#include "engine/image_buffer.h"
#include "engine/plane.h"
#include "platform/worker_pool/worker_pool.h"

template <class Function>
void each_row(int height, Function row) {
    parallel_rows(0, height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            row(y);
    });
}

// Operations on planes that the retouch kernels are composed of. Edges repeat. All split their rows over the pool.

BytePlane luma_plane(const ImageBuffer &image);

inline int luma(const unsigned char *bgra) { return (299 * bgra[2] + 587 * bgra[1] + 114 * bgra[0]) / 1000; }

// The mean of the square window of 2 × radius + 1 pixels, `passes` times over.
void box_blur(BytePlane &plane, int radius, int passes = 1);

// The largest value in the square window.
void max_filter(BytePlane &plane, int radius);

// Fills whatever is darker than all around it and narrower than the window (a morphological closing).
void close_holes(FloatPlane &plane, int radius);
