/*
 * Drives the support page in a window of its own, by clicks and key events, against a server that
 * belongs to the test. One question goes through its whole life: refused while empty, written with
 * its logs, sent into a fault, sent again, answered and read. After a step that needs the server
 * the test waits for the model's state before it goes on, so the order of the steps is part of the
 * test.
 */
#include "cloud/feedback/feedback_model.h"
#include "cloud/tests/store_booth.h"
#include "platform/app_paths/app_paths.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QTest>
#include <gtest/gtest.h>

namespace {

QCoro::Task<QString> someLogs() {
    co_return QString("===== 运行日志 =====\n").append(QString("[启动] 完成\n").repeated(90));
}

// What the operator sees before is what the support gets, once, however often its answer is lost.
TEST(FeedbackPage, AQuestionArrivesOnceAndIsAnswered) {
    MakerServer server;
    qputenv("BOOTH_SERVER", server.address().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // never the developer's own keyring
    const QTemporaryDir folder;
    StoreBooth booth(server, folder.path());
    LocaleService locale(booth.preferences, AppPaths::shipped("lib/l10n"));
    async::wait(locale.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
    AppModeHolder mode;
    Navigator navigator(mode);
    FeedbackModel model(booth.account, booth.api, locale, navigator, someLogs);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "Cloud/feedback/FeedbackPage", model, {1015, 1500}));
    const auto type = [&](const QString &field, const QString &text) {
        ASSERT_TRUE(page::click(view, field + "Input"));
        // Chinese letters have no key code, so each one goes out as an unknown key that carries
        // its text.
        for (const QChar letter : text)
            QTest::sendKeyEvent(QTest::Click, &view, Qt::Key_unknown, letter, {});
    };

    // The fields are still empty, so this click has to bring the message about an incomplete
    // question.
    ASSERT_TRUE(page::click(view, "supportSend"));
    EXPECT_EQ(model.message(), locale.text("support_incomplete"));
    type("supportTitle", "预览停止");
    type("supportDescription", "拍完第三张以后，画面不动了。");
    ASSERT_TRUE(page::click(view, "supportLogs"));
    ASSERT_TRUE(waitFor([&] { return model.areLogsAttached() && !model.isListLoading(); }));
    ASSERT_TRUE(page::click(view, "supportPreview"));
    EXPECT_TRUE(page::savePicture(view, "support_logs"));
    ASSERT_TRUE(page::click(view, "readingClose"));
    // Kept before sending, because the model has dropped its logs by the time the server's copy is
    // compared with them.
    const QString seen = model.logs();

    server.fault("/api/store/support", "lost", 9); // Qt may ask again
    ASSERT_TRUE(page::click(view, "supportSend"));
    ASSERT_TRUE(waitFor([&] { return model.isUnanswered() && !model.isBusy(); }));
    EXPECT_TRUE(page::savePicture(view, "support_unanswered"));
    server.heal();
    ASSERT_TRUE(page::click(view, "supportSend"));
    // If the repeated question counted as a new one, the total would be 2 and this wait would
    // fail.
    ASSERT_TRUE(waitFor([&] { return model.total() == 1 && !model.isListLoading(); }));
    EXPECT_FALSE(model.isUnanswered() || model.areLogsAttached());

    const QString id = model.rows().value(0).toMap()["id"].toString();
    EXPECT_EQ(model.message(), locale.text("support_sent", {{"id", id}}));
    const QJsonObject arrived = server.call({"feedback", id}).toObject();
    EXPECT_EQ(arrived["logs"].toString(), seen);
    EXPECT_EQ(arrived["title"].toString(), "预览停止");

    server.call({"reply", id, "请更新相机固件。"});
    ASSERT_TRUE(page::click(view, "supportRefresh"));
    ASSERT_TRUE(waitFor([&] { return model.rows().value(0).toMap()["answered"].toBool(); }));
    EXPECT_TRUE(page::savePicture(view, "support"));
    ASSERT_TRUE(page::click(view, "supportRow-0"));
    ASSERT_TRUE(page::placeOf(view, "supportReply"));
    EXPECT_TRUE(page::savePicture(view, "support_answer"));
    ASSERT_TRUE(page::click(view, "readingClose"));

    // The list goes with the account: after signing out the total is 0 and the page shows the
    // sign-in.
    async::wait(booth.account.signOut());
    EXPECT_EQ(model.total(), 0);
    EXPECT_TRUE(page::placeOf(view, "supportSignIn"));
    EXPECT_TRUE(page::savePicture(view, "support_signed_out"));
}

} // namespace
