#pragma once

#include "engine/face_list.h"
#include "engine/run_settings.h"
#include "platform/image_codec/image_buffer.h"

#include <optional>

// Kept by a context until changed; strengths are 0 to 1.
struct SkinDetails {
    float under_eye = 0, blemishes = 0, smile_lines = 0;
    bool keep_moles = false;

    bool active() const { return under_eye > 0.001f || blemishes > 0.001f || smile_lines > 0.001f; }
};

// Retouches the picture: skin, then shape, then colour. `look_scale` weakens the built-in look.
void run_beauty_pass(ImageBuffer &image, const FaceList &faces, const RunSettings &settings,
                     const std::optional<SkinDetails> &details, float look_scale);
