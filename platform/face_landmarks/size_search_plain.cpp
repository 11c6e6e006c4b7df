// Builds the plain search, and picks at run time between it and the v3 one.
#define MAKE_SIZE_SEARCH make_plain_size_search
#include "platform/face_landmarks/size_search_impl.h"

std::unique_ptr<SizeSearch> make_size_search(const SizeSearch::Weights &weights) {
#ifdef __x86_64__
    if (__builtin_cpu_supports("x86-64-v3")) return make_v3_size_search(weights);
#endif
    return make_plain_size_search(weights);
}
