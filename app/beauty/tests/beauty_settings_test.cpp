/*
 * Exercises BeautySettings against a real preference store in a temporary folder: what is saved,
 * when it is saved, and what happens to stored text that can't be read. The tests load first, then
 * alter the choices through applyPreset, change or adjust, and look either at the store or at a
 * second load. A second BeautySettings over the same store plays the part of the next start.
 */
#include "beauty/beauty_settings.h"

#include "base/json.h"
#include "base/wait.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// The order of the members matters: the folder gives the store and the filters their paths, and
// the settings take both. Destruction runs the other way round, so the folder goes last.
struct BeautySettingsTest : testing::Test {
    QTemporaryDir folder;
    PreferencesStore store{folder.filePath("preferences.sqlite")};
    FilterService filters{{}, folder.filePath("filters")};
    BeautySettings settings{store, filters};
};

} // namespace

TEST_F(BeautySettingsTest, KeepsAPresetOverARestart) {
    async::wait(settings.load());
    EXPECT_FALSE(settings.choices().autoBeauty);
    EXPECT_TRUE(async::wait(settings.applyPreset("__sys_natural__")));

    BeautySettings again(store, filters);
    async::wait(again.load());
    EXPECT_EQ(again.choices(), settings.choices());
    EXPECT_TRUE(again.choices().autoBeauty);
    EXPECT_EQ(again.choices().config, systemPresets()[1].beauty);
}

TEST_F(BeautySettingsTest, ASliderShowsAtOnceAndIsSavedWhenItRests) {
    async::wait(settings.load());
    const auto whiten = [this](double strength) {
        settings.adjust([strength](BeautyChoices &choices) { choices.config.skinWhitening = strength; });
    };
    whiten(0.2);
    whiten(0.4);
    EXPECT_EQ(settings.choices().config.skinWhitening, 0.4);
    // The second move has replaced the first in memory, yet neither has reached the store. The
    // write comes by itself a while later, which the next line waits for.
    EXPECT_FALSE(store.contains("cfg.beautyCfg"));
    EXPECT_TRUE(waitFor([this] { return store.contains("cfg.beautyCfg"); }));

    auto switching = settings.change([](BeautyChoices &choices) { choices.autoBeauty = true; });
    // The switch set out with 0.4, so its end must not put that back over the newer 0.6.
    whiten(0.6); // while the switch is being saved
    EXPECT_TRUE(async::wait(std::move(switching)));
    EXPECT_EQ(settings.choices().config.skinWhitening, 0.6);
    // Writes the resting slider value now instead of after the delay; otherwise the reload below
    // could still find 0.4.
    async::wait(settings.saveAdjusted()); // as at the end
    BeautySettings again(store, filters);
    async::wait(again.load());
    EXPECT_EQ(again.choices(), settings.choices());

    // Made from choices instead of a store, so it works on its own copy: resetting and retouching
    // here must leave the 0.6 in `settings` alone.
    BeautySettings temporary(settings.choices(), filters);
    temporary.adjust([](BeautyChoices &choices) { choices.config = {}; });
    EXPECT_TRUE(async::wait(temporary.applyPreset("__sys_natural__")));
    EXPECT_EQ(temporary.choices().config, systemPresets()[1].beauty);
    EXPECT_EQ(settings.choices().config.skinWhitening, 0.6);
}

TEST_F(BeautySettingsTest, OneDamagedPresetCostsNoOther) {
    // The second entry has a number as its id and so can't become a preset; the first must load
    // regardless.
    const QJsonArray stored{QJsonObject{{"id", "usr_1"}, {"name", "我的"}}, QJsonObject{{"id", 7}, {"name", "坏的"}}};
    async::wait(store.load());
    async::wait(store.writeAll({{"cfg.beautyPresets", QString(json::compact(stored))}, {"cfg.filterIntensity", "x"}}));
    async::wait(settings.load());
    ASSERT_EQ(settings.choices().customPresets.size(), 1);

    const auto add = [](BeautyChoices &choices) { choices.customPresets << BeautyPreset{.id = "usr_2"}; };
    EXPECT_TRUE(async::wait(settings.change(add)));
    const auto saved = *json::parseArray(store.readText("cfg.beautyPresets")->toUtf8());
    // Three are usr_1, the added usr_2 and the damaged entry, which is written back just as it was
    // found.
    EXPECT_EQ(saved.size(), 3);
    EXPECT_TRUE(saved.contains(stored[1]));
}

TEST_F(BeautySettingsTest, UnreadableTextsAreKeptOrSkipped) {
    // The first text breaks off inside a string, so it isn't JSON at all. The second parses, but
    // "warm" holds a number where an object belongs, so only "cold" is taken.
    const QString cut = R"([{"id":"usr_1","name":"我的)", films = R"({"warm":7,"cold":{}})";
    async::wait(store.load());
    async::wait(store.writeAll({{"cfg.beautyPresets", cut}, {"cfg.filmEffectsOverrides", films}}));
    async::wait(settings.load());
    EXPECT_EQ(settings.choices().filmEffects.keys(), QStringList("cold"));

    for (const char *id : {"usr_2", "usr_3"}) { // what is kept must outlive the next start as well
        const auto add = [id](BeautyChoices &choices) { choices.customPresets << BeautyPreset{.id = id}; };
        EXPECT_TRUE(async::wait(settings.change(add)));
        async::wait(settings.load());
    }
    EXPECT_EQ(settings.choices().customPresets.size(), 2);
    // After two rounds of saving and loading the broken text is still there once, neither wrapped
    // again nor doubled.
    EXPECT_EQ(settings.choices().damagedPresets, QJsonArray{cut});
}
