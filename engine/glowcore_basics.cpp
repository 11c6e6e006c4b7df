/*
 * Reports the library's version and struct sizes, and releases buffers with free(), so they must
 * come from malloc() or its kin.
 */
#include "engine/glowcore.h"

#include <cstdlib>

int32_t beauty_abi_version() { return 1; }

int32_t beauty_params_size() { return sizeof(BeautyParams); }

int32_t beauty_result_size() { return sizeof(BeautyResult); }

const char *beauty_get_version() { return "glowcore_v2.3_portrait_geometry"; }

void beauty_free_buffer(void *buffer) { std::free(buffer); }
