#include "core/stability_monitor.h"

#include "base/files.h"
#include "base/wait.h"
#include "core/crash_file.h"

#include <QDateTime>
#include <QDir>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <thread>

namespace {

struct StabilityMonitorTest : testing::Test {
    QTemporaryDir folder;
    QueuedFileWriter writer;

    QString session() const { return readFile(folder.filePath("session.txt")); }
    QStringList reports() const { return QDir(folder.path()).entryList({"crash_report_*.txt"}); }

    void run(bool endsWell) {
        AppLog log(folder.path());
        async::wait(log.setUpFile());
        log.append("[拍摄] 最后一件事");
        async::wait(log.flush());
        StabilityMonitor monitor(log, writer);
        async::wait(monitor.start());
        EXPECT_TRUE(session().contains(" state=running "));
        if (endsWell) async::wait(monitor.markClean());
    }
};

} // namespace

TEST_F(StabilityMonitorTest, ReportsARunThatEndedBadly) {
    run(true);
    EXPECT_TRUE(session().contains(" state=clean "));
    run(false);
    EXPECT_TRUE(reports().isEmpty());
    run(true);
    ASSERT_EQ(reports().size(), 1);
    EXPECT_TRUE(readFile(folder.filePath(reports().first())).contains("最后一件事"));

    replaceFile(folder.filePath("session.txt"), ""); // a power cut while it was written
    run(true);
    EXPECT_EQ(reports().size(), 2);
}

static int fillTheStack(int depth) {
    volatile char room[1024] = {char(depth)};
    return depth == 0 ? 0 : fillTheStack(depth + 1) + room[0];
}

TEST(CrashFile, KeepsTheLastWordsOfADyingProgram) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("core_crash.log");
    const auto dieOf = [&](void (*cause)()) {
        crash_file::open(file);
        cause();
    };
    const QString time = QDateTime::currentDateTime().toString("[yyyy-MM-ddTHH:");
    EXPECT_DEATH(dieOf([] { fillTheStack(1); }), "");
    const QString record = readFile(file);
    EXPECT_EQ(record.first(15), time);
    EXPECT_EQ(record.section(' ', 1).section('\n', 0, 0), "[Crash][UncaughtAsync] signal 11");
    EXPECT_DEATH(dieOf([] { std::thread([] { throw std::runtime_error("nobody caught this"); }).join(); }), "");
    EXPECT_TRUE(readFile(file).contains("[Crash][UncaughtAsync] nobody caught this\n"));
}

TEST(CrashFile, NeverGrowsLarge) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("core_crash.log");
    crash_file::open(file);
    for (int i = 0; i < 1000; ++i)
        crash_file::append(QString(1000, u'x'));
    crash_file::close();
    EXPECT_LT(readFile(file).size(), 300'000);
}

TEST(StabilityMonitor, TakesTheTailAcrossARotation) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("app.log");
    EXPECT_EQ(logTail(file), "（无）");
    replaceFile(file + ".old", QByteArray(9000, 'o'));
    replaceFile(file, QByteArray(1000, 'n'));
    EXPECT_EQ(logTail(file), QString(5000, 'o') + QString(1000, 'n'));
    replaceFile(file, QString(3000, u'像').toUtf8());
    EXPECT_EQ(logTail(file), QString(2000, u'像'));
}

TEST(StabilityMonitor, TellsTheTimeItRuns) {
    EXPECT_EQ(uptimeText(7 * 60), "0h7m");
    EXPECT_EQ(uptimeText(3 * 3600 + 59 * 60 + 59), "3h59m");
    EXPECT_EQ(uptimeText(26 * 3600), "26h0m");
}
