#pragma once

#include "engine/colour_kernels.h"
#include "engine/glowcore.h"

#include <optional>

// What a caller asks for in one run, brought into range. Strengths are 0 to 1, signed controls neutral at 0.5.
struct RunSettings {
    float smoothing = 0, texture_keep = 0, edge_keep = 0;
    float whitening = 0, brightening = 0, rosiness = 0;
    float tone_evening = 0, shine_reduction = 0, skin_detail = 0;
    float face_slim = 0.5f, face_narrow = 0.5f, lower_face = 0.5f, eye_enlarge = 0.5f, neck_slim = 0.5f;
    float sharpen = 0.5f, brightness = 0.5f, contrast = 0.5f, saturation = 0.5f, warmth = 0.5f;
    int filter_preset = 0;
    float filter_strength = 0;
    std::optional<ColorMatrix> color_matrix;
    bool live_preview = false;
    int max_side = 0;

    // Whether faces change their shape, so that each frame needs fresh landmarks.
    bool reshapes_faces() const;
};

// Nothing when the block is missing, holds a value that is no number or asks for too large a picture.
std::optional<RunSettings> read_params(const BeautyParams *params);
