/*
 * Publishes the row routines collected in `all` as pixel_rows_v2.
 */
#include "engine/pixel_rows_impl.h"

const PixelRows pixel_rows_v2 = all;
