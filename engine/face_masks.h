#pragma once

#include "engine/face_list.h"
#include "engine/image_buffer.h"
#include "engine/plane.h"

// Brows, eyes, nose and lips of all faces: what skin kernels leave alone. Empty without faces.
BytePlane feature_mask(const FaceList &faces, int width, int height);

// The same with edges that fade outwards over `feather` pixels.
BytePlane soft_feature_mask(const FaceList &faces, int width, int height, int feather);

// How likely each pixel is skin of one of the faces, learnt from the colour of their cheeks. Empty when no face shows
// enough skin.
BytePlane build_skin_mask(const ImageBuffer &image, const FaceList &faces);

// Stands in for the skin mask where there is none: two soft ellipses over face and neck.
BytePlane build_face_region_mask(const FaceRecord &face, int width, int height, bool cut_eyes);
