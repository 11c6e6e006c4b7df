/*
 * Drives the blessing-video code from end to end: the models ask BlessingVideos, which asks one
 * MakerServer over HTTP, and the results are read back from QML pages, saved pictures and the
 * server's own request count. The server lives for the whole suite, while each test gets a fresh
 * booth in a temporary folder, so faults and environment variables have to be undone before the
 * next test. Calls that give a result are awaited with async::wait; what a model does by itself is
 * watched with waitFor. Reading QR codes needs zbarimg, and playing the phone needs node.
 */
#include "cloud/blessings/blessing_card_model.h"
#include "cloud/blessings/blessing_codes_model.h"
#include "cloud/tests/blessing_guest.h"
#include "platform/app_paths/app_paths.h"
#include "platform/http_server/http_server.h"
#include "testing/page.h"
#include "testing/time_zone.h"
#include "testing/wait.h"

#include <QProcess>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Gives one string per file, in the order of the file names, so the list can be compared with a
// list of addresses position by position. A picture without a readable code gives an empty string
// and does not shift the ones after it.
QStringList codesIn(const QString &folder) {
    QStringList codes;
    for (const QFileInfo &picture : QDir(folder).entryInfoList(QDir::Files, QDir::Name)) {
        QProcess reader;
        // All kinds of code are switched off before QR is switched on; in the other order nothing
        // would be read.
        reader.start("zbarimg", {"--quiet", "--raw", "-S*.enable=0", "-Sqrcode.enable=1", picture.filePath()});
        reader.waitForFinished(60'000);
        codes << QString(reader.readAll()).trimmed();
    }
    return codes;
}

// A signed-in booth whose guests send blessings.
class BlessingsTest : public testing::Test {
protected:
    // Runs before the first fixture is built, because booth_ already takes *server_ in its
    // initializer.
    static void SetUpTestSuite() {
        server_ = std::make_unique<MakerServer>();
        useServer(*server_);
    }
    static void TearDownTestSuite() { server_.reset(); }

    // The members exist by now, and home_ has read the real HOME. From here on Downloads lies in
    // the temporary folder, so saved table codes never reach the user's own.
    BlessingsTest() {
        async::wait(locale_.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        QDir(folder_.path()).mkdir("Downloads");
        qputenv("HOME", folder_.path().toUtf8());
    }
    // A fault may have answers left over, and the server outlives this fixture, so it is healed
    // here. The booth is ended while the members built on its parts still exist.
    ~BlessingsTest() override {
        server_->heal();
        qputenv("HOME", home_);
        booth_.end();
    }

    std::unique_ptr<BlessingCodesModel> codesOf(const Event &event) {
        return std::make_unique<BlessingCodesModel>(BlessingCodesModel::Services{blessings_, locale_, notices_},
                                                    BlessingCodesModel::Subject{event.id, event.name, "总码"});
    }
    void send(const QUrl &page, const QString &guest, int seconds) {
        sendBlessing(booth_, *server_, page, guest, seconds);
    }
    // Counts what arrived at the server, which also proves that something was not sent.
    int asked(const QString &path) { return int(server_->requests("/api/video/machine/" + path).size()); }

    static inline std::unique_ptr<MakerServer> server_;
    // The order of these members matters: booth_ needs folder_, and album_, blessings_ and locale_
    // are built from parts of booth_. They are destroyed in reverse.
    const QByteArray home_ = qgetenv("HOME");
    QTemporaryDir folder_;
    UploadBooth booth_{*server_, folder_.path()};
    CloudAlbum album_{{booth_.config, booth_.events, booth_.folders, booth_.archive},
                      booth_.folder + "/thumbnails",
                      booth_.folder + "/tools"};
    BlessingVideos blessings_{booth_.api, booth_.http};
    LocaleService locale_{booth_.preferences, AppPaths::shipped("lib/l10n")};
    NoticeService notices_;
};

} // namespace

TEST(BlessingWall, ShowsTableAfterTableWithTheTimesOfItsPlace) {
    const TimeZone shanghai("Asia/Shanghai");
    // The third video joins the first under A1 although another stands between them. 12:30:45Z is
    // 20:30 in Shanghai, eight hours ahead; a length of 0 is left out, and a time that cannot be
    // read is shown as it came.
    const QList<BlessingVideo> videos{{"王小明", "A1", "2024-05-01T12:30:45Z", 12, {}, {}},
                                      {"", "", "yesterday", 0, {}, {}},
                                      {"李小红", "A1", "2024-05-01T12:20:45Z", 0, {}, {}}};
    QStringList rows;
    for (const BlessingWallRow &row : blessingWallRows(videos))
        rows << QStringLiteral("%1 %2 %3")
                    .arg(row.isHeading ? "#" : "-", row.name, row.isHeading ? QString::number(row.videos) : row.facts);
    EXPECT_EQ(rows, QStringList({"# A1 2", "- 王小明 12s · 2024-05-01 20:30", "- 李小红 2024-05-01 20:20", "#  1",
                                 "-  yesterday"}));
}

TEST_F(BlessingsTest, TablesGetTheirCodesAndTheOperatorSeesWhatCame) {
    // The ampersand has to survive HTML, a folder name and the server. The steps below build on
    // each other: later counts include the codes and videos of earlier ones.
    const Event event = booth_.add("王小明 & 李小红 婚礼");
    const auto codes = codesOf(event);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "Cloud/blessings/BlessingVideoPanel", *codes, {1296, 1000}));
    ASSERT_TRUE(waitFor([&] { return !codes->guestUrl().isEmpty(); }));
    for (const char *name : {"王小明 & 李小虹 婚礼", "王小明 & 李小红 婚礼"}) { // guests read it as it is now
        const BlessingEntry entry = async::wait(blessings_.entry(event.id, name));
        EXPECT_EQ(entry.guests.toString(), codes->guestUrl());
        const HttpRequest page{.address = QUrl(server_->address() + entry.guests.path())};
        EXPECT_TRUE(async::wait(booth_.http.send(page)).body.contains(QString(name).toHtmlEscaped().toUtf8())) << name;
    }

    // These are refused before the call returns, so the notice is compared without waiting.
    for (const char *number : {"0", "201", "twenty", ""}) {
        codes->makeTableCodes(number, "A/");
        EXPECT_EQ(notices_.text(), locale_.text("blessing_tables_range")) << number;
    }
    // The notice about the range still stands, hence the wait for another text. The batch count of
    // 0 then covers the refused numbers too.
    codes->saveTableCodes();
    ASSERT_TRUE(waitFor([&] { return notices_.text() == locale_.text("blessing_tables_none"); }));
    EXPECT_EQ(asked("codes/batch"), 0);
    // Blanks around the number and the prefix are dropped, as the file names below show.
    codes->makeTableCodes(" 2 ", " A/ ");
    ASSERT_TRUE(waitFor([&] { return codes->tableCodes() == 2; }));
    // The server has made the code, but the model gets no answer. It has to look at the list
    // again: 2 becomes 3, and the notice leaves open what happened.
    server_->fault("/api/video/machine/codes/batch", "lost"); // the line breaks before the answer
    codes->makeTableCodes("1", "A:");
    ASSERT_TRUE(waitFor([&] { return codes->tableCodes() > 2; }));
    EXPECT_EQ(codes->tableCodes(), 3);
    EXPECT_EQ(notices_.text(), locale_.text("blessing_tables_maybe_made"));
    ASSERT_TRUE(page::click(view, "saveTableCodes"));
    const QString saved = folder_.filePath("Downloads/祝福视频桌码_王小明 & 李小红 婚礼_" + codes->shortCode());
    ASSERT_TRUE(waitFor([&] { return notices_.text().endsWith(saved); })) << notices_.text().toStdString();
    // Neither "/" nor ":" stays in a file name, so both prefixes become "A_". The numbers run on
    // from one batch to the next, otherwise the code made with "A:" would take the name of the
    // first one.
    EXPECT_EQ(QDir(saved).entryList(QDir::Files, QDir::Name),
              QStringList({"桌码_A_1.png", "桌码_A_2.png", "桌码_A_3.png"}));
    QStringList addresses;
    for (const TableCode &table : async::wait(blessings_.tableCodes(event.id)))
        addresses << table.address.toString();
    // Each picture must hold the address of its own table, in the same order.
    EXPECT_EQ(codesIn(saved), addresses);

    // One video comes through a table's code and one through the event's general link: two videos,
    // but only one used code.
    send(QUrl(addresses[1]), "李阿姨", 12);
    send(QUrl(codes->guestUrl()), "", 0);
    ASSERT_TRUE(page::click(view, "refreshBlessings"));
    ASSERT_TRUE(waitFor([&] { return codes->videos() == 2 && codes->usedCodes() == 1; }));
    EXPECT_TRUE(page::savePicture(view, "blessing_panel"));

    BlessingCardModel card(blessings_, album_, booth_.events);
    QQuickView screen;
    ASSERT_TRUE(page::open(screen, "Cloud/blessings/BlessingVideoCard", card));
    ASSERT_TRUE(waitFor([&] { return !card.property("loading").toBool(); }));
    EXPECT_TRUE(page::placeOf(screen, "noBlessings")); // the album has no event yet
    for (const Event &shown : {event, booth_.add("年会")})
        booth_.shoot(booth_.guest(shown), "a photo");
    async::wait(album_.rescan());
    ASSERT_TRUE(page::click(screen, "blessingWall0"));
    // The video sent without a table's code forms a group of its own, which makes two tables for
    // two videos.
    ASSERT_TRUE(waitFor([&] { return card.wall()->property("videos") == 2; }));
    EXPECT_EQ(card.wall()->property("tables"), 2);
    EXPECT_EQ(card.property("videos"), 2);
    EXPECT_TRUE(page::placeOf(screen, "playBlessing1"));
    EXPECT_TRUE(page::savePicture(screen, "blessing_wall"));
    ASSERT_TRUE(page::click(screen, "closeBlessingWall"));
    EXPECT_TRUE(page::savePicture(screen, "blessing_card"));
}

// What the server says ends in a browser or on a table.
TEST_F(BlessingsTest, LinksLeadToTheWebOrNowhere) {
    // A bare path is completed with the server's address, a web link stays as it is, and any other
    // scheme gives an empty address. PORT is filled in later, since the port is known only once
    // the server runs.
    const QMap<QByteArray, QString> links{
        {"/v/1", "http://127.0.0.1:PORT/v/1"},
        {"https://photos.example/v/1?table=A%2F1", "https://photos.example/v/1?table=A%2F1"},
        {"javascript:alert(1)", ""},
        {"file:///etc/passwd", ""},
        {"", ""},
    };
    // The handler holds this by reference, so every round of the loop changes what the server says
    // next.
    QByteArray said;
    HttpServer maker({{.isLocal = true}}, [&](const WebRequest &) {
        return WebAnswer{.body = "{\"guestUrl\": \"/v/all\", \"wallUrl\": \"" + said + "\"}"};
    });
    const QString port = QString::number(maker.port(0));
    qputenv("BOOTH_SERVER", "http://127.0.0.1:" + port.toUtf8());
    VendorApi api(booth_.http, booth_.config);
    BlessingVideos blessings(api, booth_.http);
    for (const auto &[link, address] : links.asKeyValueRange()) {
        said = link;
        const BlessingEntry entry = async::wait(blessings.entry("evt", "婚礼"));
        // Fully encoded, or %2F and a plain slash could not be told apart.
        EXPECT_EQ(entry.wall.toString(QUrl::FullyEncoded), QString(address).replace("PORT", port)) << link.data();
        EXPECT_EQ(entry.print.path(), "/vprint/evt");
    }
    // BOOTH_SERVER belongs to the whole process and would lead later tests to a server that is
    // gone.
    useServer(*server_);
}

TEST_F(BlessingsTest, AServerThatIsAwayIsNotAnEmptyOne) {
    const Event event = booth_.add("婚礼"), party = booth_.add("年会");
    const auto codes = codesOf(event);
    // A fault without a number hits one request; this one has to last through everything asked
    // before heal().
    server_->fault("/api/video/", "login-page", 1000);
    codes->load();
    ASSERT_TRUE(waitFor([&] { return !codes->property("loading").toBool(); }));
    EXPECT_EQ(codes->property("problem"), locale_.text("blessing_unreachable"));
    BlessingWallModel wall(blessings_, event.id, event.name);
    ASSERT_TRUE(waitFor([&] { return !wall.property("loading").toBool(); }));
    EXPECT_TRUE(wall.property("failed").toBool());
    // Neither event could be read, which is not the same as two events with no videos.
    EXPECT_EQ(async::wait(blessings_.count({event.id, party.id})).unread, 2);

    server_->heal();
    wall.retry();
    codes->retry();
    EXPECT_TRUE(waitFor([&] { return !wall.property("failed").toBool() && !codes->guestUrl().isEmpty(); }));
    EXPECT_EQ(codes->property("problem"), "");
    send(QUrl(codes->guestUrl()), "王小明", 5);
    server_->fault("/api/video/wall", "503");
    // The fault spoils one of the two walls. The next call reads both, and the event without
    // videos is left out of the hash.
    EXPECT_EQ(async::wait(blessings_.count({party.id, event.id})).unread, 1);
    EXPECT_EQ(async::wait(blessings_.count({party.id, event.id})).videos, (QHash<QString, int>{{event.id, 1}}));
}

TEST_F(BlessingsTest, OnlyTheChosenVideoIsPublished) {
    const BlessingEntry entry = async::wait(blessings_.entry("evt-choice", "婚礼"));
    const QString files[] = {folder_.filePath("first.mp4"), folder_.filePath("second.mp4")};
    // "ftyp" after four bytes is how an MP4 file begins. The path at the end tells the two files
    // apart after the download.
    for (const QString &file : files) // the first one takes long
        replaceFile(file, "    ftyp" + QByteArray(file == files[0] ? 4'000'000 : 40'000, 'x') + file.toUtf8());
    QProcess phone;
    phone.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    phone.start("node", {QCoreApplication::applicationDirPath() + "/../../app/cloud/tests/choose_again_on_phone.js",
                         server_->address() + entry.guests.path(), files[0], files[1]});
    // The script prints a line and then waits for one. The fault must be in place before the
    // newline lets it go on.
    ASSERT_TRUE(waitFor([&] { return phone.canReadLine(); })) << "of the second one";
    server_->fault(entry.guests.path(), "lost");
    phone.write("\n");
    EXPECT_TRUE(phone.waitForFinished(300'000));
    EXPECT_EQ(phone.exitCode(), 0);
    const QList<BlessingVideo> videos = async::wait(blessings_.wall("evt-choice"));
    // Neither the first choice nor a repeated sending of the second may leave another video.
    ASSERT_EQ(videos.size(), 1);
    const HttpRequest download{.address = videos[0].download};
    EXPECT_TRUE(async::wait(booth_.http.send(download)).body.endsWith("second.mp4"));
}
