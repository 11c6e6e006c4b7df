/*
 * Checks the range parser by a table and the server over real sockets on this machine. get() opens
 * a line, sends one request that asks for closing and gathers what comes until the server closes
 * it; talk() can also stop at a given ending, for lines that stay open. The server tests cover the
 * kinds of answers, places won back from idle guests, and a shutdown amid unreadable requests.
 */
#include "platform/http_server/http_server.h"

#include "base/problem.h"
#include "platform/http_server/byte_range.h"

#include <QDeadlineTimer>
#include <QProcess>
#include <QTcpSocket>

namespace {

constexpr int patience = 30'000;

// What comes back until the server closes the line, or `end` has come.
QByteArray talk(QTcpSocket &line, const QByteArray &words, const QByteArray &end = {}) {
    line.write(words);
    QByteArray answer;
    while (end.isEmpty() || !answer.contains(end)) {
        // A closed line or a silence of `patience` ends the wait, and what has come so far is
        // returned, possibly nothing.
        if (line.bytesAvailable() == 0 && !line.waitForReadyRead(patience)) break;
        answer += line.readAll();
    }
    return answer;
}

std::unique_ptr<QTcpSocket> connectTo(const HttpServer &server, int door = 0) {
    auto line = std::make_unique<QTcpSocket>();
    line->connectToHost(QHostAddress::LocalHost, server.port(door));
    EXPECT_TRUE(line->waitForConnected(patience));
    return line;
}

QByteArray get(const HttpServer &server, const QByteArray &path, const QByteArray &headers = {}, int door = 0) {
    return talk(*connectTo(server, door),
                "GET " + path + " HTTP/1.1\r\nHost: a\r\nConnection: close\r\n" + headers + "\r\n");
}

QByteArray bodyOf(const QByteArray &answer) { return answer.mid(answer.indexOf("\r\n\r\n") + 4); }

// Port 0 takes any free one, so that tests running side by side don't collide.
const HttpServer::Door anyPort{0, true};

// Puts into the body what the server made of the request, so that path, address and door can be
// compared in one go.
WebAnswer echo(const WebRequest &request) {
    return {.body = request.path + " from " + request.client.toUtf8() + " by " + QByteArray::number(request.door)};
}

} // namespace

TEST(ByteRange, FollowsWhatPlayersAskFor) {
    struct Case {
        const char *header;
        std::optional<ByteRange> range; // of 100 bytes
    };
    // "bytes=0x1-5" fails on its digits and the row of nines doesn't fit 64 bits, so both get the
    // whole file. "bytes=-0" and "bytes=100-" can be read but name none of the bytes 0 to 99, so
    // they get nothing.
    const Case cases[] = {
        {"", ByteRange{0, 100}},
        {"bytes=0-1", ByteRange{0, 2}},
        {"bytes=90-", ByteRange{90, 10}},
        {"bytes=90-500", ByteRange{90, 10}},
        {"bytes=-10", ByteRange{90, 10}},
        {"bytes=-500", ByteRange{0, 100}},
        {"bytes=100-", std::nullopt},
        {"bytes=-0", std::nullopt},
        {"bytes=0-1,5-6", ByteRange{0, 100}},
        {"bytes=5-4", ByteRange{0, 100}},
        {"bytes=-", ByteRange{0, 100}},
        {"bytes=0x1-5", ByteRange{0, 100}},
        {"bytes=99999999999999999999-", ByteRange{0, 100}},
        {"lines=1-2", ByteRange{0, 100}},
    };
    for (const Case &each : cases)
        EXPECT_EQ(byteRange(each.header, 100), each.range) << each.header;
    EXPECT_EQ(byteRange("", 0), ByteRange()) << "an empty file is whole";
}

TEST(HttpServer, AnswersPagesFilesAndStreams) {
    QTemporaryDir folder;
    QFile film(folder.filePath("film"));
    ASSERT_TRUE(film.open(QIODevice::WriteOnly));
    film.write("0123456789");
    film.close();
    QFile::link(film.fileName(), folder.filePath("link"));
    const QByteArray page = QByteArray("a wedding ").repeated(1000);
    const auto answer = [&](const WebRequest &request) -> WebAnswer {
        if (request.path == "/page") return {.body = page, .packed = gzip(page)};
        if (request.path == "/film" || request.path == "/link" || request.path == "/")
            return {.headers = {{"Content-Type", "video/mp4"}}, .file = folder.path() + request.path};
        if (request.path == "/stream") {
            // Shared, because the server copies the function. The counter starts at 3 for each
            // request, so the bytes are '3', '2', '1'.
            auto left = std::make_shared<int>(3);
            const auto read = [left](char *place, qint64) -> qint64 {
                *place = char('0' + (*left)--);
                return 1;
            };
            return {.stream = read, .streamSize = 3};
        }
        return echo(request);
    };
    const HttpServer server({anyPort, anyPort}, answer);

    // The path must arrive still encoded and without its query, and from the second door, which
    // has the number 1.
    EXPECT_EQ(bodyOf(get(server, "/a%2F..%00/%E5?b=c", {}, 1)), "/a%2F..%00/%E5 from 127.0.0.1 by 1");
    EXPECT_EQ(bodyOf(get(server, "/stream")), "321");

    EXPECT_EQ(bodyOf(get(server, "/page")), page);
    EXPECT_EQ(bodyOf(get(server, "/page", "Accept-Encoding: br, gzip;q=0\r\n")), page);
    const QByteArray packed = get(server, "/page", "Accept-Encoding: deflate, gzip, br\r\n");
    EXPECT_TRUE(packed.contains("Content-Encoding: gzip"));
    QProcess unpack;
    unpack.start("gzip", {"-dc"});
    unpack.write(bodyOf(packed));
    unpack.closeWriteChannel();
    ASSERT_TRUE(unpack.waitForFinished(patience));
    EXPECT_EQ(unpack.readAllStandardOutput(), page);

    EXPECT_EQ(bodyOf(get(server, "/film")), "0123456789");
    const QByteArray part = get(server, "/film", "Range: bytes=2-4\r\n");
    EXPECT_TRUE(part.startsWith("HTTP/1.1 206") && part.contains("Content-Range: bytes 2-4/10")) << part.constData();
    EXPECT_TRUE(part.contains("Content-Type: video/mp4"));
    EXPECT_EQ(bodyOf(part), "234");
    // The tag goes back with its quotes, as it came: the same one gets the part, another the whole
    // file.
    const QByteArray state = part.mid(part.indexOf("ETag: ") + 6).split('\r').first();
    EXPECT_EQ(bodyOf(get(server, "/film", "Range: bytes=2-4\r\nIf-Range: " + state + "\r\n")), "234");
    EXPECT_EQ(bodyOf(get(server, "/film", "Range: bytes=2-4\r\nIf-Range: \"old\"\r\n")), "0123456789");
    EXPECT_TRUE(get(server, "/film", "Range: bytes=10-\r\n").startsWith("HTTP/1.1 416"));
    // The link is refused by O_NOFOLLOW, and "/" is the folder itself, which opens but is no
    // regular file.
    for (const char *noFile : {"/link", "/"})
        EXPECT_TRUE(get(server, noFile).startsWith("HTTP/1.1 404")) << noFile;

    const auto line = connectTo(server); // stays open between two requests
    // The line stays open, so talk() needs an ending to stop at, or it would wait until the server
    // cuts the idle line.
    EXPECT_TRUE(talk(*line, "HEAD /film HTTP/1.1\r\nHost: a\r\n\r\n", "\r\n\r\n").contains("Content-Length: 10"));
    EXPECT_TRUE(talk(*line, "GET /film HTTP/1.1\r\nHost: a\r\n\r\n", "\r\n\r\n0123456789").contains("200 OK"));

    // isLocal is false here, but a socket listening on the loopback address blocks the port for
    // all addresses too.
    EXPECT_THROW(HttpServer({{server.port(0)}}, answer), Problem) << "the port is taken";
}

TEST(HttpServer, ServesGuestsBesideThoseWhoMisuseIt) {
    constexpr int places = 20;
    const HttpServer server({anyPort}, echo, {}, places);
    std::vector<std::unique_ptr<QTcpSocket>> halfOpen;
    // 100 lines for 20 places, half of them silent and half stuck in their head. None of them
    // counts as answered, so once the places are full a newcomer pushes out the oldest, and a
    // proper request in between must still get through.
    for (int i = 0; i < 5 * places; ++i) {
        halfOpen.push_back(connectTo(server));
        halfOpen.back()->write(i % 2 == 0 ? "" : "GET /a HTTP/1.1\r\nHost");
        halfOpen.back()->flush();
        if (i % 10 == 0) {
            EXPECT_EQ(bodyOf(get(server, "/photo")), "/photo from 127.0.0.1 by 0");
        }
    }
    halfOpen.clear();
    const HttpServer small({anyPort}, echo, {}, 2);
    // With 2 places, as soon as 2 lines are cut but not gone yet, enter() turns newcomers away.
    for (int i = 0; i < 300; ++i) { // faster than their threads can end
        halfOpen.push_back(std::make_unique<QTcpSocket>());
        halfOpen.back()->connectToHost(QHostAddress::LocalHost, small.port(0));
    }
    for (const auto &line : halfOpen)
        line->waitForConnected(patience);
    halfOpen.clear();
    QByteArray answer;
    // Asks again as long as the line is closed without a word, which happens while earlier lines
    // are still leaving.
    for (QDeadlineTimer limit(patience); answer.isEmpty() && !limit.hasExpired();)
        answer = get(small, "/photo");
    EXPECT_EQ(bodyOf(answer), "/photo from 127.0.0.1 by 0");

    const auto talker = connectTo(server);
    // Nobody receives bodies here, so the server answers at the head and closes the line. If it
    // read on, the loop would write until its time limit.
    talker->write("POST /b HTTP/1.1\r\nHost: a\r\nContent-Length: 1000000000000\r\n\r\n");
    const QDeadlineTimer limit(patience);
    while (talker->state() == QTcpSocket::ConnectedState && !limit.hasExpired()) {
        talker->write(QByteArray(1 << 16, 'x'));
        talker->waitForBytesWritten(100);
    }
    EXPECT_NE(talker->state(), QTcpSocket::ConnectedState) << "an endless body is not read";
}

// The library itself answers what it can't read, and must not do so while it ends.
TEST(HttpServer, EndsWhileStrangersSendNonsense) {
    const QByteArray nonsense[] = {"GET / HTTP/1.1\r\nHost\r\n\r\n", "\x16\x03\x01 hello\r\n\r\n",
                                   "POST / HTTP/1.1\r\nContent-Length: -5\r\n\r\nx", "GET\r\n\r\n"};
    for (int round = 0; round < 40; ++round) {
        auto server = std::make_unique<HttpServer>(QList<HttpServer::Door>{anyPort}, echo);
        const quint16 port = server->port(0);
        std::atomic<int> answered = 0;
        // Declared after `server` and `answered`, so the threads are stopped and joined before
        // these go at the end of a round.
        std::vector<std::jthread> strangers;
        for (const QByteArray &words : nonsense)
            strangers.emplace_back([&answered, port, words](const std::stop_token &stop) {
                while (!stop.stop_requested()) {
                    QTcpSocket line;
                    line.connectToHost(QHostAddress::LocalHost, port);
                    if (!line.waitForConnected(patience)) return;
                    line.write(words);
                    answered += line.waitForReadyRead(patience);
                }
            });
        // The strangers go on while the server is destroyed, which is the moment under test.
        // Waiting for 20 replies makes sure that they are at work by then.
        while (answered < 20)
            std::this_thread::yield();
        server.reset();
    }
}
