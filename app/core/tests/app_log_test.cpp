#include "core/app_log.h"

#include "base/files.h"
#include "base/wait.h"
#include "core/log_redaction.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <thread>

TEST(AppLog, KeepsLinesOfAllThreadsInOrderAndInItsFile) {
    const QTemporaryDir folder;
    AppLog log(folder.path());
    log.append("before the file");
    async::wait(log.setUpFile());
    std::vector<std::jthread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([&log] {
            for (int line = 0; line < 300; ++line)
                log.append("line");
        });
    threads.clear();
    log.append("last");
    async::wait(log.flush());

    EXPECT_EQ(log.totalCount(), 1203);
    EXPECT_EQ(log.entries().size(), 800);
    EXPECT_EQ(log.entries().last().text, "last");
    const QString file = readFile(log.filePath());
    EXPECT_EQ(file.count('\n'), 800); // what came in faster than the disk took it
    EXPECT_TRUE(file.endsWith("  last\n"));
    EXPECT_EQ(QFile(log.filePath()).permissions() & (QFile::ReadGroup | QFile::ReadOther), 0);

    replaceFile(log.oldFilePath(), "of last night");
    async::wait(log.clear());
    async::wait(log.flush());
    EXPECT_FALSE(QFile::exists(log.oldFilePath()));
    EXPECT_EQ(QString(readFile(log.filePath())).mid(14), "===== 日志已清空 =====\n");
}

TEST(AppLog, KeepsItsLastWords) {
    const QTemporaryDir folder;
    {
        AppLog log(folder.path());
        async::wait(log.setUpFile());
        async::wait(log.flush());
        log.append("the camera is free");
    }
    EXPECT_TRUE(readFile(folder.filePath("app.log")).endsWith("  the camera is free\n"));
}

TEST(AppLog, BeginsAnewWhenTheFileIsFullAtTheStart) {
    const QTemporaryDir folder;
    constexpr int full = 2 * 1024 * 1024;
    for (const int size : {full, full + 1}) {
        replaceFile(folder.filePath("app.log"), QByteArray(size, 'x'));
        AppLog log(folder.path());
        async::wait(log.setUpFile());
        EXPECT_EQ(QFile::exists(log.oldFilePath()), size > full);
        QFile::remove(log.oldFilePath());
        log.append(QString(full, 'x')); // a long evening
        async::wait(log.flush());
        log.append("the night after it");
        async::wait(log.flush());
        EXPECT_FALSE(QFile::exists(log.oldFilePath()));
    }
}

TEST(AppLog, KeepsLinesThatTheDiskRefuses) {
    const QTemporaryDir folder;
    AppLog log(folder.filePath("logs"));
    async::wait(log.setUpFile());
    async::wait(log.flush());
    QDir(folder.filePath("logs")).removeRecursively();
    log.append("while the disk is away");
    async::wait(log.flush());
    QDir().mkpath(folder.filePath("logs"));
    async::wait(log.flush());
    EXPECT_TRUE(readFile(log.filePath()).contains("while the disk is away"));
}

TEST(AppLog, FormatsTimeAndText) { EXPECT_EQ(AppLog::formatLine({QTime(9, 5, 3, 7), "text"}), "09:05:03.007  text"); }

TEST(LogRedaction, HidesSecretsAndPeople) {
    const struct {
        const char *line, *redacted;
    } cases[] = {
        {"Authorization: Bearer abc.def", "Authorization: [已隐藏] [已隐藏]"},
        {"authorization: Basic dXNlcjpwYXNz x\nnext", "authorization: [已隐藏]\nnext"},
        {R"({"machineToken":"a \"b\" c", "n":1})", R"({"machineToken":[已隐藏], "n":1})"},
        {"access_key_id = AK12; next", "access_key_id = [已隐藏]; next"},
        {"GET https://a.example/x?sign=1&t=2 ok", "GET https://a.example/x?[查询参数已隐藏] ok"},
        {"/home/wang/Pictures and /Users/li/x", "/home/[用户]/Pictures and /Users/[用户]/x"},
        {R"(d:\Users\li\x)", R"(C:\Users\[用户]\x)"},
        {"call 13812345678 now", "call [手机号已隐藏] now"},
        {"photos/婚礼_13812345678_王/1.jpg", "photos/婚礼_[手机号已隐藏]_王/1.jpg"},
        {"no phone: 12812345678 138123456789", "no phone: 12812345678 138123456789"},
        {"-----BEGIN RSA PRIVATE KEY-----\nabc\n-----END RSA PRIVATE KEY-----.", "[私钥已隐藏]."},
    };
    for (const auto &[line, redacted] : cases)
        EXPECT_EQ(redactForReport(line), redacted);
}
