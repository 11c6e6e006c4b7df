// Compiled for newer processors. The linker merges templates of the same name, so dlib gets another one here.
#ifdef __x86_64__
#define dlib dlib_avx
#define MAKE_SIZE_SEARCH make_avx_size_search
#include "platform/face_landmarks/size_search_impl.h"
#endif
