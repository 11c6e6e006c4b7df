/*
 * Runs a real FolderWatch on a temporary folder, writes and moves files there and waits for the
 * signals. The pace is cut to 50 ms for collecting and 100 ms between looks, to keep the tests
 * short. Paths from all signals gather in seen, so sees() asks whether at least these files were
 * told of, in whatever order or grouping.
 */
#include "platform/folder_watch/folder_watch.h"
#include "testing/wait.h"

#include <QDir>
#include <QSet>
#include <QTemporaryDir>
#include <QTest>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

struct FolderWatchTest : testing::Test {
    QTemporaryDir place;
    // Built from place, which therefore has to be declared before it.
    const QString inbox = place.filePath("inbox");
    QSet<QString> seen; // from the place on
    int signals_ = 0;

    void write(const QString &path, const QByteArray &content = "photo", int pieces = 1) {
        QDir().mkpath(QFileInfo(place.filePath(path)).path());
        QFile file(place.filePath(path));
        file.open(QFile::WriteOnly);
        // Each flush hands its piece to the system, so every piece is a change of its own for the
        // watcher.
        for (int i = 0; i < pieces; ++i) {
            file.write(content);
            file.flush();
        }
    }
    std::unique_ptr<FolderWatch> watch() {
        auto watch = std::make_unique<FolderWatch>(inbox, QStringList{"done"}, FolderWatch::Pace{50ms, 100ms});
        QObject::connect(watch.get(), &FolderWatch::changed, [this](const QStringList &files) {
            ++signals_;
            for (const QString &file : files)
                seen << QDir(place.path()).relativeFilePath(file);
        });
        return watch;
    }
    bool sees(const QSet<QString> &files) {
        return waitFor([&] { return seen.contains(files); });
    }
};

TEST_F(FolderWatchTest, TellsOfEachFileWhereverItComesFrom) {
    write("inbox/before.jpg");
    write("inbox/done/old.jpg");
    write("card/DCIM/a.jpg");
    const auto watching = watch();
    ASSERT_TRUE(sees({"inbox/before.jpg"}));

    signals_ = 0;
    write("inbox/large.jpg", QByteArray(100, 'x'), 2000); // as retouching programs write
    ASSERT_TRUE(sees({"inbox/large.jpg"}));
    // 2000 writes must arrive bundled; how many signals it takes depends on how long the writing
    // lasts.
    EXPECT_LT(signals_, 100);

    // The move is a single step that raises an event for the folder alone, so a.jpg is found only
    // if the watcher walks what came in.
    QDir().rename(place.filePath("card"), inbox + "/card"); // with all that is in it
    write("inbox/new/deeper/b.jpg");
    ASSERT_TRUE(sees({"inbox/card/DCIM/a.jpg", "inbox/new/deeper/b.jpg"}));
    write("inbox/card/DCIM/c.jpg");
    write("inbox/done/7/finished.jpg");
    ASSERT_TRUE(sees({"inbox/card/DCIM/c.jpg"}));
    for (const QString &file : qAsConst(seen))
        EXPECT_FALSE(file.contains("done")) << file.toStdString();
}

// It was the wrong folder, or the right one after all.
TEST_F(FolderWatchTest, TellsAgainOfWhatComesBackAsItWas) {
    write("card/DCIM/a.jpg");
    write("inbox/first.jpg");
    const auto watching = watch();
    ASSERT_TRUE(sees({"inbox/first.jpg"}));
    // The second round brings the file back with the same size and time, which must count as news
    // all the same.
    for (int i = 0; i < 2; ++i) {
        seen.clear();
        QDir().rename(place.filePath("card"), inbox + "/card");
        ASSERT_TRUE(sees({"inbox/card/DCIM/a.jpg"})) << i;
        QDir().rename(inbox + "/card", place.filePath("card"));
    }
}

TEST_F(FolderWatchTest, GoesOnWhenTheDiskIsBack) {
    const auto watching = watch(); // the folder isn't there yet
    write("inbox/first.jpg");
    ASSERT_TRUE(sees({"inbox/first.jpg"}));
    QDir().rename(inbox, place.filePath("away"));
    // Two looks long, so that the watcher notices the loss before the folder returns, and late
    // signals arrive before seen is cleared.
    QTest::qWait(200);
    seen.clear();
    write("away/meanwhile.jpg");
    QDir().rename(place.filePath("away"), inbox);
    ASSERT_TRUE(sees({"inbox/first.jpg", "inbox/meanwhile.jpg"}));
    write("inbox/later.jpg");
    ASSERT_TRUE(sees({"inbox/later.jpg"}));
}

// A ZIP from an old Windows program.
TEST_F(FolderWatchTest, TellsOfFilesWithForeignNames) {
    // The bytes are the GB18030 form of the names expected below.
    const std::filesystem::path folder = inbox.toStdString(), wedding = folder / "\xbb\xe9\xc0\xf1";
    std::filesystem::create_directories(wedding);
    // Folder and file are both foreign. The file can only be told of after the folder has its new
    // name and is walked under it.
    std::ofstream(wedding / "\xd0\xc2\xc4\xef.jpg") << "photo";
    const auto watching = watch();
    ASSERT_TRUE(sees({"inbox/婚礼/新娘.jpg"}));
    // This one arrives while the watch is running, so its name comes with an event and not from
    // the first walk.
    std::ofstream(folder / "\xbb\xe9\xc0\xf1.jpg") << "photo";
    ASSERT_TRUE(sees({"inbox/婚礼.jpg"}));
}
