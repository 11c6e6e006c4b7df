#pragma once

#include "engine/coarse_fields.h"
#include "engine/face_list.h"
#include "engine/plane.h"
#include "platform/image_codec/image_buffer.h"

// Brows, eyes, nose and lips of all faces, which skin kernels leave alone: 1 inside, fading outwards over `feather`
// pixels.
Field feature_field(const FaceList &faces, int width, int height, int feather);

// How likely each pixel is skin of one of the faces, learnt from the colour of their cheeks. Empty when no face shows
// enough skin.
BytePlane build_skin_mask(const ImageBuffer &image, const FaceList &faces);

// Stands in for the skin mask where there is none: two soft ellipses over face and neck.
BytePlane build_face_region_mask(const FaceRecord &face, int width, int height, bool cut_eyes);
