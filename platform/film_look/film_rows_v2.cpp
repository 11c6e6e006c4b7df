/*
 * Builds the shared row loops as the set that film_rows() falls back to.
 */
#include "platform/film_look/film_rows_impl.h"

const FilmRows film_rows_v2 = all;
