/*
 * Chooses the shrinking loops that suit the processor, asking it just once.
 */
#include "platform/photo_jpeg/shrink_rows.h"

const ShrinkRows &shrink_rows() {
#ifdef __x86_64__
    static const bool newer = __builtin_cpu_supports("x86-64-v3");
    return newer ? shrink_rows_v3 : shrink_rows_v2;
#else
    return shrink_rows_v2;
#endif
}
