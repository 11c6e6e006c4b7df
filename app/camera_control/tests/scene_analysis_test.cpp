/*
 * Checks the two stages from a picture to new camera settings: analyseScene turns a picture and a
 * metering wish into an exposure correction with notes, and buildExposurePlan turns such a result,
 * the options and the camera's present codes into parameter steps. The stages are tested apart,
 * since the plan's cases fill in SceneAnalysis by hand. Flat painted pictures and a made-up camera
 * state keep each expected number dependent on a few known levels and codes. The case tables print
 * the case's name with a failed check.
 */
#include "camera_control/exposure_plan.h"

#include "base/problem.h"

#include <QPainter>
#include <gtest/gtest.h>

using namespace camera_param;

namespace {

// The default size matters to withPatches, which scales its places by 640 and 480.
QImage grey(int level, QSize size = {640, 480}) {
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(qRgb(level, level, level));
    return picture;
}

// Places are fractions of the picture, so `left` covers x 128 to 224 and y 144 to 240. Colours are
// paired with places by index, so there must be at least as many of them.
QImage withPatches(int ground, const QList<QRectF> &places, const QList<QColor> &colours) {
    QImage picture = grey(ground);
    QPainter painter(&picture);
    for (qsizetype i = 0; i < places.size(); ++i)
        painter.fillRect(
            QRectF(places[i].x() * 640, places[i].y() * 480, places[i].width() * 640, places[i].height() * 480),
            colours[i]);
    return picture;
}

const QRectF left(0.2, 0.3, 0.15, 0.2), right(0.6, 0.3, 0.15, 0.2);

CameraParams body(std::optional<qint64> av = 40, std::optional<qint64> tv = 112, std::optional<qint64> sensitivity = 80,
                  std::optional<qint64> balance = 0) {
    CameraParams params;
    std::vector<qint64> thirds;
    // Eight codes make one stop and the remainders 0, 3 and 5 mark its thirds, as in 112, 115,
    // 117, 120.
    for (qint64 code = 16; code <= 152; ++code)
        if (code % 8 == 0 || code % 8 == 3 || code % 8 == 5) thirds.push_back(code);
    params.settings[aperture] = {av, thirds};
    params.settings[shutterSpeed] = {tv, thirds};
    params.settings[iso] = {sensitivity, thirds};
    params.settings[whiteBalance] = {balance, settingOf(whiteBalance).usualChoices()};
    return params;
}

} // namespace

TEST(SceneAnalysis, MeasuresWhatCounts) {
    const struct {
        const char *name;
        QImage picture;
        // The wish changes the target as well as the area: the same grey 118 in the same region
        // expects 0.75 as a chosen place but 0 as a grey card.
        MeteringWish wish;
        // In stops, positive for more light: the face at 100 expects 1.26, the one at 160 expects
        // -0.21. The lamp covers 0.6 x 0.19, about 11 % of the picture, which is enough to move
        // the grey scene from 0 to -0.6.
        double ev;
        const char *metering;
        // A given region does not settle needsRegion: the red card has one, but cannot serve as a
        // grey reference.
        bool needsRegion, isUneven;
    } cases[] = {
        {"nobody", grey(118), {}, 0, "scene_show_people", true, false},
        {"a chosen place", grey(118), {.region = left}, 0.75, "scene_by_choice", false, false},
        {"one face",
         withPatches(118, {left}, {QColor(100, 100, 100)}),
         {.faces = {left}},
         1.26,
         "scene_by_faces",
         false,
         false},
        {"a bright face",
         withPatches(118, {left}, {QColor(160, 160, 160)}),
         {.faces = {left}},
         -0.21,
         "scene_by_faces",
         false,
         false},
        {"faces in sun and shade",
         withPatches(118, {left, right}, {QColor(90, 90, 90), QColor(150, 150, 150)}),
         {.faces = {left, right}},
         1.6,
         "scene_by_faces",
         false,
         true},
        {"darkness", grey(2), {.faces = {left}}, 2, "scene_by_faces", false, false},
        {"a lamp in the picture",
         withPatches(118, {QRectF(0.2, 0.2, 0.6, 0.19)}, {QColor(255, 255, 255)}),
         {},
         -0.6,
         "scene_show_people",
         true,
         false},
        {"no grey card yet", grey(118), {.greyCard = true}, 0, "scene_show_card", true, false},
        {"a grey card", grey(118), {.greyCard = true, .region = left}, 0, "scene_by_card", false, false},
        {"a red card",
         withPatches(118, {left}, {QColor(200, 40, 40)}),
         {.greyCard = true, .region = left},
         1.4,
         "scene_by_card",
         true,
         false},
    };
    for (const auto &one : cases) {
        const SceneAnalysis scene = analyseScene(one.picture, one.wish);
        EXPECT_NEAR(scene.ev, one.ev, 0.07) << one.name;
        EXPECT_EQ(scene.meteringNote, one.metering) << one.name;
        EXPECT_EQ(scene.needsRegion, one.needsRegion) << one.name;
        EXPECT_EQ(scene.lightIsUneven, one.isUneven) << one.name;
    }
    EXPECT_THROW(analyseScene(grey(118, {1, 1}), {}), Problem);
}

TEST(SceneAnalysis, JudgesColoursByAGreyCardOnly) {
    // Green stays at 120, so red against blue decides the note. The picture is uniform, so the
    // region cannot change the measured colour.
    const auto note = [](int red, int blue, bool greyCard) {
        QImage picture(640, 480, QImage::Format_RGB32);
        picture.fill(qRgb(red, 120, blue));
        return analyseScene(picture, {.greyCard = greyCard, .region = greyCard ? left : QRectF()}).colourNote;
    };
    EXPECT_EQ(note(120, 100, true), "scene_card_warm");
    EXPECT_EQ(note(118, 100, true), "scene_card_neutral"); // the border itself
    EXPECT_EQ(note(100, 125, true), "scene_card_cold");
    // The same colours as the cold card above, but without a card the verdict is only a guess.
    EXPECT_EQ(note(100, 125, false), "scene_maybe_cold");
    EXPECT_EQ(note(255, 0, false), "scene_no_reference");
}

TEST(ExposurePlan, StaysWithinTheLimits) {
    // `unsure` asks for the same 1.2 as `dark`, so its empty plan can only come from needsRegion.
    SceneAnalysis dark{.ev = 1.2}, bright{.ev = -1.2}, veryDark{.ev = 3}, unsure{.ev = 1.2, .needsRegion = true};
    const SceneAnalysis nearlyRight{.ev = 0.25}, warmCard{.colourNote = "scene_card_warm", .greyCardIsGood = true};
    CalibrationOptions plain{.autoWhiteBalance = false}, flash = plain, automatic = plain;
    flash.useFlash = true;
    // With flash the shutter speed has a floor as well as a ceiling: 120 comes down to 117 and 104
    // goes up to 112. Those plans hold nothing else, although `dark` asks for 1.2 stops.
    flash.flashSync = 117;
    automatic.autoWhiteBalance = true;
    CameraParams noChoices = body();
    for (CameraProperty &setting : noChoices.settings)
        setting.options.clear();

    const struct {
        const char *name;
        SceneAnalysis scene;
        CalibrationOptions options;
        // Aperture 48 and shutter speed 112 leave no room for more light, so only the ISO could
        // give it, and at ISO 0 the plan is empty.
        CameraParams params;
        // Each step holds the setting, its old code and its new one. For 1.2 stops less, ISO 88
        // goes to 77, four thirds, which is nearer than the full stop to 80.
        QList<ParamStep> plan;
    } cases[] = {
        {"too little to mend", nearlyRight, plain, body(48), {}},
        {"nobody was measured", unsure, plain, body(48), {}},
        {"the camera chooses its ISO", dark, plain, body(48, 112, 0), {}},
        {"it offers nothing", dark, plain, noChoices, {}},
        {"flash, and too fast", dark, flash, body(48, 120), {{shutterSpeed, 120, 117}}},
        {"flash, and too slow", dark, flash, body(48, 104), {{shutterSpeed, 104, 112}}},
        {"flash, speed unknown", dark, flash, body(48, std::nullopt), {}},
        {"less light lowers the ISO first", bright, plain, body(48, 112, 88), {{iso, 88, 77}}},
        {"automatic white balance", {}, automatic, body(48, 112, 80, 3), {{whiteBalance, 3, 0}}},
        {"it has that already", {}, automatic, body(48, 112, 80, 0), {}},
        {"a warm grey card", warmCard, plain, body(48, 112, 80, 1), {{whiteBalance, 1, 0}}},
        {"a fixed colour temperature stays", warmCard, plain, body(48, 112, 80, 9), {}},
    };
    for (const auto &one : cases)
        EXPECT_EQ(buildExposurePlan(one.scene, one.options, one.params), one.plan) << one.name;

    // More light: within the limits for groups, and the ISO comes last.
    const auto plan = buildExposurePlan(dark, plain, body(56, 120, 80));
    EXPECT_NEAR(deliveredStops(plan, false), 1.2, 0.2);
    for (const ParamStep &step : plan)
        EXPECT_TRUE(step.name == aperture ? step.to >= 48 : step.name == iso ? step.to <= 112 : step.to >= 112);
    // Three stops are wanted but two delivered. The ISO limit is not the reason, as 80 to 112
    // would be four stops: the correction itself is capped.
    const auto most = buildExposurePlan(veryDark, plain, body(48, 112, 80));
    EXPECT_NEAR(deliveredStops(most, false), 2, 0.2);
}
