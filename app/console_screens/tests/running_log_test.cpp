/*
 * Lines go into a real AppLog and are read back through the page's model, to check the limit of
 * 800 lines, the filter, clearing and the tone of a line. The log's file is never set up here, so
 * the lines stay in memory. The model follows the log through a queued signal, hence the waits
 * after appending.
 */
#include "console_screens/running_log_model.h"

#include "base/wait.h"
#include "platform/app_paths/app_paths.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

struct RunningLog : testing::Test {
    QTemporaryDir folder;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    NoticeService notices;
    AppModeHolder mode;
    Navigator navigator{mode};
    AppLog log{folder.path()};

    QStringList shown(const RunningLogModel &model) const {
        QStringList lines;
        // A row reads "12:00:00.000  999 text"; all after the first double blank is kept, so the
        // time doesn't disturb comparisons.
        for (int row = 0; row < model.count(); ++row)
            lines << model.data(model.index(row), Qt::UserRole).toString().section("  ", 1);
        return lines;
    }
};

} // namespace

TEST_F(RunningLog, FollowsWhatHappens) {
    log.append("before the page");
    RunningLogModel model(log, locale, notices, navigator);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/RunningLogPage", model));
    for (int line = 0; line < 1000; ++line)
        log.append(QStringLiteral("%1 %2").arg(line).arg(line % 3 ? "相机已连接 ready" : "❌ 打印失败 Error"));
    // value() gives an empty string while there are fewer rows, so this can be asked at any
    // moment.
    ASSERT_TRUE(waitFor([&] { return shown(model).value(799).startsWith("999 "); }));
    EXPECT_EQ(model.count(), 800);
    EXPECT_EQ(shown(model).first().section(' ', 0, 0), "200");
    EXPECT_TRUE(page::savePicture(view, "running_log"));

    model.setFilter(" ERROR ");
    EXPECT_EQ(model.count(), 267);
    log.append("another error");
    log.append("all is well");
    EXPECT_TRUE(waitFor([&] { return shown(model).last() == "another error"; }));
    model.setFilter("");
    EXPECT_EQ(model.count(), 800);

    ASSERT_TRUE(page::click(view, "clearLog"));
    ASSERT_TRUE(page::click(view, "dialogConfirm"));
    EXPECT_TRUE(waitFor([&] { return shown(model) == QStringList{"===== 日志已清空 ====="}; }));
}

TEST(RunningLogTone, BadNewsWins) {
    const struct {
        const char *line;
        RunningLogModel::Tone tone;
    } cases[] = {{"打印失败，正在重试", RunningLogModel::Failure},
                 {"重试成功", RunningLogModel::Warning},
                 {"Connected", RunningLogModel::Success},
                 {"FATAL", RunningLogModel::Failure},
                 {"启动", RunningLogModel::Normal}};
    for (const auto &[line, tone] : cases)
        EXPECT_EQ(toneOf(line), tone) << line;
}
