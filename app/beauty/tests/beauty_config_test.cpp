/*
 * Checks the plain values behind a look, without pictures or an engine: presets go to JSON and
 * back, damaged input is refused or mended, looks tell whether they change a photo, and engine
 * parameters keep to their ranges. The tests share no state.
 */
#include "beauty/beauty_preset.h"
#include "beauty/engine_params.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(BeautyConfig, KeepsItsValuesAsJson) {
    for (const BeautyPreset &preset : systemPresets())
        EXPECT_EQ(beautyPresetFromJson(toJson(preset)), preset) << preset.name.toStdString();
    // With nothing but an id, the other members must take their defaults, so an incomplete preset
    // still loads.
    const BeautyPreset plain = beautyPresetFromJson({{"id", "usr_1"}});
    EXPECT_EQ(plain, (BeautyPreset{.id = "usr_1"}));
}

TEST(BeautyConfig, RefusesWhatIsDamaged) {
    // Text in place of this number, a missing id and a halation of 5 are errors, not values to be
    // mended.
    EXPECT_THROW(beautyConfigFromJson({{"skinTexture", "much"}}), std::runtime_error);
    EXPECT_THROW(beautyPresetFromJson({{"name", "no id"}}), std::runtime_error);
    EXPECT_THROW(beautyPresetFromJson({{"id", "x"}, {"filmEffects", QJsonObject{{"halation", 5}}}}),
                 std::runtime_error);
    // In the portrait part a number out of range is clamped, here -2 to -1, and text is passed
    // over, which leaves height at its default.
    EXPECT_EQ(beautyConfigFromJson({{"portrait", QJsonObject{{"cheekbone", -2}, {"height", "x"}}}}).portrait,
              (PortraitTuning{.cheekbone = -1}));
}

TEST(PhotoLook, KnowsWhetherItChangesAnything) {
    // The table is eight triples with red running fastest. In warm each corner maps to itself but
    // the fifth, pure blue, which gets .9 instead of 1: that alone must count as a change.
    const ColorTable neutral,
        warm{.values = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, 0, 0, .9f, 1, 0, 1, 0, 1, 1, 1, 1, 1}};
    // For several sliders 0.5 is the middle that does nothing: faceSlim at 0.5005 is too near to
    // count, imageBrightness at 0.4 is not.
    const struct {
        const char *rule;
        PhotoLook look;
        bool changes;
    } cases[] = {
        {"the neutral one", {}, false},
        {"texture only qualifies", {.retouch = {.skinTexture = 1, .keepMoles = false}}, false},
        {"smoothing", {.retouch = {.neutralGraySmoothing = 0.01}}, true},
        {"a shape moved by less than can be seen", {.retouch = {.faceSlim = 0.5005}}, false},
        {"darker pictures", {.retouch = {.imageBrightness = 0.4}}, true},
        {"a wider mouth", {.retouch = {.portrait = {.mouthWidth = -0.2}}}, true},
        {"no number", {.retouch = {.skinWhitening = std::nan("")}}, false},
        {"a filter", {.matrix = {0.9, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0}}, true},
        {"grain", {.grain = 0.2}, true},
        {"a film", {.table = warm}, true},
        {"a film at no strength", {.table = ColorTable{.values = warm.values, .strength = 0}}, false},
        {"a table without effect", {.table = neutral}, false},
        {"film grain beside such a table", {.table = ColorTable{.filmEffects = {.grain = 0.1}}}, true},
        {"only the print", {.framePictures = {{"1", {"a picture", "anime"}}}}, false},
    };
    for (const auto &[rule, look, changes] : cases)
        EXPECT_EQ(look.changesPhotos(), changes) << rule;
}

TEST(EngineParams, StayWithinWhatTheEngineTakes) {
    const BeautyConfig much{
        .portrait = {.height = 3}, .skinRosiness = 0.9, .skinEvenness = 0.8, .faceSlim = 0.3, .eyeScale = 0.95};
    // Height arrives in geometry[10], where 3 is cut to 1.
    const EngineRunParams params = photoParams({.retouch = much}, 4096);
    EXPECT_FLOAT_EQ(params.block.face_slim, 0.48f);
    EXPECT_FLOAT_EQ(params.block.eye_enlarge, 0.8f);
    EXPECT_FLOAT_EQ(params.block.tone_evening, 1);
    EXPECT_FLOAT_EQ(params.block.rosiness, 0);
    EXPECT_FLOAT_EQ(params.geometry[10], 1);
    // Live frames have narrower rules than photos: a height of 1 is dropped to 0, and a neckSlim
    // of 0.9 arrives as 0.5.
    EXPECT_FLOAT_EQ(liveParams({.retouch = {.portrait = {.height = 1}}}, 480).geometry[10], 0);
    EXPECT_FLOAT_EQ(liveParams({.retouch = {.neckSlim = 0.9}}, 480).block.neck_slim, 0.5f);
}
