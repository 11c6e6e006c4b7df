// Compiled for newer processors. The linker keeps the first of all templates with the same name: dlib gets another name
// here, and for the standard library's this file comes last in the alphabet.
#ifdef __x86_64__
#define dlib dlib_v3
#define MAKE_SIZE_SEARCH make_v3_size_search
#include "platform/face_landmarks/size_search_impl.h"
#endif
