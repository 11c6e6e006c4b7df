#include "core/log_report.h"

#include "base/files.h"
#include "base/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(LogReport, TellsTheLatestWithoutSecrets) {
    const QTemporaryDir folder;
    AppLog log(folder.path());
    log.append("Authorization: Bearer abc.def");
    const QString inMemory = async::wait(buildLogReport(log, "sound: ok"));
    EXPECT_TRUE(inMemory.contains("Authorization: [已隐藏]")) << inMemory.toStdString();
    EXPECT_TRUE(inMemory.endsWith("===== 当前美颜与声音诊断 =====\nsound: ok"));

    // A file of which only the end fits, cut within a secret and within a character.
    const QByteArray line = "token=婚礼婚礼婚礼 13812345678\n";
    replaceFile(folder.filePath("app.log"), line.repeated(20'000));
    async::wait(log.setUpFile());
    const QString report = async::wait(buildLogReport(log, QString(100'000, u'诊')));
    EXPECT_TRUE(report.startsWith("===== 运行日志 =====\ntoken=[已隐藏] [手机号已隐藏]\n"));
    EXPECT_FALSE(report.contains("婚"));
    EXPECT_TRUE(report.contains("应用启动"));
    EXPECT_LE(report.toUtf8().size(), 256 * 1024);
    EXPECT_EQ(report.count(u'诊'), 16 * 1024 / 3 + 1); // one in the heading
}

TEST(LogReport, TellsOfTheEveningBeforeARestart) {
    const QTemporaryDir folder;
    AppLog log(folder.path());
    replaceFile(log.oldFilePath(), "the printer was gone\n");
    async::wait(log.setUpFile());
    const QString report = async::wait(buildLogReport(log, {}));
    EXPECT_LT(report.indexOf("the printer was gone"), report.indexOf("应用启动"));
    EXPECT_TRUE(report.contains("the printer was gone"));
}

TEST(LogReport, EndsOnWholeCharacters) {
    EXPECT_EQ(reportEnd("照片", 4), "片");
    EXPECT_EQ(reportEnd("照片", 6), "照片");
}
