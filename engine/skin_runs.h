#pragma once

#include "engine/coarse_fields.h"
#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"

#include <cstring>

// Skin covers a small part of most photos, so kernels visit only what a mask marks.

inline bool any_marked(const uint8_t *mask, int n) {
    uint64_t bits = 0, part;
    int i = 0;
    for (; i + 8 <= n; i += 8) {
        std::memcpy(&part, mask + i, 8);
        bits |= part;
    }
    for (; i < n; ++i)
        bits |= mask[i];
    return bits != 0;
}

// Calls change(x, y, n) for runs of pixels that hold all marked ones of the area, which starts at whole cells. Runs
// start there as well and are at most longest_run pixels long.
template <class Function>
void each_skin_run(const BytePlane &mask, const Area &area, Function change) {
    constexpr int block = 64;
    parallel_rows(area.top, area.bottom, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            int start = area.left, n = 0;
            for (int x = area.left; x < area.right; x += block) {
                const int size = std::min(block, area.right - x);
                const bool marked = any_marked(mask.row(y) + x, size);
                if (n > 0 && (!marked || n + size > longest_run)) {
                    change(start, y, n);
                    n = 0;
                }
                if (!marked) continue;
                if (n == 0) start = x;
                n += size;
            }
            if (n > 0) change(start, y, n);
        }
    });
}

template <class Function>
void each_skin_run(const BytePlane &mask, Function change) {
    each_skin_run(mask, {0, 0, mask.width, mask.height}, change);
}
