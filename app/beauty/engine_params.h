#pragma once

#include "beauty/beauty_config.h"
#include "engine/glowcore.h"

#include <array>

// All that one run of the retouch engine is told.
struct EngineRunParams {
    BeautyParams block{};
    std::array<float, 4> skinDetails{}; // under-eye, blemishes, smile lines, keep moles
    std::array<float, 11> geometry{};   // in the engine's order
};

// `reuseFaces` lets the engine take the faces of the frame before; `maxSide` is the longest side to work at.
EngineRunParams configToParams(const BeautyConfig &config, bool reuseFaces, int maxSide);

// For live frames: they never slim the neck nor lengthen the body, which would make the picture swim.
EngineRunParams liveParams(BeautyConfig config, int maxSide);
