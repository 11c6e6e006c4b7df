/*
 * Drives the sign-in and account pages with mouse and keys against a test server that the suite's
 * tests share. Each test gets a booth, a folder and a view of its own, puts its model on the page
 * and then waits for the state that the server's answers lead to. Pictures of the pages are saved
 * on the way.
 */
#include "cloud/account/account_model.h"
#include "cloud/account/entry_model.h"
#include "cloud/core/tests/booth.h"
#include "platform/app_paths/app_paths.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

class AccountPagesTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        server_ = std::make_unique<MakerServer>();
        // Set before a fixture makes its Booth, since the suite is set up before its first test is
        // constructed.
        qputenv("BOOTH_SERVER", server_->address().toUtf8());
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // never the developer's own keyring
    }
    static void TearDownTestSuite() { server_.reset(); }

    AccountPagesTest() { async::wait(locale_.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN"))); }
    ~AccountPagesTest() override { booth_.end(); }

    // Selecting all makes the first letter replace what the field held, as when 138 gives way to
    // the full phone number. The letters go in as text with an unknown key, so no key code has to
    // be found for them.
    void type(const QString &field, const QString &text) {
        ASSERT_TRUE(page::click(view_, field + "Input"));
        QTest::keyClick(&view_, Qt::Key_A, Qt::ControlModifier);
        for (const QChar letter : text)
            QTest::sendKeyEvent(QTest::Click, &view_, Qt::Key_unknown, letter, {});
    }
    // The fixture owns the model as a plain QObject, while the test goes on with its real type.
    // The reference holds until the fixture dies or another model is kept.
    template <class Model>
    Model &keep(std::unique_ptr<Model> model) {
        Model &kept = *model;
        model_ = std::move(model);
        return kept;
    }

    static inline std::unique_ptr<MakerServer> server_;
    QTemporaryDir folder_;
    Booth booth_{*server_, folder_.path()};
    // The order of the members counts: locale_ needs the booth's preferences, and services_
    // further down refers to both.
    LocaleService locale_{booth_.preferences, AppPaths::shipped("lib/l10n")};
    AppModeHolder mode_;
    Navigator navigator_{mode_};
    NoticeService notices_;
    const LoginModel::Services services_{booth_.account, booth_.machine, locale_};
    std::unique_ptr<QObject> model_;
    QQuickView view_; // dies before its model
};

TEST_F(AccountPagesTest, ANewBoothOpensWhenSomebodySignsIn) {
    EntryModel &entry = keep(std::make_unique<EntryModel>(services_));
    ASSERT_TRUE(page::open(view_, "Cloud/account/EntryPage", entry, {1280, 800}));
    entry.load();
    ASSERT_TRUE(waitFor([&] { return entry.state() == EntryModel::SignIn; }));
    EXPECT_TRUE(page::savePicture(view_, "entry"));

    type("loginPhone", "138");
    type("loginPassword", "secret");
    ASSERT_TRUE(page::click(view_, "loginSubmit"));
    // Checked without waiting, so the refusal of 138 must be there as soon as the click returns;
    // the full number below takes a wait for the server's answer.
    EXPECT_EQ(entry.login()->problem(), locale_.text("login_wrong_password"));
    type("loginPhone", server_->phone());
    ASSERT_TRUE(page::click(view_, "loginSubmit"));
    EXPECT_TRUE(waitFor([&] { return entry.login()->problem() == "手机号或密码不正确"; }));
    EXPECT_TRUE(page::savePicture(view_, "entry_refused"));

    ASSERT_TRUE(page::click(view_, "loginNew"));
    ASSERT_TRUE(page::click(view_, "loginSendCode"));
    ASSERT_TRUE(waitFor([&] { return entry.login()->codePause() > 0; }));
    server_->fault("/api/store/register", "lost"); // the account may be there all the same
    entry.login()->submit({{"phone", server_->phone()},
                           {"password", "secret"},
                           {"name", "花好月圆"},
                           {"code", "123456"},
                           {"agreed", true}});
    EXPECT_TRUE(waitFor([&] { return entry.login()->problem() == locale_.text("login_maybe_made"); }));
    EXPECT_TRUE(page::savePicture(view_, "entry_new_account"));
    ASSERT_TRUE(page::click(view_, "read-agreement"));
    ASSERT_TRUE(page::click(view_, "documentClose"));
    ASSERT_TRUE(page::click(view_, "loginKnown"));

    // Only the password is typed again: the phone number has to have survived the way through the
    // form for a new account.
    type("loginPassword", server_->password());
    QTest::keyClick(&view_, Qt::Key_Return);
    EXPECT_TRUE(waitFor([&] { return entry.state() == EntryModel::Open; }));
    EXPECT_TRUE(waitFor([&] { return booth_.api.isCloudReady(); }));
}

TEST_F(AccountPagesTest, TheAccountPageTellsWhichStoreIsSignedIn) {
    AccountModel &model = keep(std::make_unique<AccountModel>(services_, booth_.api, notices_, navigator_));
    ASSERT_TRUE(page::open(view_, "Cloud/account/AccountCentrePage", model, {1280, 800}));
    EXPECT_TRUE(page::savePicture(view_, "account_nobody"));
    ASSERT_TRUE(page::click(view_, "accountSignIn"));
    type("loginPhone", server_->phone());
    type("loginPassword", server_->password());
    EXPECT_TRUE(page::savePicture(view_, "account_login"));
    ASSERT_TRUE(page::click(view_, "loginSubmit"));
    ASSERT_TRUE(waitFor([&] { return model.storeName() == "晴岚测试门店"; }));
    EXPECT_TRUE(waitFor([&] { return !model.machineId().isEmpty(); }));
    EXPECT_TRUE(page::savePicture(view_, "account"));

    ASSERT_TRUE(page::click(view_, "accountSignOut"));
    ASSERT_TRUE(page::click(view_, "dialogConfirm"));
    EXPECT_TRUE(waitFor([&] { return !model.isSignedIn(); }));
    // Signing out must not turn the booth back into one that was never set up.
    EXPECT_TRUE(booth_.account.isSetUp());
}

} // namespace
