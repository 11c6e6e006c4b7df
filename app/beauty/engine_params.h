#pragma once

#include "beauty/photo_look.h"
#include "engine/glowcore.h"

#include <array>

// All that one run of the retouch engine is told.
struct EngineRunParams {
    BeautyParams block{};
    std::array<float, 4> skinDetails{}; // under-eye, blemishes, smile lines, keep moles
    std::array<float, 11> geometry{};   // in the engine's order
    QList<float> colorTable;            // as the engine reads it; empty: none
};

// For finished photos. `maxSide` is the longest side to work at.
EngineRunParams photoParams(const PhotoLook &look, int maxSide);

// For live frames, which may reuse the faces of the frame before. They never slim the neck nor lengthen the body, which
// would make the picture swim. Their colours are left to the view, which draws every frame through the look's matrix.
EngineRunParams liveParams(const PhotoLook &look, int maxSide);
