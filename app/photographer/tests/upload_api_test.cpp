/*
 * Sends real HTTP requests to a server on this machine whose requests go to a
 * PhotographerUploadApi, with a booth in a temporary folder behind it. The tests follow a photo
 * from its reserved number through the upload to the finished job, and check the status that each
 * refusal gets. After uploads they also check that the incoming folder becomes empty again. The
 * server is set up with the api's answer() and receive(), while the api's own work runs on the
 * test's thread, so waiting for a reply has to keep that thread's event loop going.
 */
#include "base/files.h"
#include "base/json.h"
#include "photographer/tests/photographer_booth.h"
#include "photographer/upload_api.h"
#include "testing/full_disk.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTcpSocket>
#include <gtest/gtest.h>

namespace {

// The order of the members matters. They are destroyed from the last to the first, so the phone
// and the server go before the api they call, and the temporary folder goes after everything that
// has files in it.
struct UploadApiTest : testing::Test {
    QTemporaryDir folder;
    PhotographerBooth booth{folder.path()};
    Event party = booth.addParty();
    JobNumbers numbers{booth.booth.archive, booth.booth.numbering};
    PhotographerUploadApi api{{booth.booth.preferences, booth.booth.events, booth.booth.today, booth.templates,
                               booth.ingest, numbers, booth.jobs, booth.watcher}};
    const QString token = async::wait(api.token());
    HttpServer server{{{0, true}},
                      [this](const WebRequest &request) { return api.answer(request); },
                      [this](const WebRequest &request) { return api.receive(request); },
                      100};
    QNetworkAccessManager phone;

    // Comes before any member is destroyed, so a request that still waits for the booth can leave
    // before the server goes.
    ~UploadApiTest() override { api.stop(); }

    // The same number gives the same bytes, so a photo can be sent again as a true repeat. The
    // factor spreads the hues: 1 gives 67, 2 gives 134, 5 gives 335.
    static QByteArray photo(int number) {
        QImage picture(900, 600, QImage::Format_RGB32);
        picture.fill(QColor::fromHsv(number * 67 % 360, 130, 220));
        QBuffer buffer;
        buffer.open(QBuffer::WriteOnly);
        picture.save(&buffer, "JPG");
        return buffer.data();
    }
    // Without a body this is a GET. That is why an upload with an empty body meets 405 here and
    // not the 400 for an empty photo.
    QNetworkReply *send(const QString &route, const QByteArray &body = {}) {
        QNetworkRequest request(QUrl(
            QStringLiteral("http://127.0.0.1:%1%2%3").arg(server.port(0)).arg(PhotographerUploadApi::path, route)));
        request.setRawHeader("X-Photographer-Token", token.toUtf8());
        request.setHeader(QNetworkRequest::ContentTypeHeader, "image/jpeg");
        return body.isEmpty() ? phone.get(request) : phone.post(request, body);
    }
    // The answer with its status.
    QJsonObject answerOf(QNetworkReply *reply) {
        EXPECT_TRUE(waitFor([&] { return reply->isFinished(); }));
        QJsonObject answer = json::parseObject(reply->readAll()).value_or(QJsonObject());
        answer["status"] = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        return answer;
    }
    bool leavesNothing() { // a file goes after its answer
        return waitFor([this] { return QDir(booth.jobs.incomingFolder()).isEmpty(); });
    }
    QString upload(const QString &id, const QString &more = {}) const {
        return "upload?eventId=" + party.id + "&id=" + id + "&filename=IMG_1.JPG" + more;
    }
};

} // namespace

// The number belongs to the task id: the upload names IMG_1.JPG and still gets the P4711 that was
// reserved for DSC_4711.JPG. Sending the same photo with the same wishes again is a duplicate,
// while another count or another photo under that id is a conflict, even once the job is done.
TEST_F(UploadApiTest, APhoneReadsTheNumberOfItsPhoto) {
    const QJsonObject reserved = answerOf(send("number?eventId=" + party.id + "&id=task-1&originalName=DSC_4711.JPG"));
    EXPECT_EQ(reserved["photoNumber"], "P4711");
    const QJsonObject answer = answerOf(send(upload("task-1", "&printCount=2"), photo(1)));
    EXPECT_EQ(answer["status"], 200);
    EXPECT_EQ(answer["photoNumber"], reserved["photoNumber"]);
    EXPECT_EQ(answer["size"], photo(1).size());
    EXPECT_TRUE(answerOf(send(upload("task-1", "&printCount=2"), photo(1)))["duplicate"].toBool()); // it got no answer
    EXPECT_EQ(answerOf(send(upload("task-1", "&printCount=3"), photo(1)))["status"], 409);
    EXPECT_EQ(answerOf(send(upload("task-1", "&printCount=2"), photo(2)))["status"], 409);
    ASSERT_TRUE(waitFor([&] { return booth.job(party, "task-1").phase == JobPhase::Done; }));
    EXPECT_EQ(answerOf(send(upload("task-1", "&printCount=2"), photo(2)))["status"], 409);
    EXPECT_EQ(booth.ordered("task-1"), 2);

    // Reserved at the store's other booth, it is another photo's here.
    EXPECT_EQ(answerOf(send(upload("task-2", "&photoId=other&photoNumber=P4711"), photo(5)))["photoNumber"], "P4712");
    ASSERT_TRUE(waitFor([&] { return booth.job(party, "task-2").phase == JobPhase::Done; }));

    // Both are under way before either is answered, and either may come first. So the test
    // compares the smaller and the larger status and not one request with one status.
    QNetworkReply *const one = send(upload("same-id"), photo(3)), *const other = send(upload("same-id"), photo(4));
    const int first = answerOf(one)["status"].toInt(), second = answerOf(other)["status"].toInt();
    EXPECT_EQ(std::min(first, second), 200);
    EXPECT_EQ(std::max(first, second), 409);
    EXPECT_TRUE(leavesNothing());
}

// Some camera programs send while they still read the card.
TEST_F(UploadApiTest, TakesPhotosThatDontSayTheirLength) {
    const auto statusOf = [&](const QString &id, const QByteArray &body, bool hasEnd = true) {
        QTcpSocket line;
        line.connectToHost("127.0.0.1", server.port(0));
        line.write("POST " + QByteArray(PhotographerUploadApi::path) + upload(id).toUtf8() +
                   " HTTP/1.1\r\nHost: booth\r\nTransfer-Encoding: chunked\r\nX-Photographer-Token: " + token.toUtf8() +
                   "\r\n\r\n");
        // Without an end the chunk announces 1 GiB, of which 30 MB are sent. The refusal must come
        // while the server could still wait for more.
        const qsizetype promised = hasEnd ? body.size() : 1 << 30;
        if (!body.isEmpty()) line.write(QByteArray::number(promised, 16) + "\r\n" + body + "\r\n");
        if (hasEnd) line.write("0\r\n\r\n");
        EXPECT_TRUE(waitFor([&] { return line.canReadLine(); }));
        // The status line begins with "HTTP/1.1 ", nine characters, so the three digits of the
        // status start at 9.
        return line.readLine().mid(9, 3);
    };
    EXPECT_EQ(statusOf("task-1", photo(1)), "200");
    EXPECT_EQ(statusOf("task-2", {}), "400");
    // One byte more than the largest photo that is taken.
    EXPECT_EQ(statusOf("task-3", QByteArray(20'971'521, 'x')), "413");
    EXPECT_EQ(statusOf("task-4", QByteArray(30'000'000, 'x'), false), "413"); // the rest never comes
    EXPECT_TRUE(waitFor([&] { return booth.job(party, "task-1").phase == JobPhase::Done; }));
    EXPECT_TRUE(leavesNothing());
}

TEST_F(UploadApiTest, RefusesWhatItCantPrint) {
    struct Case {
        QString route;
        QByteArray body;
        int status;
    };
    // No case may leave a job behind, which is why they can share the id task-1. The photo cut to
    // 3000 bytes gets through the upload itself and fails when it is taken in, hence 500 and not
    // 400.
    const Case cases[] = {
        {"upload?id=task-1", photo(1), 404},
        {upload("task-1", "&printCount=abc"), photo(1), 400},
        {upload("task-1", "&templateId=tpl-001"), photo(1), 400},
        {upload("task-1"), photo(1).first(3000), 500},
        {upload("task-1"), {}, 405},
        {"../../etc/passwd", {}, 404},
        {"number?eventId=" + party.id + "&id=..", {}, 400},
    };
    for (const Case &each : cases)
        EXPECT_EQ(answerOf(send(each.route, each.body))["status"], each.status) << each.route.toStdString();
    {
        // Has a block of its own, so the checks after it run without the full disk.
        const FullDisk disk(2000);
        EXPECT_EQ(answerOf(send(upload("task-1"), photo(1)))["status"], 500);
    }
    EXPECT_TRUE(async::wait(booth.jobs.inHand()).open.isEmpty());
    EXPECT_TRUE(leavesNothing());
    EXPECT_EQ(answerOf(send("config"))["event"].toObject()["id"], party.id);

    const QNetworkRequest stranger(
        QUrl(QStringLiteral("http://127.0.0.1:%1/api/photographer/config?token=AAAAAA").arg(server.port(0))));
    EXPECT_EQ(answerOf(phone.get(stranger))["status"], 401);
}

// With the party completed, a photo without an event stays without one. Once today's event has
// been looked up, the phones' configuration and the next such photo must both name it.
TEST_F(UploadApiTest, APhotoThatNamesNoEventGoesToTheOneThatPhonesRead) {
    async::wait(booth.booth.events.setStatus(party.id, EventStatus::Completed));
    const auto takeLoose = [&](int number) {
        PhotographerJob job;
        job.id = "card-" + QString::number(number);
        job.printCount = 0;
        job.receivedAt = QDateTime::currentDateTime();
        job.photos = {folder.filePath(job.id + ".jpg")};
        replaceFile(job.photos.first(), photo(number));
        return async::wait(booth.ingest.take(job)).job.eventId;
    };
    EXPECT_EQ(takeLoose(1), "") << "no event is active";
    const QString today = async::wait(booth.booth.today.find()).eventId;
    EXPECT_EQ(answerOf(send("config"))["event"].toObject()["id"], today);
    EXPECT_EQ(takeLoose(2), today);
}
