/*
 * Chooses the newest loops that the processor can run, once at the first call, and the v2 ones on
 * other architectures.
 */
#include "engine/rows/pixel_rows.h"

const PixelRows &pixel_rows() {
#if defined(__x86_64__)
    static const PixelRows &newest = __builtin_cpu_supports("x86-64-v4")   ? pixel_rows_v4
                                     : __builtin_cpu_supports("x86-64-v3") ? pixel_rows_v3
                                                                           : pixel_rows_v2;
    return newest;
#else
    return pixel_rows_v2;
#endif
}
