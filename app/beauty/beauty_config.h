#pragma once

#include <QJsonObject>

// Fine adjustment of body and face. Body values run from 0 to 1, face values from -1 to 1; 0 changes nothing.
struct PortraitTuning {
    double bodySlim = 0, waistSlim = 0, legLength = 0, shoulderSlim = 0;
    double cheekbone = 0, jawWidth = 0, chinLength = 0, noseWidth = 0, eyeDistance = 0, mouthWidth = 0;
    double height = 0;

    bool operator==(const PortraitTuning &) const = default;
};

// How strongly guests are retouched, as the operator has set it. Strengths run from 0 to 1; those of shape and picture
// change nothing at 0.5.
struct BeautyConfig {
    PortraitTuning portrait;
    double neutralGraySmoothing = 0;
    double moisturizingSmoothing = 0;
    double highLowSmoothing = 0;
    double skinTexture = 0.5;
    double deShine = 0;
    double acneSpotRemoval = 0;
    bool keepMoles = true;
    double skinWhitening = 0;
    double skinBrightness = 0;
    double skinRosiness = 0;
    double skinEvenness = 0;
    double wrinkleSoftening = 0;
    double faceSlim = 0.5;
    double chinSlim = 0.5;
    double headShrink = 0.5;
    double eyeScale = 0.5;
    double neckSlim = 0.5;
    double imageBrightness = 0.5;
    double imageContrast = 0.5;
    double imageSaturation = 0.5;
    double imageSharpness = 0.5;
    double imageWarmth = 0.5;

    bool operator==(const BeautyConfig &) const = default;
};

QJsonObject toJson(const BeautyConfig &config);

// Missing values keep their defaults; throws if a value has another type.
BeautyConfig beautyConfigFromJson(const QJsonObject &object);

// Within their limits; what isn't a number becomes 0.
PortraitTuning limited(PortraitTuning tuning);

bool hasPortraitTuning(const PortraitTuning &tuning);

// Whether the config changes anything at all.
bool hasBeauty(const BeautyConfig &config);
