/*
 * Checks the order of startup steps and the saving before exit, using tasks that throw or hang. A
 * failed task must hold up neither sequence, and a second exit must change nothing.
 */
#include "shell/exit_sequence.h"
#include "shell/startup_sequence.h"

#include "base/wait.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

// Steps are added backwards on purpose. They run by their place in StartupStep, and within one
// step in the order added, even after the first part has thrown.
TEST(StartupSequence, RunsInItsOwnOrderWhateverFails) {
    QStringList ran;
    QPromise<void> never;
    never.start();
    StartupSequence startup;
    startup.add(StartupStep::RootView, [&] { ran << "pages"; });
    startup.add(StartupStep::Fonts, [&]() -> QCoro::Task<> {
        ran << "fonts";
        const QFuture<void> end = never.future();
        co_await end; // started only: nobody waits for it
    });
    startup.add(StartupStep::Language, [&]() -> QCoro::Task<> {
        ran << "language";
        throw std::runtime_error("no such file");
        // Never reached, but it makes the lambda a coroutine, so the exception ends up in its task
        // instead of being thrown at the caller.
        co_return;
    });
    startup.add(StartupStep::Language, [&] { ran << "voice"; }); // another room's part of the same step
    async::wait(startup.run());
    EXPECT_EQ(ran, (QStringList{"language", "voice", "fonts", "pages"}));
    // Lets the fonts task end before the locals it refers to are destroyed.
    never.finish();
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(5)));
}

TEST(ExitSequence, SavesAllItCanAndClosesTheWindowOnce) {
    const QTemporaryDir folder;
    AppLog log(folder.path());
    WindowTrace trace(folder.path());
    QWindow window;
    WindowControl control(window);
    control.setPreventClose(true);
    control.show();
    int saved = 0, closed = 0;
    QObject::connect(&control, &WindowControl::closed, [&] { ++closed; });
    ExitSequence exit(control, trace, log);
    exit.add([&]() -> QCoro::Task<> {
        throw std::runtime_error("disk is full");
        co_return;
    });
    // The second saver waits for the third, so run() can't finish properly if it starts each one
    // only after the last has ended.
    QPromise<void> disk;
    disk.start();
    exit.add([&]() -> QCoro::Task<> {
        const QFuture<void> answer = disk.future();
        co_await answer; // hangs until all others have saved
    });
    exit.add([&]() -> QCoro::Task<> {
        ++saved;
        disk.finish();
        co_return;
    });
    async::wait(exit.run());
    // The second run must neither save again nor close again, so both counts stay at 1.
    async::wait(exit.run());
    EXPECT_EQ(saved, 1);
    EXPECT_EQ(closed, 1);
    EXPECT_FALSE(window.isVisible());
}
