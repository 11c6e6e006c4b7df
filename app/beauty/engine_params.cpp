#include "beauty/engine_params.h"

#include <algorithm>

EngineRunParams configToParams(const BeautyConfig &config, bool reuseFaces, int maxSide) {
    const auto within = [](double least, double value, double most) { return float(std::clamp(value, least, most)); };
    EngineRunParams params;

    BeautyParams &block = params.block;
    block.smoothing = within(0, config.neutralGraySmoothing, 1);
    block.smoothing_control1 = within(0, config.skinTexture, 1);
    block.whitening = within(0, config.skinWhitening, 1);
    block.brightening = float(config.skinBrightness);
    block.tone_evening = within(0, config.skinEvenness * 1.4, 1);
    // A little below the neutral middle is all that the engine takes of the other direction.
    block.face_slim = within(0.48, config.faceSlim, 0.65);
    block.face_narrow = within(0.48, config.chinSlim, 0.6);
    block.lower_face = within(0.48, config.headShrink, 0.72);
    block.eye_enlarge = within(0.48, config.eyeScale, 0.8);
    block.neck_slim = within(0.48, config.neckSlim, 0.85);
    block.smoothing_control2 = 0.8f;
    block.sharpen = float(config.imageSharpness);
    block.shine_reduction = float(config.deShine);
    block.brightness = float(config.imageBrightness);
    block.contrast = float(config.imageContrast);
    block.saturation = float(config.imageSaturation);
    block.warmth = float(config.imageWarmth);
    for (int diagonal : {0, 6, 12, 18})
        block.color_matrix[diagonal] = 1;
    block.live_preview = reuseFaces ? 1 : 0;
    block.skin_detail = within(0, config.highLowSmoothing, 1);
    block.max_side = maxSide;

    params.skinDetails = {within(0, config.moisturizingSmoothing, 1), within(0, config.acneSpotRemoval, 1),
                          within(0, config.wrinkleSoftening, 1), config.keepMoles ? 1.f : 0.f};

    const PortraitTuning tuning = limited(config.portrait);
    params.geometry = {float(tuning.bodySlim),     float(tuning.waistSlim), float(tuning.legLength),
                       float(tuning.shoulderSlim), float(tuning.cheekbone), float(tuning.jawWidth),
                       float(tuning.chinLength),   float(tuning.noseWidth), float(tuning.eyeDistance),
                       float(tuning.mouthWidth),   float(tuning.height)};
    return params;
}

EngineRunParams liveParams(BeautyConfig config, int maxSide) {
    config.neckSlim = 0.5;
    config.portrait.height = 0;
    return configToParams(config, true, maxSide);
}
