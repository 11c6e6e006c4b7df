/*
 * Compiles the shared loops and exports their table as shrink_rows_v2.
 */
#include "platform/photo_jpeg/shrink_rows_impl.h"

const ShrinkRows shrink_rows_v2 = all;
