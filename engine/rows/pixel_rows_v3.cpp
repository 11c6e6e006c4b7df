/*
 * Publishes the set of row functions called all as pixel_rows_v3.
 */
#include "engine/rows/all_rows.h"

const PixelRows pixel_rows_v3 = all;
