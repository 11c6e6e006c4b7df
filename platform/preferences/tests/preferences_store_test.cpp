/*
 * Runs the store against real files: reopened, damaged, on a full disk, read-only, without a
 * folder, and killed in the middle of writing. Most of the tests close one store and open another
 * on the same file, so that what they read has come from the disk and not from memory.
 */
#include "platform/preferences/preferences_store.h"

#include "base/files.h"
#include "base/wait.h"
#include "testing/full_disk.h"
#include "testing/read_only_folder.h"

#include <QDir>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

struct PreferencesStoreTest : testing::Test {
    QTemporaryDir folder;
    // The folder "booth" doesn't exist yet, so opening has to create it. `folder` must be declared
    // first, since this initializer uses it.
    QString file = folder.filePath("booth/preferences.sqlite");
};

} // namespace

TEST_F(PreferencesStoreTest, KeepsValuesWithTheirTypes) {
    {
        PreferencesStore store(file);
        async::wait(store.load());
        EXPECT_TRUE(async::wait(store.writeText("name", "晴岚")));
        EXPECT_TRUE(async::wait(store.writeTextList("kinds", {"a", "婚礼"})));
        EXPECT_TRUE(async::wait(store.writeAll({{"on", true}, {"seconds", qint64(15)}, {"scale", 0.1}})));
        EXPECT_TRUE(async::wait(store.removeKey("on")));
    }
    PreferencesStore store(file);
    // Only the second call is waited for, and yet the values must be there when it ends: it may
    // not return early because a reading is already under way.
    auto first = store.load(), second = store.load();
    async::wait(std::move(second));
    EXPECT_EQ(store.readText("name"), "晴岚");
    EXPECT_EQ(store.readTextList("kinds"), (QStringList{"a", "婚礼"}));
    EXPECT_EQ(store.readInt("seconds"), 15);
    EXPECT_EQ(store.readDouble("scale"), 0.1);
    EXPECT_FALSE(store.readBool("on"));
    // The key exists as a number, so this throws, while the absent "on" above just gives nothing.
    EXPECT_THROW(store.readBool("seconds"), PreferenceTypeError);
}

TEST_F(PreferencesStoreTest, SetsADamagedFileAside) {
    QDir().mkpath(QFileInfo(file).path());
    // This is no SQLite header, and the size lets the test recognise the file under its new name.
    replaceFile(file, QByteArray(5000, 'x'));
    PreferencesStore store(file);
    async::wait(store.load());
    EXPECT_EQ(readFile(store.damagedFile()).size(), 5000);
    EXPECT_TRUE(async::wait(store.writeBool("on", true)));
}

TEST_F(PreferencesStoreTest, RefusedWriteKeepsTheOldValue) {
    PreferencesStore store(file);
    async::wait(store.load());
    EXPECT_TRUE(async::wait(store.writeText("name", "old")));
    {
        const FullDisk disk;
        EXPECT_FALSE(async::wait(store.writeText("name", "new")));
    }
    EXPECT_EQ(store.readText("name"), "old");
    // The refused transaction must not leave the connection unusable once there is room again.
    EXPECT_TRUE(async::wait(store.writeText("name", "new")));
}

TEST_F(PreferencesStoreTest, WorksWithACopyWhereItMayNotWrite) {
    // Directly in the folder, because that is the one that gets locked.
    file = folder.filePath("preferences.sqlite");
    {
        PreferencesStore store(file);
        // No load() before it: writeAll loads by itself.
        EXPECT_TRUE(async::wait(store.writeText("name", "晴岚")));
    }
    const ReadOnlyFolder locked(folder.path());
    PreferencesStore store(file);
    async::wait(store.load());
    EXPECT_FALSE(store.problem().isEmpty());
    EXPECT_EQ(store.readText("name"), "晴岚");
    EXPECT_TRUE(async::wait(store.writeBool("on", true)));
}

TEST_F(PreferencesStoreTest, WorksWithoutAPlaceForItsFile) {
    // Neither the folder can be made nor a file copied, so the store begins empty in its temporary
    // folder.
    replaceFile(folder.filePath("booth"), "a file where the folder should be");
    PreferencesStore store(file);
    async::wait(store.load());
    EXPECT_FALSE(store.problem().isEmpty());
    EXPECT_TRUE(async::wait(store.writeBool("on", true)));
    EXPECT_EQ(store.readBool("on"), true);
}

// On a full disk SQLite can't make the file that it shares with other programs.
TEST_F(PreferencesStoreTest, ReadsWithoutMakingFiles) {
    {
        PreferencesStore store(file);
        async::wait(store.load());
        EXPECT_TRUE(async::wait(store.writeBool("on", true)));
    }
    ASSERT_TRUE(QFile::link("nowhere", file + "-shm")); // can't be opened
    PreferencesStore store(file);
    async::wait(store.load());
    EXPECT_EQ(store.readBool("on"), true);
}

// Two keys that belong together are written in pairs; whatever the moment of the kill, both agree and none is lost.
TEST_F(PreferencesStoreTest, SurvivesKillsDuringWrites) {
    // A fixed seed repeats the same numbers of confirmed writes before each kill.
    std::srand(11);
    // Unset, zero or no number gives 15 rounds.
    const int rounds = qEnvironmentVariableIntValue("KILL_ROUNDS") ?: 15;
    for (int round = 0; round < rounds; ++round) {
        int pipe[2];
        ASSERT_EQ(::pipe(pipe), 0);
        const pid_t child = ::fork();
        // The child never leaves this block: it loops until it is killed or calls _exit, which
        // keeps it from running the rest of the tests.
        if (child == 0) {
            PreferencesStore store(file);
            async::wait(store.load());
            // Goes on from the last stored number, since the file is kept from round to round.
            for (qint64 i = store.readInt("a").value_or(0) + 1;; ++i) {
                if (!async::wait(store.writeAll({{"a", i}, {"b", QString::number(i)}}))) ::_exit(1);
                // Sent only after the write was reported as done, so each number in the pipe is a
                // promise that the parent can check.
                if (::write(pipe[1], &i, sizeof i) < 0) ::_exit(1);
            }
        }
        ::close(pipe[1]);
        qint64 confirmed = 0;
        // Reads 1 to 20 confirmations, so there is at least one before the kill.
        for (int i = std::rand() % 20; i >= 0; --i)
            ASSERT_EQ(::read(pipe[0], &confirmed, sizeof confirmed), ssize_t(sizeof confirmed));
        ::kill(child, SIGKILL);
        ::waitpid(child, nullptr, 0);
        // Takes what the child had still confirmed before it died. The end of the pipe shows only
        // because the parent has closed its own writing end; otherwise this would wait forever.
        while (::read(pipe[0], &confirmed, sizeof confirmed) > 0) {
        }
        ::close(pipe[0]);
        PreferencesStore store(file);
        async::wait(store.load());
        ASSERT_TRUE(store.damagedFile().isEmpty());
        // The kill may fall between the commit and its message: with 7 confirmed, the file may
        // already hold 8.
        ASSERT_GE(store.readInt("a"), confirmed);
        ASSERT_EQ(store.readText("b"), QString::number(*store.readInt("a")));
    }
}
