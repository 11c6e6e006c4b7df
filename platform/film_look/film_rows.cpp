/*
 * Picks the row loops that this processor can run, testing it only once.
 */
#include "platform/film_look/film_rows.h"

const FilmRows &film_rows() {
#ifdef __x86_64__
    static const bool newer = __builtin_cpu_supports("x86-64-v3");
    return newer ? film_rows_v3 : film_rows_v2;
#else
    return film_rows_v2;
#endif
}
