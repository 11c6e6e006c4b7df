#include "beauty/beauty_preset.h"
#include "beauty/engine_params.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(BeautyConfig, KeepsItsValuesAsJson) {
    for (const BeautyPreset &preset : systemPresets())
        EXPECT_EQ(beautyPresetFromJson(toJson(preset)), preset) << preset.name.toStdString();
    const BeautyPreset plain = beautyPresetFromJson({{"id", "usr_1"}});
    EXPECT_EQ(plain, (BeautyPreset{.id = "usr_1"}));
}

TEST(BeautyConfig, RefusesWhatIsDamaged) {
    EXPECT_THROW(beautyConfigFromJson({{"skinTexture", "much"}}), std::runtime_error);
    EXPECT_THROW(beautyPresetFromJson({{"name", "no id"}}), std::runtime_error);
    EXPECT_THROW(beautyPresetFromJson({{"id", "x"}, {"filmEffects", QJsonObject{{"halation", 5}}}}),
                 std::runtime_error);
    EXPECT_EQ(beautyConfigFromJson({{"portrait", QJsonObject{{"cheekbone", -2}, {"height", "x"}}}}).portrait,
              (PortraitTuning{.cheekbone = -1}));
}

TEST(BeautyConfig, KnowsWhetherItChangesAnything) {
    const struct {
        const char *rule;
        BeautyConfig config;
        bool changes;
    } cases[] = {
        {"the neutral one", {}, false},
        {"texture only qualifies", {.skinTexture = 1, .keepMoles = false}, false},
        {"smoothing", {.neutralGraySmoothing = 0.01}, true},
        {"a shape moved by less than can be seen", {.faceSlim = 0.5005}, false},
        {"darker pictures", {.imageBrightness = 0.4}, true},
        {"a wider mouth", {.portrait = {.mouthWidth = -0.2}}, true},
        {"no number", {.skinWhitening = std::nan("")}, false},
    };
    for (const auto &[rule, config, changes] : cases)
        EXPECT_EQ(hasBeauty(config), changes) << rule;
}

TEST(EngineParams, StayWithinWhatTheEngineTakes) {
    const EngineRunParams params = configToParams(
        {.portrait = {.height = 3}, .skinRosiness = 0.9, .skinEvenness = 0.8, .faceSlim = 0.3, .eyeScale = 0.95}, false,
        4096);
    EXPECT_FLOAT_EQ(params.block.face_slim, 0.48f);
    EXPECT_FLOAT_EQ(params.block.eye_enlarge, 0.8f);
    EXPECT_FLOAT_EQ(params.block.tone_evening, 1);
    EXPECT_FLOAT_EQ(params.block.rosiness, 0);
    EXPECT_FLOAT_EQ(params.geometry[10], 1);
    EXPECT_FLOAT_EQ(liveParams({.portrait = {.height = 1}, .neckSlim = 0.9}, 480).geometry[10], 0);
    EXPECT_FLOAT_EQ(liveParams({.neckSlim = 0.9}, 480).block.neck_slim, 0.5f);
}
