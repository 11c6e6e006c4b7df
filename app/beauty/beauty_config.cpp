/*
 * Stores retouching settings as JSON, reads them back, limits the portrait values and tells
 * whether a config changes anything. Two tables pair each JSON key with a member, and all these
 * functions loop over them. A new number therefore needs an entry in its table, or it is neither
 * stored nor noticed; keepMoles, a bool, is handled by hand.
 */
#include "beauty/beauty_config.h"

#include "base/stored_record.h"

#include <algorithm>
#include <cmath>

namespace {

// isBody sets the range: from 0 to 1 if true, from -1 to 1 if false. limited() and
// hasPortraitTuning() both go by it.
struct TuningKey {
    const char *key;
    double PortraitTuning::*member;
    bool isBody;
};
// The keys are the names in stored configs. If one is renamed, values stored under the old name
// are no longer found and the default takes their place.
const TuningKey tuningKeys[] = {
    {"bodySlim", &PortraitTuning::bodySlim, true},
    {"waistSlim", &PortraitTuning::waistSlim, true},
    {"legLength", &PortraitTuning::legLength, true},
    {"shoulderSlim", &PortraitTuning::shoulderSlim, true},
    {"cheekbone", &PortraitTuning::cheekbone, false},
    {"jawWidth", &PortraitTuning::jawWidth, false},
    {"chinLength", &PortraitTuning::chinLength, false},
    {"noseWidth", &PortraitTuning::noseWidth, false},
    {"eyeDistance", &PortraitTuning::eyeDistance, false},
    {"mouthWidth", &PortraitTuning::mouthWidth, false},
    {"height", &PortraitTuning::height, true},
};

// How a value of the config tells that it does something.
enum class Neutral { Zero, Half, Never };

// neutral tells hasBeauty() when the value counts: Zero above 0, Half when it is off 0.5, Never
// not by itself.
struct ConfigKey {
    const char *key;
    double BeautyConfig::*member;
    Neutral neutral;
};
const ConfigKey configKeys[] = {
    {"neutralGraySmoothing", &BeautyConfig::neutralGraySmoothing, Neutral::Zero},
    {"moisturizingSmoothing", &BeautyConfig::moisturizingSmoothing, Neutral::Zero},
    {"highLowSmoothing", &BeautyConfig::highLowSmoothing, Neutral::Zero},
    {"skinTexture", &BeautyConfig::skinTexture, Neutral::Never}, // only qualifies the smoothing
    {"deShine", &BeautyConfig::deShine, Neutral::Zero},
    {"acneSpotRemoval", &BeautyConfig::acneSpotRemoval, Neutral::Zero},
    {"skinWhitening", &BeautyConfig::skinWhitening, Neutral::Zero},
    {"skinBrightness", &BeautyConfig::skinBrightness, Neutral::Zero},
    {"skinRosiness", &BeautyConfig::skinRosiness, Neutral::Zero},
    {"skinEvenness", &BeautyConfig::skinEvenness, Neutral::Zero},
    {"wrinkleSoftening", &BeautyConfig::wrinkleSoftening, Neutral::Zero},
    {"faceSlim", &BeautyConfig::faceSlim, Neutral::Half},
    {"chinSlim", &BeautyConfig::chinSlim, Neutral::Half},
    {"headShrink", &BeautyConfig::headShrink, Neutral::Half},
    {"eyeScale", &BeautyConfig::eyeScale, Neutral::Half},
    {"neckSlim", &BeautyConfig::neckSlim, Neutral::Half},
    {"imageBrightness", &BeautyConfig::imageBrightness, Neutral::Half},
    {"imageContrast", &BeautyConfig::imageContrast, Neutral::Half},
    {"imageSaturation", &BeautyConfig::imageSaturation, Neutral::Half},
    {"imageSharpness", &BeautyConfig::imageSharpness, Neutral::Half},
    {"imageWarmth", &BeautyConfig::imageWarmth, Neutral::Half},
};

constexpr double least = 0.001; // smaller differences can't be seen

} // namespace

QJsonObject toJson(const BeautyConfig &config) {
    QJsonObject portrait;
    const RecordWriter writePortrait(portrait);
    for (const TuningKey &tuning : tuningKeys)
        writePortrait(tuning.key, config.portrait.*tuning.member);
    // The portrait is copied into the object here, so it must be filled before.
    QJsonObject object{{"portrait", portrait}, {"keepMoles", config.keepMoles}};
    const RecordWriter write(object);
    for (const ConfigKey &entry : configKeys)
        write(entry.key, config.*entry.member);
    return object;
}

BeautyConfig beautyConfigFromJson(const QJsonObject &object) {
    BeautyConfig config;
    const QJsonObject portrait = object["portrait"].toObject();
    // Only the portrait is read in the forgiving mode; the values further down use the reader's
    // default one.
    const RecordReader readPortrait(portrait, RecordReader::Forgiving);
    for (const TuningKey &tuning : tuningKeys)
        readPortrait(tuning.key, config.portrait.*tuning.member);
    // Brings what was stored into range before anyone uses it. The other strengths are taken as
    // they were read.
    config.portrait = limited(config.portrait);
    const RecordReader read(object);
    for (const ConfigKey &entry : configKeys)
        read(entry.key, config.*entry.member);
    read("keepMoles", config.keepMoles);
    return config;
}

PortraitTuning limited(PortraitTuning tuning) {
    for (const TuningKey &entry : tuningKeys) {
        double &value = tuning.*entry.member;
        // The test for a finite number must come first: clamp() would let NaN through, since each
        // comparison with it is false. Infinity becomes 0 too, not 1. A value of -0.4 turns into 0
        // for waistSlim but stays for jawWidth, and 1.7 becomes 1 for both.
        value = std::isfinite(value) ? std::clamp(value, entry.isBody ? 0.0 : -1.0, 1.0) : 0;
    }
    return tuning;
}

bool hasPortraitTuning(const PortraitTuning &tuning) {
    return std::any_of(std::begin(tuningKeys), std::end(tuningKeys), [&](const TuningKey &entry) {
        const double value = tuning.*entry.member;
        // Face values work in both directions, so their size counts: -0.3 is a change for jawWidth
        // but none for bodySlim.
        return (entry.isBody ? value : std::abs(value)) > least;
    });
}

bool hasBeauty(const BeautyConfig &config) {
    return hasPortraitTuning(config.portrait) ||
           std::any_of(std::begin(configKeys), std::end(configKeys), [&](const ConfigKey &entry) {
               const double value = config.*entry.member;
               // Anything above 0 counts here, without the tolerance that the others have.
               if (entry.neutral == Neutral::Zero) return value > 0;
               // 0.5005 is still neutral and 0.49 is not. Never ends as false, so skinTexture at
               // 0.9 alone makes no beauty.
               return entry.neutral == Neutral::Half && std::abs(value - 0.5) > least;
           });
}
