/*
 * Picks the row kernels for this processor, asking it only once.
 */
#include "engine/pixel_rows.h"

const PixelRows &pixel_rows() {
#if defined(__x86_64__)
    static const bool newer = __builtin_cpu_supports("x86-64-v3");
    return newer ? pixel_rows_v3 : pixel_rows_v2;
#else
    return pixel_rows_v2;
#endif
}
