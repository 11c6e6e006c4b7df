/*
 * Tests that the frames recorded beside a print are given back only when they belong to it. The
 * record has the print's name with .aiframes.json added and refers to pictures by path. The tests
 * try paths that lead outside, pictures that have moved or changed, and a process killed between
 * the writes.
 */
#include "photos/ai_frames.h"

#include "base/files.h"

#include <QDir>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(AiFrames, OnlyTheBoothsOwnPicturesAreRead) {
    const QTemporaryDir folder, elsewhere;
    const QString print = folder.filePath("D0001.jpg"), own = folder.filePath("own.jpg");
    replaceFile(own, "own");
    replaceFile(elsewhere.filePath("secret"), "secret");
    QFile::link(elsewhere.filePath("secret"), folder.filePath("link.jpg"));
    // Writes a record by hand and gives the picture read for "a". The entry "b" is no object, and
    // it must not spoil its neighbour.
    const auto frames = [&](int version, const QString &path) {
        const QString record = R"({"version": %1, "frames": {"a": {"path": "%2", "style": null}, "b": 3}})";
        replaceFile(print + ".aiframes.json", record.arg(version).arg(path).toUtf8());
        return readAiFrames(print, {folder.path()}).value("a").picture;
    };
    EXPECT_EQ(frames(1, own), "own");
    EXPECT_EQ(frames(2, own), "own");
    EXPECT_EQ(frames(3, own), "");
    EXPECT_EQ(frames(1, elsewhere.filePath("secret")), "");
    // This path begins with the allowed folder and leaves it by "..", so comparing the beginnings
    // of the paths isn't enough.
    EXPECT_EQ(frames(1, folder.path() + "/../" + QDir(elsewhere.path()).dirName() + "/secret"), "");
    // Here the name lies inside and the link's target outside.
    EXPECT_EQ(frames(1, folder.filePath("link.jpg")), "");
    EXPECT_EQ(frames(1, folder.filePath("gone.jpg")), "");
    replaceFile(print + ".aiframes.json", R"({"version": 1, "fra)");
    EXPECT_TRUE(readAiFrames(print, {folder.path()}).isEmpty());
}

TEST(AiFrames, PicturesAreFoundWhereTheirDiskIsNow) {
    const QTemporaryDir folder;
    const QString print = folder.filePath("D0001.jpg"), now = folder.filePath("婚礼/AI特效/D0001.jpg");
    QDir(folder.path()).mkpath("婚礼/AI特效");
    replaceFile(now, "painted");
    // The recorded path doesn't exist here. Its last three names do, below the given folder, and
    // the frame read back carries the path found there.
    writeAiFrames(print, {{"a", {"painted", "anime", "/another computer/婚礼/AI特效/D0001.jpg"}}});
    EXPECT_EQ(readAiFrames(print, {folder.path()}), AiFrames({{"a", {"painted", "anime", now}}}));
    // The path still fits but the content doesn't, so the frame has to be dropped.
    replaceFile(now, "of another party with this name");
    EXPECT_TRUE(readAiFrames(print, {folder.path()}).isEmpty());
}

// A booth that saves one print after the other in the same place is killed again and again. KIOSK_KILLS sets how often.
TEST(AiFrames, APrintHasItsOwnFramesOrNone) {
    const QTemporaryDir folder;
    const QString print = folder.filePath("D0001.jpg"), frame = folder.filePath("frame.jpg");
    const auto save = [&](const QByteArray &content) {
        replaceFile(frame, content); // the next print's frame may have the same name
        writeSynced(folder.filePath("written"), content);
        replacePicture(folder.filePath("written"), print, {{"a", {content, "anime", frame}}});
    };
    QRandomGenerator random(26);
    const int kills = qEnvironmentVariable("KIOSK_KILLS", "20").toInt();
    for (int kill = 0; kill < kills; ++kill) {
        const pid_t child = ::fork();
        // The child never leaves this loop; the signal ends it. In the parent the condition is
        // false at once.
        for (int number = 0; child == 0; ++number)
            save(QByteArray::number(kill) + "-" + QByteArray::number(number));
        ::usleep(useconds_t(random.bounded(40'000)));
        ::kill(child, SIGKILL);
        ::waitpid(child, nullptr, 0);
        // No frames at all is a valid result. A frame that is found must equal the print, since
        // save() gives both the same content and a new one each time.
        for (const AiFrame &found : readAiFrames(print, {folder.path()}))
            EXPECT_EQ(found.picture, readFile(print));
    }
    // What the killed processes left behind must not hinder a later save.
    save("last");
    EXPECT_EQ(readAiFrames(print, {folder.path()}), AiFrames({{"a", {"last", "anime", frame}}}));
}
