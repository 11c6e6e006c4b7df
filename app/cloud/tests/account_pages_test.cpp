#include "base/wait.h"
#include "cloud/account_model.h"
#include "cloud/entry_model.h"
#include "platform/app_paths/app_paths.h"
#include "testing/maker_server.h"
#include "testing/page.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

class AccountPagesTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        server_ = std::make_unique<MakerServer>();
        qputenv("BOOTH_SERVER", server_->address().toUtf8());
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // never the developer's own keyring
    }
    static void TearDownTestSuite() { server_.reset(); }

    AccountPagesTest() {
        async::wait(config_.load());
        async::wait(locale_.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
    }
    ~AccountPagesTest() override {
        http_.close();
        EXPECT_TRUE(async::finishAll(30s));
    }

    void type(const QString &field, const QString &text) {
        ASSERT_TRUE(page::click(view_, field + "Input"));
        QTest::keyClick(&view_, Qt::Key_A, Qt::ControlModifier);
        for (const QChar letter : text)
            QTest::sendKeyEvent(QTest::Click, &view_, Qt::Key_unknown, letter, {});
    }
    template <class Model>
    Model &keep(std::unique_ptr<Model> model) {
        Model &kept = *model;
        model_ = std::move(model);
        return kept;
    }
    bool waitFor(const std::function<bool()> &condition) { return QTest::qWaitFor(condition, 60'000); }

    static inline std::unique_ptr<MakerServer> server_;
    QTemporaryDir folder_;
    PreferencesStore preferences_{folder_.filePath("preferences.sqlite")};
    AppConfig config_{preferences_};
    LocaleService locale_{preferences_, AppPaths::shipped("lib/l10n")};
    AppModeHolder mode_;
    Navigator navigator_{mode_};
    NoticeService notices_;
    SecureStore secrets_;
    HttpClient http_{server_->authority()};
    VendorApi api_{http_, config_};
    AccountService account_{api_, secrets_, preferences_};
    MachineService machine_{
        api_, account_, secrets_, config_, preferences_, [] {
            return QJsonObject{{"eventCount", 0}, {"scheduleData", QJsonArray()}, {"equipment", QJsonArray()}};
        }};
    const LoginModel::Services services_{account_, machine_, locale_};
    std::unique_ptr<QObject> model_;
    QQuickView view_; // dies before its model
};

TEST_F(AccountPagesTest, ANewBoothOpensWhenSomebodySignsIn) {
    EntryModel &entry = keep(std::make_unique<EntryModel>(services_));
    ASSERT_TRUE(page::open(view_, "Cloud/EntryPage", entry, {1280, 800}));
    entry.load();
    ASSERT_TRUE(waitFor([&] { return entry.state() == EntryModel::SignIn; }));
    EXPECT_TRUE(page::savePicture(view_, "entry"));

    type("loginPhone", "138");
    type("loginPassword", "secret");
    ASSERT_TRUE(page::click(view_, "loginSubmit"));
    EXPECT_EQ(entry.login()->problem(), locale_.text("login_wrong_password"));
    type("loginPhone", server_->phone());
    ASSERT_TRUE(page::click(view_, "loginSubmit"));
    EXPECT_TRUE(waitFor([&] { return entry.login()->problem() == "手机号或密码不正确"; }));
    EXPECT_TRUE(page::savePicture(view_, "entry_refused"));

    ASSERT_TRUE(page::click(view_, "loginNew"));
    ASSERT_TRUE(page::click(view_, "loginSendCode"));
    ASSERT_TRUE(waitFor([&] { return entry.login()->codePause() > 0; }));
    EXPECT_TRUE(page::savePicture(view_, "entry_new_account"));
    ASSERT_TRUE(page::click(view_, "read-agreement"));
    ASSERT_TRUE(page::click(view_, "documentClose"));
    ASSERT_TRUE(page::click(view_, "loginKnown"));

    type("loginPassword", server_->password());
    QTest::keyClick(&view_, Qt::Key_Return);
    EXPECT_TRUE(waitFor([&] { return entry.state() == EntryModel::Open; }));
    EXPECT_TRUE(waitFor([&] { return api_.isCloudReady(); }));
}

TEST_F(AccountPagesTest, TheAccountPageTellsWhichStoreIsSignedIn) {
    AccountModel &model = keep(std::make_unique<AccountModel>(services_, api_, notices_, navigator_));
    ASSERT_TRUE(page::open(view_, "Cloud/AccountCentrePage", model, {1280, 800}));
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
    EXPECT_TRUE(account_.isSetUp());
}

} // namespace
