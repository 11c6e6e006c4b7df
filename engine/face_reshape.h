#pragma once

#include "engine/face_list.h"
#include "platform/image_codec/image_buffer.h"

struct ReshapeStrengths {
    float thin = 0, eyes = 0, neck = 0;
};

// Slims lower face and neck and enlarges the eyes of all faces, in one warp. What lies outside the faces stays still.
void reshape_faces(ImageBuffer &image, const FaceList &faces, const ReshapeStrengths &strengths);

// Pulls cheeks, jaw and temples of one face towards its centre. Strength 0 to 1.
void warp_face_contour(ImageBuffer &image, const FaceRecord &face, float strength);
