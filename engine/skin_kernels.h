#pragma once

#include "engine/face_list.h"
#include "engine/plane.h"
#include "platform/image_codec/image_buffer.h"

// Retouching of skin. Every kernel changes the picture in place, takes its strength as 0 to 1 and leaves brows, eyes,
// nose and lips alone. `skin` is the mask of build_skin_mask.

struct SmoothingControls {
    float strength = 0;
    float texture_keep = 0;
    float edge_keep = 0;
    float radius_scale = 0.5f;
};

// Softens the mid tones of skin and keeps part of its texture. Without a skin mask it works in ellipses over the faces.
void smooth_skin(ImageBuffer &image, const FaceList &faces, const BytePlane &skin, const SmoothingControls &controls);

// Lifts small dark or reddish spots to the skin around them.
void remove_blemishes(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, bool keep_moles, float amount,
                      float scale);

void enhance_skin_detail(ImageBuffer &image, const BytePlane &skin, int radius, float amount);

// Moves blotchy colour towards the mean of the skin around it.
void even_skin_tone(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, float amount);

// Lifts shadows of the whole face by `lift`, those under the eyes, at their corners and beside the mouth by
// `zone_lift` as well.
void lift_face_shadows(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, bool keep_moles, float lift,
                       float zone_lift);

void whiten_skin(ImageBuffer &image, const BytePlane &mask, float whiten, float brighten, float rosy);

// Darkens the shiny spots that a flash leaves on skin.
void reduce_shine(ImageBuffer &image, const BytePlane &mask, float amount);
