/*
 * Plays several programs within one process: each instance opens the lock file anew, and flock()
 * sets such openings against each other as it does processes. The first one notices a knock only
 * while its thread handles events, which decides whether the others count as answered.
 */
#include "platform/single_instance/single_instance.h"

#include "testing/read_only_folder.h"
#include "testing/wait.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <thread>

TEST(SingleInstance, TheSecondKnocksAtTheFirst) {
    const QTemporaryDir folder;
    int knocks = 0;
    {
        SingleInstance first(folder.path());
        QObject::connect(&first, &SingleInstance::knocked, [&] { ++knocks; });
        EXPECT_TRUE(first.isFirst());
        std::thread program([&] {
            const SingleInstance second(folder.path());
            EXPECT_FALSE(second.isFirst());
            EXPECT_TRUE(second.isAnswered());
        });
        EXPECT_TRUE(waitFor([&] { return knocks == 1; }));
        program.join();

        // This constructor blocks the very thread that would have to answer, so the connection
        // stays open for the whole 10 ms.
        const SingleInstance third(folder.path(), std::chrono::milliseconds(10)); // while the first one hangs
        EXPECT_FALSE(third.isFirst());
        EXPECT_FALSE(third.isAnswered());
    }
    EXPECT_TRUE(SingleInstance(folder.path()).isFirst());
}

TEST(SingleInstance, TheSecondTakesThePlaceOfOneThatEnds) {
    const QTemporaryDir folder;
    auto first = std::make_unique<SingleInstance>(folder.path());
    // The server is gone but the lock is still held: the next one finds nobody to knock at and
    // tries again until the lock is free.
    first->leave();
    std::thread ending([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        first.reset();
    });
    EXPECT_TRUE(SingleInstance(folder.path()).isFirst());
    ending.join();
}

// After a power cut the system let nobody write any more.
TEST(SingleInstance, StartsBesideTheLockThatAReadOnlyDiskHasKept) {
    const QTemporaryDir folder;
    // Made beforehand, since nothing can be created once the folder is read-only.
    ASSERT_TRUE(QFile(folder.filePath("running.lock")).open(QFile::WriteOnly));
    const ReadOnlyFolder locked(folder.path());
    SingleInstance first(folder.path(), std::chrono::milliseconds(10));
    EXPECT_TRUE(first.isFirst());
    const QSignalSpy knocked(&first, &SingleInstance::knocked);
    // The first one sees this knock only in waitFor() below, when the second has already given up.
    EXPECT_FALSE(SingleInstance(folder.path(), std::chrono::milliseconds(10)).isFirst());
    EXPECT_TRUE(waitFor([&] { return knocked.size() == 1; }));
}
