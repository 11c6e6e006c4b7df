#pragma once

#include "engine/face_list.h"
#include "platform/image_codec/image_buffer.h"

// How thoroughly a picture is searched: a live frame must be ready for the next one, a finished photo shall miss
// nobody. A glance sees only those who stand near.
enum class FaceSearch { glance, live, photo };

FaceList build_face_list(const ImageBuffer &image, FaceSearch search);
