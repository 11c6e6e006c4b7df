/*
 * Translates a photo's look into the numbers that one engine run takes. Both entry points go
 * through configToParams(), which limits the strengths and lays the values out by position.
 * Finished photos take their colours from the matrix or from a packed table; live frames take
 * neither, and some of their settings are held at neutral.
 */
#include "beauty/engine_params.h"

#include <algorithm>

namespace {

EngineRunParams configToParams(const BeautyConfig &config, const ColorMatrix &matrix, bool reuseFaces, int maxSide) {
    // Limits the value as a double, then narrows it: a neutralGraySmoothing of 1.3 is sent as 1.
    const auto within = [](double least, double value, double most) { return float(std::clamp(value, least, most)); };
    EngineRunParams params;

    BeautyParams &block = params.block;
    block.smoothing = within(0, config.neutralGraySmoothing, 1);
    block.smoothing_control1 = within(0, config.skinTexture, 1);
    block.whitening = within(0, config.skinWhitening, 1);
    block.brightening = float(config.skinBrightness);
    // Reaches full strength early: 0.5 becomes 0.7, and from about 0.72 on the clamp holds it at
    // 1.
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
    std::copy(matrix.begin(), matrix.end(), block.color_matrix);
    block.filter_strength = differsFromIdentity(matrix) ? 1 : 0;
    block.live_preview = reuseFaces ? 1 : 0;
    block.skin_detail = within(0, config.highLowSmoothing, 1);
    block.max_side = maxSide;

    // log() in engine_processor.cpp unpacks these by position, so a new order must be made in both
    // places.
    params.skinDetails = {within(0, config.moisturizingSmoothing, 1), within(0, config.acneSpotRemoval, 1),
                          within(0, config.wrinkleSoftening, 1), config.keepMoles ? 1.f : 0.f};

    const PortraitTuning tuning = limited(config.portrait);
    // These are plain floats told apart by position, so a swapped pair would still compile and
    // steer the wrong feature.
    params.geometry = {float(tuning.bodySlim),     float(tuning.waistSlim), float(tuning.legLength),
                       float(tuning.shoulderSlim), float(tuning.cheekbone), float(tuning.jawWidth),
                       float(tuning.chinLength),   float(tuning.noseWidth), float(tuning.eyeDistance),
                       float(tuning.mouthWidth),   float(tuning.height)};
    return params;
}

QList<float> packed(const ColorTable &table) {
    const FilmEffects &film = table.filmEffects;
    // The shaper holds three floats an entry: 3072 of them are announced as 1024, and an empty one
    // as 0. The counts stand in front because both lists follow at the end with nothing between
    // them.
    QList<float> floats{float(table.size), float(table.shaper.size() / 3), float(std::clamp(table.strength, 0.0, 1.0)),
                        table.shaperMin, table.shaperMax};
    for (const auto &domain : {table.domainMin, table.domainMax})
        for (float value : domain)
            floats << value;
    for (double value : {film.grain, film.grainSize, film.halation, film.halationThreshold, film.tintRed,
                         film.tintGreen, film.tintBlue, film.monochrome ? 1.0 : 0.0, film.vignette})
        floats << float(value);
    return floats + table.values + table.shaper;
}

} // namespace

EngineRunParams photoParams(const PhotoLook &look, int maxSide) {
    // With a table the matrix is the identity, or the photo would be coloured twice.
    EngineRunParams params =
        configToParams(look.retouch, look.hasTable() ? identityMatrix : look.matrix, false, maxSide);
    if (const auto table = photoTable(look)) params.colorTable = packed(*table);
    return params;
}

EngineRunParams liveParams(const PhotoLook &look, int maxSide) {
    BeautyConfig config = look.retouch;
    // 0.5 is the neutral middle; 0 would be clamped to 0.48 and push the neck slightly the other
    // way.
    config.neckSlim = 0.5;
    config.portrait.height = 0;
    return configToParams(config, identityMatrix, true, maxSide);
}
