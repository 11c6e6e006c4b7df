/*
 * Keeps the sliders in one table and translates between a slider's place and the number stored in
 * a BeautyConfig or in its portrait. Member pointers in the rows say which number that is, so
 * reading, writing, counting and resetting need no case per slider. The table holds no settings:
 * the functions work on the config they are handed, and what counts as neutral is read from a
 * default BeautyConfig.
 */
#include "beauty/beauty_parameters.h"

#include <algorithm>
#include <cmath>

const std::vector<BeautyParameter> &beautyParameters() {
    using Config = BeautyConfig;
    using Tuning = PortraitTuning;
    // Built once, on the first call. A row sets either the value or the tuning pointer, with
    // nullptr holding the place of value where the tuning is meant; a row with neither would make
    // place() follow a null pointer. Rows that stop early are not bipolar and have a hint.
    static const std::vector<BeautyParameter> parameters{
        {"smoothing", "neutralGraySmoothing", &Config::neutralGraySmoothing, nullptr, false, false},
        {"smoothing", "moisturizingSmoothing", &Config::moisturizingSmoothing},
        {"smoothing", "highLowSmoothing", &Config::highLowSmoothing},
        {"smoothing", "skinTexture", &Config::skinTexture},
        {"smoothing", "deShine", &Config::deShine, nullptr, false, false},
        {"smoothing", "acneSpotRemoval", &Config::acneSpotRemoval, nullptr, false, false},
        {"faceShape", "faceSlim", &Config::faceSlim, nullptr, true},
        {"faceShape", "chinSlim", &Config::chinSlim, nullptr, true},
        {"faceShape", "neckSlim", &Config::neckSlim, nullptr, true},
        {"faceShape", "headShrink", &Config::headShrink, nullptr, true},
        {"faceShape", "eyeScale", &Config::eyeScale, nullptr, true},
        {"faceShape", "cheekbone", nullptr, &Tuning::cheekbone, true},
        {"faceShape", "jawWidth", nullptr, &Tuning::jawWidth, true},
        {"faceShape", "chinLength", nullptr, &Tuning::chinLength, true},
        {"faceShape", "noseWidth", nullptr, &Tuning::noseWidth, true},
        {"faceShape", "eyeDistance", nullptr, &Tuning::eyeDistance, true},
        {"faceShape", "mouthWidth", nullptr, &Tuning::mouthWidth, true},
        {"skinTone", "skinWhitening", &Config::skinWhitening},
        {"skinTone", "skinBrightness", &Config::skinBrightness},
        {"skinTone", "skinEvenness", &Config::skinEvenness},
        {"image", "imageBrightness", &Config::imageBrightness, nullptr, true},
        {"image", "imageContrast", &Config::imageContrast, nullptr, true},
        {"image", "imageSaturation", &Config::imageSaturation, nullptr, true},
        {"image", "imageSharpness", &Config::imageSharpness, nullptr, true},
        {"image", "imageWarmth", &Config::imageWarmth, nullptr, true},
        {"wrinkle", "wrinkleSoftening", &Config::wrinkleSoftening},
        {"body", "bodySlim", nullptr, &Tuning::bodySlim, false, false},
        {"body", "waistSlim", nullptr, &Tuning::waistSlim, false, false},
        {"body", "height", nullptr, &Tuning::height, false, false},
        {"body", "legLength", nullptr, &Tuning::legLength, false, false},
        {"body", "shoulderSlim", nullptr, &Tuning::shoulderSlim, false, false},
    };
    return parameters;
}

// Tunings of the face run from -1 to 1.
double BeautyParameter::place(const BeautyConfig &config) const {
    if (value) return config.*value;
    const double stored = config.portrait.*tuning;
    // Stored -1, 0 and 1 become the places 0, 0.5 and 1. Tunings of the body are not bipolar and
    // pass unchanged.
    return isBipolar ? (stored + 1) / 2 : stored;
}

void BeautyParameter::setPlace(BeautyConfig &config, double place) const {
    // The inverse of place(): 0.75 on a bipolar tuning stores 0.5. Nothing is clamped here, so the
    // caller keeps the place within 0 and 1.
    if (value)
        config.*value = place;
    else
        config.portrait.*tuning = isBipolar ? 2 * place - 1 : place;
}

bool BeautyParameter::isChanged(const BeautyConfig &config) const {
    // Measured on the stored number against 0, which is neutral for a tuning, and not on the
    // slider's place.
    if (tuning) return std::abs(config.portrait.*tuning) > 0.001;
    // The tolerance is half a hundredth: with a neutral place of 0.5, 0.503 is unchanged and 0.51
    // is changed.
    return std::abs(config.*value - neutralPlace()) > 0.005;
}

int changedCount(const QString &section, const BeautyConfig &config) {
    const auto &all = beautyParameters();
    const auto count = std::count_if(all.begin(), all.end(), [&](const BeautyParameter &one) {
        return section == one.section && one.isChanged(config);
    });
    // The switch adds one when moles are not kept. A section that no row names gives 0.
    return int(count) + (section == "smoothing" && !config.keepMoles);
}

void resetSection(const QString &section, BeautyConfig &config) {
    for (const BeautyParameter &one : beautyParameters())
        if (section == one.section) one.setPlace(config, one.neutralPlace());
    // The switch has no row in the table, so the loop misses it; true is the state changedCount()
    // takes as unchanged.
    if (section == "smoothing") config.keepMoles = true;
}
