#include "core/app_config.h"

#include "base/wait.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

struct AppConfigTest : testing::Test {
    QTemporaryDir folder;
    PreferencesStore store{folder.filePath("preferences.sqlite")};
    AppConfig config{store};

    const Settings &loadedWith(const PreferencesStore::Changes &stored) {
        async::wait(store.load());
        async::wait(store.writeAll(stored));
        async::wait(config.load());
        return config.settings();
    }
};

} // namespace

TEST_F(AppConfigTest, OneBadSettingLeavesTheOthers) {
    const Settings &settings = loadedWith({{"cfg.countdownSeconds", "five"},
                                           {"cfg.reviewAutoAdvanceSeconds", qint64(1000)},
                                           {"cfg.composeAutoReturnSeconds", qint64(0)},
                                           {"cfg.storageRoot", "/photos"},
                                           {"cfg.voicePack", "classic"},
                                           {"cfg.vendorUploadSubs", R"(["gif"])"}});
    EXPECT_EQ(settings.countdownSeconds, 3);
    EXPECT_EQ(settings.reviewAutoAdvanceSeconds, 600);
    EXPECT_EQ(settings.composeAutoReturnSeconds, 1);
    EXPECT_EQ(settings.storageRoot, "/photos");
    EXPECT_EQ(settings.voicePack, "natural");
    EXPECT_EQ(settings.vendorUploadKinds, QStringList{"gif"});
    async::wait(store.writeAll({{"cfg.countdownSeconds", qint64(1) << 40}}));
    EXPECT_EQ(readSettings(store, [](const QString &) {}).countdownSeconds, 600);
}

TEST_F(AppConfigTest, AcceptsOnlyFourDifferentPrefixes) {
    const struct {
        const char *rule, *stored, *desktop;
    } cases[] = {
        {"characters are fine", R"({"desktop":"婚礼","photographer":"P","cloud":"Y","composed":"H"})", "婚礼"},
        {"two are the same", R"({"desktop":"P","photographer":"P","cloud":"Y","composed":"H"})", "D"},
        {"small letters", R"({"desktop":"d","photographer":"P","cloud":"Y","composed":"H"})", "D"},
        {"nine letters", R"({"desktop":"ABCDEFGHI","photographer":"P","cloud":"Y","composed":"H"})", "D"},
        {"one is missing", R"({"desktop":"A","photographer":"P","cloud":"Y"})", "D"},
    };
    async::wait(store.load());
    for (const auto &[rule, stored, desktop] : cases) {
        async::wait(store.writeText("cfg.photoNumberPrefixes", stored));
        EXPECT_EQ(readSettings(store, [](const QString &) {}).photoNumberPrefixes.desktop, desktop) << rule;
    }
}

TEST_F(AppConfigTest, AChangeBeforeTheEndOfLoadingKeepsTheRest) {
    const QString file = folder.filePath("last_run.sqlite");
    {
        PreferencesStore lastRun(file);
        EXPECT_TRUE(async::wait(lastRun.writeText("cfg.storageRoot", "/photos")));
    }
    PreferencesStore store(file);
    AppConfig config(store);
    const async::Shared<void> loading(config.load());
    EXPECT_TRUE(async::wait(config.change([](Settings &settings) { settings.countdownSeconds = 9; })));
    for (const Settings &settings : {config.settings(), readSettings(store, [](const QString &) {})}) {
        EXPECT_EQ(settings.storageRoot, "/photos");
        EXPECT_EQ(settings.countdownSeconds, 9);
    }
}

TEST_F(AppConfigTest, SavesAllOfAChangeAndTellsSeldom) {
    loadedWith({});
    int told = 0, lastTold = 0;
    QObject::connect(&config, &AppConfig::changed, [&] {
        ++told;
        lastTold = config.settings().countdownSeconds;
    });
    QElapsedTimer time;
    time.start();
    for (int seconds = 1; seconds <= 10; ++seconds)
        EXPECT_TRUE(async::wait(config.change([=](Settings &settings) {
            settings.countdownSeconds = seconds;
            settings.photoNumberPrefixes.desktop = "桌面";
        })));
    EXPECT_TRUE(waitFor([&] { return lastTold == 10; }));
    EXPECT_LE(told, 2 + time.elapsed() / 120);

    AppConfig again(store);
    async::wait(again.load());
    EXPECT_EQ(again.settings(), config.settings());
    EXPECT_EQ(again.settings().photoNumberPrefixes.desktop, "桌面");
}
