#include "platform/single_instance/single_instance.h"
#include "testing/wait.h"

#include <QElapsedTimer>
#include <QFile>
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

        const SingleInstance third(folder.path(), std::chrono::milliseconds(10)); // while the first one hangs
        EXPECT_FALSE(third.isFirst());
        EXPECT_FALSE(third.isAnswered());
    }
    EXPECT_TRUE(SingleInstance(folder.path()).isFirst());
}

TEST(SingleInstance, TheSecondTakesThePlaceOfOneThatEnds) {
    const QTemporaryDir folder;
    auto first = std::make_unique<SingleInstance>(folder.path());
    first->leave();
    std::thread ending([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        first.reset();
    });
    EXPECT_TRUE(SingleInstance(folder.path()).isFirst());
    ending.join();
}

// Its data was copied after a power cut, with the lock of a program on the other computer.
TEST(SingleInstance, DoesNotWaitForAnotherComputersProgram) {
    const QTemporaryDir folder;
    QFile lock(folder.filePath("running.lock"));
    ASSERT_TRUE(lock.open(QFile::WriteOnly));
    lock.write(
        "4711\nsnapkiosk_app\nold-booth\n0123456789abcdef0123456789abcdef\nfedcba98-7654-3210-fedc-ba9876543210\n");
    lock.close();
    QElapsedTimer waited;
    waited.start();
    EXPECT_TRUE(SingleInstance(folder.path()).isFirst());
    EXPECT_LT(waited.elapsed(), 20'000); // the end of a program here may take 30 s
}
