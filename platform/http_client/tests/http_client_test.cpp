/*
 * Runs the client against a local server that can be told to misbehave, and checks what comes
 * back: an answer, or a problem with a certain code. The server is shared by the whole suite and
 * healed after each test, while each test has a client of its own. Calls are awaited with
 * async::wait, and progress and lines arrive through the event loop of the test's thread.
 */
#include "platform/http_client/http_client.h"

#include "base/wait.h"
#include "testing/maker_server.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

class HttpClientTest : public testing::Test {
protected:
    static void SetUpTestSuite() { server_ = std::make_unique<MakerServer>(); }
    static void TearDownTestSuite() { server_.reset(); }
    void TearDown() override { server_->heal(); }

    // The limit is far above the default of 10 s, so that a slow machine doesn't turn another
    // result into a timeout.
    HttpRequest to(const QString &path) { return {.address = server_->address() + path, .limit = 30s}; }

    // The code of the problem, or "" for an answer.
    template <class T>
    QString codeOf(QCoro::Task<T> call) {
        try {
            async::wait(std::move(call));
            return {};
        } catch (const Problem &problem) {
            return problem.code();
        }
    }

    static inline std::unique_ptr<MakerServer> server_;
    // Made after SetUpTestSuite, so server_ is there to name its authority.
    HttpClient client_{server_->authority()};
};

TEST_F(HttpClientTest, TellsWholeAnswersFromAllElse) {
    const HttpAnswer refusal = async::wait(client_.send(to("/api/store/me")));
    EXPECT_EQ(refusal.status, 401);
    EXPECT_EQ(refusal.header("content-type"), "application/json; charset=utf-8");
    EXPECT_TRUE(refusal.body.contains("error"));

    // Even a server's failure is an answer as long as it arrives whole.
    for (const char *status : {"400", "409", "500", "503"}) {
        server_->fault("/", status);
        EXPECT_EQ(async::wait(client_.send(to("/"))).status, atoi(status));
    }

    // Each case leaves one possible cause: with a limit of 0 only the silence can run out, and
    // with 30 s the silence of 500 ms comes long before. The case of 404 shows that mostBytes also
    // holds for the body of a refusal.
    const struct {
        const char *fault;
        HttpRequest request;
        const char *code;
    } cases[] = {
        {"silence", {.limit = 200ms}, HttpClient::timedOut},
        {"silence", {.limit = 0ms, .silence = 200ms}, HttpClient::timedOut},
        {"half", {.limit = 30s, .silence = 500ms}, HttpClient::timedOut},
        {"cut", {.limit = 30s}, HttpClient::unreachable},
        {"404", {.limit = 30s, .mostBytes = 3}, HttpClient::tooLarge},
    };
    for (const auto &[fault, request, code] : cases) {
        server_->fault("/", fault);
        HttpRequest sent = request;
        sent.address = server_->address() + "/test/bytes?count=100000";
        EXPECT_EQ(codeOf(client_.send(sent)), code) << fault;
        // Heals at once, so that the next case meets only its own fault.
        server_->heal();
    }
    // Nothing is expected to listen on port 1, so no status ever arrives.
    EXPECT_EQ(codeOf(client_.send({.address = QUrl("https://127.0.0.1:1")})), HttpClient::unreachable);
}

TEST_F(HttpClientTest, GivesNothingToStrangers) {
    HttpClient careful; // trusts the system's authorities, which don't know this server
    HttpRequest request = to("/api/store/me");
    request.headers = {{"Authorization", "Bearer secret"}};
    EXPECT_EQ(codeOf(careful.send(request)), HttpClient::untrusted);

    server_->fault("/api/store/me", "redirect", 1, server_->address() + "/elsewhere");
    // This client trusts the server, so the request gets through and the redirect itself comes
    // back. The empty list of requests below proves that the secret header wasn't carried on to
    // the new address.
    const HttpAnswer answer = async::wait(client_.send(request));
    EXPECT_EQ(answer.status, 307);
    EXPECT_EQ(answer.header("Location"), server_->address().toUtf8() + "/elsewhere");
    EXPECT_TRUE(server_->requests("/elsewhere").isEmpty());
}

TEST_F(HttpClientTest, KeepsLongBodiesOnTheDiskOrNothingOfThem) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("package");
    HttpRequest request = to("/test/bytes?count=20000000");
    // Exactly the size of the body: the bound itself is still allowed. Further down, one byte less
    // is too little.
    request.mostBytes = 20'000'000;
    qint64 progress = 0;
    const HttpAnswer answer = async::wait(client_.download(request, path, [&](qint64 size) { progress = size; }));
    EXPECT_EQ(answer.status, 200);
    EXPECT_TRUE(answer.body.isEmpty());
    EXPECT_EQ(QFile(path).size(), 20'000'000);
    EXPECT_GT(progress, 0);

    server_->fault("/test", "cut");
    // The file of the first download is still at this path, so its absence afterwards shows that a
    // failed download leaves nothing there.
    EXPECT_EQ(codeOf(client_.download(request, path)), HttpClient::unreachable);
    EXPECT_FALSE(QFile::exists(path));
    request.mostBytes = 19'999'999;
    EXPECT_EQ(codeOf(client_.download(request, path)), HttpClient::tooLarge);
    EXPECT_FALSE(QFile::exists(path));
    // The folder doesn't exist, so opening the file fails at the first piece, and that problem
    // comes through with its own code.
    EXPECT_EQ(codeOf(client_.download(request, "/nowhere/package")), "disk");
}

// Ten streams are open, four more than Qt has connections for.
TEST_F(HttpClientTest, HearsStreamsWhileOthersCall) {
    std::vector<QCoro::Task<HttpAnswer>> streams;
    std::stop_source stop;
    QList<QByteArray> lines;
    HttpRequest request = to("/test/stream");
    // 0 switches the limit off, as a stream has no set end.
    request.limit = {};
    request.stop = stop.get_token();
    for (int stream = 0; stream < 10; ++stream)
        streams.push_back(client_.listen(request, [&](const QByteArray &line) { lines << line; }));
    // Lines are posted to this thread, so they are heard only while its events are processed.
    while (lines.size() < 12)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(lines.first(), "data: 1");
    // Goes through the lane for short calls, so it is answered although the streams hold all the
    // connections of theirs.
    EXPECT_EQ(async::wait(client_.send(to("/api/store/me"))).status, 401);

    stop.request_stop();
    // Holds for the streams still waiting for a connection as well as for those that were being
    // heard.
    for (auto &stream : streams)
        EXPECT_EQ(codeOf(std::move(stream)), HttpClient::stopped);
    client_.close();
    // The token is already stopped when this exchange is made, so the call ends without an answer.
    EXPECT_EQ(codeOf(client_.send(to("/api/store/me"))), HttpClient::stopped);
}

TEST_F(HttpClientTest, SendsAFileFromTheDisk) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("photo.jpg");
    // The file isn't there yet, so the call fails before any request is made.
    EXPECT_EQ(codeOf(client_.upload(to("/photo"), path)), "disk");
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray(3'000'000, 'x'));
    file.close();

    HttpRequest request = to("/photo");
    request.method = "PUT";
    qint64 sent = 0;
    async::wait(client_.upload(request, path, [&sent](qint64 bytes) { sent = bytes; }));
    // The answer may overtake the last report of progress; this delivers what is still queued
    // before `sent` is checked.
    QCoreApplication::processEvents();
    EXPECT_EQ(sent, 3'000'000);
    EXPECT_EQ(server_->requests("/photo").last()["body"].toString().size(), 3'000'000);
}

} // namespace
