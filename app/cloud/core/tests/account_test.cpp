/*
 * Tests signing in, the machine's standing with the server and where secrets are kept, with booths
 * that talk to a test server. Every booth of a test uses the same temporary folder, so letting one
 * go and calling start() again plays a restart. Between the two, tests close the keyring, spoil
 * files or stop the server, and then look at what the next booth still knows. Faults must be set
 * before the request they are meant for.
 */
#include "base/files.h"
#include "cloud/core/style_requests.h"
#include "cloud/core/tests/booth.h"
#include "testing/keyring.h"

#include <QDirIterator>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// Global because Qt takes a plain function as message handler, and a lambda that becomes one can't
// capture anything.
QString logged;

class AccountTest : public testing::Test {
protected:
    // server_ is a member and so is ready before this body runs; a booth made later finds its
    // address in the environment.
    AccountTest() { qputenv("BOOTH_SERVER", server_.address().toUtf8()); }
    ~AccountTest() override { qunsetenv("BOOTH_SERVER"); }

    std::unique_ptr<Booth> start() { return std::make_unique<Booth>(server_, folder_.path()); }
    void signIn(Booth &booth) { async::wait(booth.account.signIn(server_.phone(), Secret(server_.password()))); }

    // Gives the operator's text of a Problem, or an empty string if the work succeeds. Other
    // exceptions pass through and fail the test.
    template <class T>
    QString textOf(QCoro::Task<T> work) {
        try {
            async::wait(std::move(work));
            return {};
        } catch (const Problem &problem) {
            return problem.text();
        }
    }

    // Neither the log nor a file of the booth has it.
    void expectHidden(const Secret &secret) {
        // A key that is missing from the keyring arrives here as an empty secret. This check names
        // that cause, since every text contains an empty string.
        EXPECT_GE(secret.reveal().size(), 8);
        EXPECT_FALSE(logged.contains(secret.reveal()));
        QDirIterator files(folder_.path(), QDir::Files, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            QFile file(files.next());
            // ASSERT leaves only this helper, so the test itself goes on with its next secret.
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            EXPECT_FALSE(file.readAll().contains(secret.reveal().toUtf8())) << file.fileName().toStdString();
        }
    }

    MakerServer server_;
    QTemporaryDir folder_;
};

TEST_F(AccountTest, ABoothStaysSignedInAndKnown) {
    {
        const auto booth = start();
        async::wait(booth->machine.heartbeat()); // before anybody has an account
        EXPECT_FALSE(booth->api.isCloudReady());
        async::wait(booth->account.load());
        EXPECT_FALSE(booth->account.isSetUp());

        EXPECT_EQ(textOf(booth->account.signIn(server_.phone(), Secret("wrong"))), "手机号或密码不正确");
        signIn(*booth);
        EXPECT_TRUE(booth->account.isSetUp());
        EXPECT_EQ(booth->account.storeName(), "晴岚测试门店");
        // The spy must exist before the heartbeat, or it would miss the signal.
        const QSignalSpy ready(&booth->machine, &MachineService::cloudReady);
        async::wait(booth->machine.heartbeat());
        EXPECT_EQ(ready.size(), 1);
        EXPECT_TRUE(booth->api.isCloudReady());
        EXPECT_EQ(booth->config.settings().vendorStoreId, booth->account.storeId());
    }

    // Without the net, and its settings were lost: the keyring still opens it.
    server_.stop();
    for (const char *file : {"preferences.sqlite", "signed_in"})
        QFile::remove(folder_.filePath(file));
    {
        const auto booth = start();
        async::wait(booth->account.load());
        EXPECT_TRUE(booth->account.isSetUp());
        EXPECT_TRUE(booth->account.isSignedIn());
        // Being unable to reach the server is no word from it, so the failed refresh must leave
        // the booth signed in. Further down, the server's own refusal does end the session.
        EXPECT_EQ(textOf(booth->account.refresh()), "无法连接会员服务器，请检查网络及后台地址后重试");
        EXPECT_TRUE(booth->account.isSignedIn());
    }
    server_.start();
    const auto booth = start();
    async::wait(booth->machine.heartbeat());
    EXPECT_TRUE(booth->api.isCloudReady());

    // The server signs the account out: the booth stays open.
    const QSignalSpy told(&booth->account, &AccountService::signedOutByServer);
    // The booth hears of this only with its next refresh. That ends the session, but neither the
    // set-up nor the machine's access to the cloud, which the last checks keep apart.
    server_.call({"sign-out", server_.phone()});
    EXPECT_EQ(textOf(booth->account.refresh()), "登录已失效，请重新登录");
    EXPECT_EQ(told.size(), 1);
    EXPECT_FALSE(booth->account.isSignedIn());
    EXPECT_TRUE(booth->account.isSetUp());
    EXPECT_TRUE(booth->api.isCloudReady());
}

// Nobody could sign in anew without the net.
TEST_F(AccountTest, ABoothStaysOpenWithoutSettingsAndSession) {
    {
        const auto booth = start();
        signIn(*booth);
        async::wait(booth->account.signOut());
    }
    // 5000 times "x" is no SQLite database, so the preferences can't be read. The session is gone
    // too, since the booth signed out before; being set up has to survive both.
    replaceFile(folder_.filePath("preferences.sqlite"), QByteArray(5000, 'x'));
    const auto booth = start();
    async::wait(booth->account.load());
    EXPECT_FALSE(booth->preferences.damagedFile().isEmpty());
    EXPECT_TRUE(booth->account.isSetUp());
}

TEST_F(AccountTest, SecretsLieInTheKeyringOnly) {
    // The handler that was there before is returned here and put back once the booth's work is
    // done, so the checks run with normal logging.
    const auto before = qInstallMessageHandler(
        [](QtMsgType, const QMessageLogContext &, const QString &line) { logged += line + "\n"; });
    const auto booth = start();
    const QString base = server_.address();
    server_.fault("/api/machines", "403"); // what went wrong is logged
    async::wait(booth->machine.heartbeat());
    signIn(*booth);
    async::wait(booth->machine.heartbeat());
    const QByteArray photo = readFile("/usr/share/doc/libdlib19.1/examples/faces/2008_001322.jpg");
    StyleRequests ai(booth->api, booth->http);
    server_.call({"ai-sketch", "12"});
    server_.fault("/api/ai/stylize", "login-page");
    // The first picture meets the fault and comes back empty, the second succeeds. Both ways
    // handle the photo, and neither may write it to the log.
    for (const bool isPainted : {false, true})
        EXPECT_EQ(!async::wait(ai.stylize(photo, "charcoal_sketch")).isEmpty(), isPainted);
    qInstallMessageHandler(before);

    // These two lines show that the failures did reach the log. With an empty log, the searches
    // for secrets would prove nothing about it.
    EXPECT_TRUE(logged.contains("设备同步未完成 HTTP 403"));
    EXPECT_TRUE(logged.contains("AI 风格化失败"));
    // Logs might hold the photo as base64, so a piece of that is searched for. It is 40 characters
    // long and starts at byte 750 of the photo, since four characters stand for three bytes.
    expectHidden(Secret(QString::fromLatin1(photo.toBase64().mid(1000, 40))));
    expectHidden(Secret(server_.password()));
    for (const QString &key : {"cfg.vendorDeviceSecret@" + base, "cfg.vendorMachineToken@" + base})
        expectHidden(async::wait(booth->secrets.read(key)).value_or(Secret()));
    const Secret session = async::wait(booth->secrets.read("account.session.v1")).value_or(Secret());
    // The session is kept as JSON. Its token is searched for alone, because a leaked token would
    // hardly stand in exactly the same JSON.
    expectHidden(Secret(QJsonDocument::fromJson(session.reveal().toUtf8())["token"].toString()));
}

TEST_F(AccountTest, ASessionThatAnEarlierReleaseKeptAmongTheSettingsMoves) {
    const Secret token("an-old-token");
    {
        const auto booth = start();
        const QJsonObject session{
            {"base", server_.address()}, {"token", token.reveal()}, {"store", QJsonObject{{"storeId", "store-1"}}}};
        // Puts the session where the older release had it. The server never issued this token, and
        // "store-1" stands only in this text, so finding it later shows that the text was read.
        async::wait(booth->preferences.writeText("account.session.v1", QJsonDocument(session).toJson()));
    }
    const auto booth = start();
    async::wait(booth->account.load());
    EXPECT_EQ(booth->account.storeId(), "store-1");
    // Moving means both: the settings no longer have the session, and the keyring does.
    EXPECT_FALSE(booth->preferences.contains("account.session.v1"));
    EXPECT_FALSE(async::wait(booth->secrets.read("account.session.v1")).value_or(Secret()).isEmpty());
}

// The booth opens its keyring by itself only if that has no password, so it may close again at any time.
TEST_F(AccountTest, ASignOutLastsWhateverTheKeyringSays) {
    // Runs once without and once with a new sign-in after the sign-out. The first must not bring
    // the old session back; the second must not lose the new session to the removal that the
    // closed keyring held up.
    for (const bool comesBack : {false, true}) {
        {
            const auto booth = start();
            signIn(*booth);
            ASSERT_TRUE(keyring::close());
            async::wait(booth->account.signOut());
            ASSERT_TRUE(keyring::open());
            if (comesBack) signIn(*booth);
        }
        const auto booth = start();
        async::wait(booth->account.load());
        // Lets work that runs in the background end first, for a minute at most, so that the
        // keyring is read in its final state.
        EXPECT_TRUE(async::finishAll(std::chrono::minutes(1)));
        EXPECT_EQ(booth->account.isSignedIn(), comesBack);
        EXPECT_EQ(!async::wait(booth->secrets.read("account.session.v1")).value_or(Secret()).isEmpty(), comesBack);
    }
}

TEST_F(AccountTest, FindsItsSessionAndKeysAlsoInAKeyringThatOpensLate) {
    {
        const auto booth = start();
        signIn(*booth);
        async::wait(booth->machine.heartbeat());
    }
    ASSERT_TRUE(keyring::close());
    const auto booth = start();
    async::wait(booth->machine.heartbeat());
    // Both must be false: with the keyring closed, neither the session nor the machine's keys can
    // be read.
    EXPECT_FALSE(booth->account.isSignedIn() || booth->api.isCloudReady());
    ASSERT_TRUE(keyring::open());
    // Nobody signs in again here. The refresh has to find the session and the heartbeat the keys,
    // in a booth that started without them.
    async::wait(booth->account.refresh());
    async::wait(booth->machine.heartbeat());
    EXPECT_TRUE(booth->account.isSignedIn() && booth->api.isCloudReady());
}

// Who has lost its secret could be anybody, until its store's people sign in on it.
TEST_F(AccountTest, AStrangerDoesNotGetAnothersPlace) {
    {
        const auto booth = start();
        signIn(*booth);
        async::wait(booth->machine.heartbeat());
        // Removes the machine's secrets but not its settings, so the next booth names itself as
        // before and can't prove it.
        for (const char *key : {"cfg.vendorDeviceSecret@", "cfg.vendorMachineToken@"})
            async::wait(booth->secrets.remove(key + server_.address()));
        async::wait(booth->account.signOut());
    }
    const auto booth = start(); // with the same id
    async::wait(booth->machine.heartbeat());
    // The heartbeat itself doesn't throw; the booth just stays without the cloud until the sign-in
    // below vouches for it.
    EXPECT_FALSE(booth->api.isCloudReady());
    signIn(*booth);
    async::wait(booth->machine.heartbeat());
    EXPECT_TRUE(booth->api.isCloudReady());
}

TEST_F(AccountTest, TheServerNamesWhatIsWrongWithARequest) {
    const auto booth = start();
    const auto ask = [&](const QJsonObject &body) {
        return textOf(booth->api.askWith({}, {.method = "POST", .path = "/api/store/login", .body = body}));
    };
    EXPECT_EQ(ask({{"phone", "13800138000"}}), "缺少字段 password");
    // This body lacks the password as well, but the wrong type of the phone is what gets named.
    EXPECT_EQ(ask({{"phone", 138}}), "字段 phone 类型不符 (文字)");
}

// What counts as signed in, and what the operator reads.
TEST_F(AccountTest, OnlyTheServersOwnWordSignsIn) {
    const auto booth = start();
    const struct {
        const char *fault, *text;
    } cases[] = {
        {"login-page", "会员服务器返回格式异常"},
        {"redirect", "会员服务器返回格式异常"},
        {"cut", "无法连接会员服务器，请检查网络及后台地址后重试"},
        {"lost", "无法连接会员服务器，请检查网络及后台地址后重试"},
        {"503", "status 503"},
    };
    // The first two faults bring an answer that isn't the server's JSON, the next two break the
    // connection, and the last is a plain error status. None may leave the booth signed in or set
    // up.
    for (const auto &[fault, text] : cases) {
        server_.fault("/api/store/login", fault, 9, server_.address() + "/elsewhere"); // Qt may ask again
        EXPECT_EQ(textOf(booth->account.signIn(server_.phone(), Secret(server_.password()))), text) << fault;
        EXPECT_FALSE(booth->account.isSignedIn() || booth->account.isSetUp()) << fault;
        // Takes away what is left of the nine faults, or they would hit the next case.
        server_.heal();
    }
    // The redirect pointed here. No request may have followed it, since a sign-in carries the
    // password.
    EXPECT_TRUE(server_.requests("/elsewhere").isEmpty());

    // A new store, with a code from the SMS.
    const QString phone = "13900000001";
    EXPECT_EQ(async::wait(booth->account.requestCode(phone)), 60);
    // A wrong code is refused first; the real one is then taken from the test server, as a phone
    // would show it.
    EXPECT_EQ(textOf(booth->account.signUp(phone, Secret("123456"), "花好月圆", "x")), "验证码不正确");
    const QString code = server_.call({"sms-code", phone}).toString();
    // The spaces around the phone number and the store's name are deliberate: the sign-up has to
    // work with them, and the name must come back without its own.
    async::wait(booth->account.signUp(" " + phone, Secret("123456"), "花好月圆 ", code));
    EXPECT_EQ(booth->account.storeName(), "花好月圆");
}

} // namespace
