#include "base/files.h"
#include "base/wait.h"
#include "core/sound/page_announcer.h"
#include "platform/app_paths/app_paths.h"

#include "core/sound/voice_cues.h"
#include "testing/sound_server.h"
#include "testing/wait.h"

#include <QDir>
#include <csignal>
#include <gtest/gtest.h>

namespace {

// The player is one that notes what it plays. Long prompts play until they are stopped.
struct SoundTest : testing::Test {
    QTemporaryDir folder;
    const QByteArray path = qgetenv("PATH");
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    AppConfig config{preferences};
    SoundService sounds{AppPaths::shipped("assets/sounds"), config};
    VoiceService voice{AppPaths::shipped("assets/voice"), config, sounds};

    void SetUp() override {
        async::wait(config.load());
        QFile player(folder.filePath("paplay"));
        ASSERT_TRUE(player.open(QFile::WriteOnly));
        player.write("#!/bin/sh\necho \"$(basename \"$1\" .wav) $$\" >>\"$0.log\"\n"
                     "case ${1##*/} in *welcome*|*template*) exec sleep 60 ;; esac\n");
        player.setPermissions(QFile::ReadUser | QFile::ExeUser);
        qputenv("PATH", folder.path().toUtf8() + ":" + path);
    }
    void TearDown() override { qputenv("PATH", path); }

    QStringList played() const {
        return QString(readFile(folder.filePath("paplay.log"))).split('\n', Qt::SkipEmptyParts);
    }
    int playerOf(const QString &name) const {
        const QStringList found = played().filter(QRegularExpression("^" + name + " "));
        return found.isEmpty() ? 0 : found.last().section(' ', 1).toInt();
    }
    bool hears(const QString &name) {
        return waitFor([&] { return playerOf(name) > 0; });
    }
};

} // namespace

TEST_F(SoundTest, APromptEndsWhenThePageChanges) {
    AppModeHolder mode;
    Navigator navigator(mode);
    navigator.setRoutes({"/dashboard", "/events", "/template-select"});
    const PageAnnouncer announcer(navigator, mode, voice);
    navigator.enterKioskHome();
    ASSERT_TRUE(hears("natural_welcome"));
    EXPECT_TRUE(hears("enter"));
    navigator.openRoute("/events");
    navigator.replaceRoute("/template-select");
    ASSERT_TRUE(hears("natural_template"));
    EXPECT_NE(kill(playerOf("natural_welcome"), 0), 0);
    mode.set(AppMode::admin);
    navigator.replaceRoute("/dashboard");
    EXPECT_TRUE(waitFor([&] { return kill(playerOf("natural_template"), 0) != 0; }));
}

TEST_F(SoundTest, SaysOneThingAfterAnotherUntilSomethingNewerComes) {
    voice.cue({"phototaken", "photoReview"});
    EXPECT_TRUE(hears("natural_review"));
    EXPECT_TRUE(hears("natural_shot"));
    EXPECT_TRUE(hears("review"));
    voice.cue({"welcome", "retake"});
    ASSERT_TRUE(hears("natural_welcome"));
    for (int left = 5; left > 0; --left)
        voice.count(left);
    ASSERT_TRUE(hears("natural_countdown1"));
    EXPECT_FALSE(playerOf("natural_countdown3"));
    EXPECT_FALSE(playerOf("natural_retake"));
}

TEST_F(SoundTest, IsSilentWhenSwitchedOff) {
    voice.cue({"welcome"});
    ASSERT_TRUE(hears("natural_welcome"));
    async::wait(config.change([](Settings &settings) { settings.voiceEnabled = settings.soundEnabled = false; }));
    EXPECT_TRUE(waitFor([&] { return kill(playerOf("natural_welcome"), 0) != 0; }));
    voice.cue({"templateSelect"});
    async::wait(config.change([](Settings &settings) { settings.voiceEnabled = true; }));
    voice.cue({"photoReview"});
    EXPECT_TRUE(hears("natural_review"));
    EXPECT_FALSE(playerOf("natural_template"));
    EXPECT_FALSE(playerOf("review"));
}

TEST(Sounds, HaveAFileForEveryCue) {
    const QString sounds = AppPaths::shipped("assets/sounds"), voices = AppPaths::shipped("assets/voice") + "/";
    for (const VoiceCue &cue : voiceCues()) {
        EXPECT_TRUE(cue.sound.isEmpty() || QFile::exists(sounds + "/" + cue.sound + ".wav"));
        QSet<QByteArray> recordings;
        for (const QString &pack : voicePacks())
            for (const QString &file : promptFiles(pack, cue)) {
                recordings << readFile(voices + file);
                EXPECT_GT(readFile(voices + file).size(), 2000) << file.toStdString();
            }
        EXPECT_GE(recordings.size(), 5) << "some voices are the same";
    }
}

TEST(Sounds, AreHeard) {
    const SoundServer server;
    ASSERT_TRUE(server.isReady());
    AudioPlayerSlot player;
    player.play(AppPaths::shipped("assets/sounds/shutter.wav"));
    EXPECT_TRUE(waitFor([&] { return server.hasSoundSince(0); }));
}
