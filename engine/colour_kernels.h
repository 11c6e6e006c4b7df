#pragma once

#include "engine/face_list.h"
#include "platform/image_codec/image_buffer.h"

#include <array>

// Colour of the whole picture and of small areas, in place.

struct ToneControls { // 0 is neutral, ±1 the full range
    float brightness = 0, contrast = 0, saturation = 0, warmth = 0;
};
void adjust_tone(ImageBuffer &image, const ToneControls &tone);

// Rows for red, green, blue and alpha; columns for the same and an offset, in levels of 0 to 255.
using ColorMatrix = std::array<float, 20>;
void apply_color_matrix(ImageBuffer &image, const ColorMatrix &matrix);

// The built-in looks 1 to 3.
void apply_preset_curves(ImageBuffer &image, int preset, float amount);

// Pushes each pixel away from its 3 × 3 blur, never so far that edges ring. A negative strength softens.
void sharpen_detail(ImageBuffer &image, float strength);

// Towards magenta when positive, towards green when negative.
void shift_tone_q(ImageBuffer &image, float amount);

void brighten_eyes(ImageBuffer &image, const FaceList &faces, float strength);
void whiten_teeth(ImageBuffer &image, const FaceList &faces, float strength);
