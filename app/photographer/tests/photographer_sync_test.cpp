/*
 * Runs a booth's photo sync against a MakerServer that the fixture starts. The fixture signs an
 * account in, sends the machine's heartbeat and switches the vendor cloud on, in that order. A
 * test then has the server deliver pictures, calls sync.look() itself, and learns what was
 * accepted from the job documents in booth.jobs, and what is still open from found() and status().
 * Being taken comes before being printed, so a test that counts prints waits for the job's Done
 * phase first.
 */
#include "cloud/core/machine_service.h"
#include "photographer/photographer_sync.h"
#include "photographer/tests/photographer_booth.h"
#include "testing/maker_server.h"
#include "testing/wait.h"

#include <gtest/gtest.h>

namespace {

struct PhotographerSyncTest : testing::Test {
    // Each step is waited for before the next one starts, so the tests begin with a signed-in
    // account, a machine that has reported, and the cloud setting already on.
    PhotographerSyncTest() {
        async::wait(account.signIn(server.phone(), Secret(server.password())));
        async::wait(machine.heartbeatAnew());
        async::wait(booth.booth.config.change([](Settings &settings) { settings.vendorCloudEnabled = true; }));
    }
    // A destructor's body runs before the members are destroyed, so the sync is stopped and the
    // connection closed while everything they refer to still exists.
    ~PhotographerSyncTest() override {
        sync.stop();
        http.close();
    }

    // The delivery's id.
    QString deliver(int number, const QStringList &wishes = {}, bool isWhole = true) {
        // The folder is deleted when this returns, so the server must have read the pictures by
        // the end of the call. The wishes follow the default eventId; a test that passes an
        // eventId of its own relies on the later one counting.
        const QTemporaryDir photos;
        QImage picture(900, 600, QImage::Format_RGB32);
        picture.fill(QColor::fromHsv(number * 67 % 360, 130, 220));
        picture.save(photos.filePath("IMG.jpg"));
        // This keeps the first 3000 bytes, so the file still begins like a JPEG but lacks its end.
        if (!isWhole) QFile::resize(photos.filePath("IMG.jpg"), 3000);
        return server.call(QStringList{"deliver", photos.path(), "eventId=" + party.id} + wishes).toString();
    }
    // True as soon as a job document is stored for this event and id. It says nothing about
    // printing.
    bool isTaken(const QString &id, const QString &event) {
        return async::wait(booth.jobs.read(jobKey(event, id))).has_value();
    }

    MakerServer server;
    // Members are initialised in the order of their declaration. This one exists for its
    // initialiser, which needs the server's address and has to set the environment before the
    // booth and the clients below are built.
    const bool isFound = [this] {
        qputenv("BOOTH_SERVER", server.address().toUtf8());
        qputenv("BOOTH_STORAGE", server.storage().toUtf8());
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
        return true;
    }();
    QTemporaryDir folder;
    PhotographerBooth booth{folder.path()};
    const Event party = booth.addParty();
    SecureStore secrets;
    HttpClient http{server.authority()};
    VendorApi api{http, booth.booth.config};
    AccountService account{api, secrets, booth.booth.preferences, folder.filePath("signed_in")};
    MachineService machine{
        api, account, secrets, booth.booth.config, booth.booth.preferences, [](const QString &) {
            return QJsonObject{{"eventCount", 0}, {"scheduleData", QJsonArray()}, {"equipment", QJsonArray()}};
        }};
    ObjectStorage storage{api, http};
    // The sync's check captures this and reads the string at each call, so a test may set it long
    // after sync was built.
    QString uploaded; // by this booth
    PhotographerSync sync{{api, storage, booth.booth.config, booth.booth.preferences, booth.booth.events,
                           booth.booth.today, booth.templates, booth.jobs, booth.ingest,
                           [this](const QString &group) { return group == uploaded; },
                           []() -> QCoro::Task<> { co_return; }}};
};

} // namespace

TEST_F(PhotographerSyncTest, PrintsWhatIsForThisBoothAndNothingElse) {
    // The broken groups are delivered first, so that they would be in the way if a failure ended
    // the look.
    for (int i = 0; i < 3; ++i)
        deliver(i, {}, false);
    uploaded = deliver(3);
    const QString other = deliver(4, {"storeId=other"}), another = deliver(5, {"machineId=other"}),
                  guest = deliver(6, {"source=guest"});
    server.fault("/api/oss/list", "403"); // some servers list all of a store's photos or none
    async::wait(sync.look());
    const QString good = deliver(7, {"printCount=2"});
    EXPECT_EQ(sync.found(), 6);
    async::wait(sync.look()); // the three that fail come last
    EXPECT_TRUE(isTaken(good, party.id));
    for (const QString &id : {uploaded, other, another, guest})
        EXPECT_FALSE(isTaken(id, party.id));
    // The document exists already, but the pipeline works on after look() has returned. Counting
    // the prints before Done could give too few.
    ASSERT_TRUE(waitFor([&] { return booth.job(party, good).phase == JobPhase::Done; }));
    EXPECT_EQ(booth.ordered(good), 2);
    // Downloads must leave nothing behind, neither those that became jobs nor those of the three
    // broken groups.
    EXPECT_TRUE(QDir(booth.jobs.incomingFolder()).isEmpty());
    async::wait(sync.look());
    EXPECT_EQ(sync.found(), 3); // only the broken ones
}

// A photo that was cut off lies between others. The operator reads which one, and nothing is fetched for ever.
TEST_F(PhotographerSyncTest, ADamagedPhotoHoldsUpNoOther) {
    const QTemporaryDir photos;
    for (const int number : {1, 2, 3}) {
        QImage picture(900, 600, QImage::Format_RGB32);
        picture.fill(QColor::fromHsv(number * 67, 130, 220));
        picture.save(photos.filePath(QStringLiteral("IMG_%1.jpg").arg(number)));
    }
    QFile::resize(photos.filePath("IMG_2.jpg"), 3000);
    const QString id = server.call({"deliver", photos.path(), "eventId=" + party.id}).toString();
    async::wait(sync.look());
    // A group of several photos becomes one job for each: the first has the bare id, the others
    // add their index from 0. IMG_2 has index 1, so id_1 is the one not taken, while the
    // operator's text counts from 1 and says photo_2.jpg.
    EXPECT_TRUE(isTaken(id, party.id));
    EXPECT_FALSE(isTaken(id + "_1", party.id));
    EXPECT_TRUE(isTaken(id + "_2", party.id));
    EXPECT_TRUE(sync.status().contains("photo_2.jpg")) << sync.status().toStdString();
    const auto fetched = server.requests("/api/oss").size();
    async::wait(sync.look());
    // One more request is allowed for the look itself, but the damaged photo isn't fetched again.
    // After retry() there must be at least three more than at first, so the retry alone accounts
    // for two or more.
    EXPECT_LE(server.requests("/api/oss").size(), fetched + 1) << "it rests";
    async::wait(sync.retry());
    EXPECT_GT(server.requests("/api/oss").size(), fetched + 2) << "until the operator asks";
}

TEST_F(PhotographerSyncTest, TakesWhatAWeakLineKeptBackAsSoonAsItIsGood) {
    const QString id = deliver(1);
    server.line("down");
    // Several failed looks in a row mustn't put the group to rest as a damaged photo would be: the
    // first look on a good line takes it, without retry().
    for (int looks = 0; looks < 3; ++looks)
        async::wait(sync.look());
    EXPECT_FALSE(isTaken(id, party.id));
    server.line("good");
    async::wait(sync.look());
    EXPECT_TRUE(isTaken(id, party.id));
}

// The server may renew the booth's key at any time, and people sign out and in again.
TEST_F(PhotographerSyncTest, WhatANewConnectionCutsOffComesLater) {
    constexpr int photos = 6;
    const QTemporaryDir folder;
    for (int number = 0; number < photos; ++number) {
        QImage picture(900, 600, QImage::Format_RGB32);
        picture.fill(QColor::fromHsv(number * 50, 130, 220));
        picture.save(folder.filePath(QStringLiteral("IMG_%1.jpg").arg(number)));
    }
    const QString id = server.call({"deliver", folder.path(), "eventId=" + party.id}).toString(), store = api.storeId();
    // The look is started but not waited for, because the connection has to change while it is at
    // work.
    const QFuture<void> looking = async::Shared<void>(sync.look()).future();
    // With the first photo taken, the change falls into the middle of the group. That is also why
    // the last loop starts at 1.
    ASSERT_TRUE(waitFor([&] { return isTaken(id, party.id); }));
    // The store changes and changes back, with connection() called after each step. At the end the
    // booth belongs to the group's store again, so the next look can fetch the rest.
    for (const QString &signedIn : {QString("other"), store}) {
        async::wait(booth.booth.config.change([&](Settings &settings) { settings.vendorStoreId = signedIn; }));
        api.connection();
    }
    ASSERT_TRUE(waitFor([&] { return looking.isFinished(); }));
    async::wait(sync.look());
    for (int number = 1; number < photos; ++number)
        EXPECT_TRUE(isTaken(id + "_" + QString::number(number), party.id)) << number;
}

// Whoever joins a store doesn't print its old parties, nor yesterday's, which nobody has ended.
TEST_F(PhotographerSyncTest, ANewBoothLeavesWhatIsOver) {
    const Event old = booth.booth.add("三个月前的婚礼");
    async::wait(booth.booth.events.setStatus(old.id, EventStatus::Completed));
    const Event yesterday = booth.booth.add("昨天的婚礼");
    async::wait(booth.booth.events.edit(yesterday.id, [](Event &event) { event.date = event.date.addDays(-1); }));
    // An empty machineId takes this booth's name off the delivery. Of the two groups for the
    // completed party, own keeps the name and is taken, while before is not.
    const QString before = deliver(1, {"eventId=" + old.id, "machineId="}), now = deliver(2, {"machineId="}),
                  own = deliver(3, {"eventId=" + old.id}), last = deliver(5, {"eventId=" + yesterday.id, "machineId="});
    for (int looks = 0; looks < 2; ++looks)
        async::wait(sync.look());
    EXPECT_FALSE(isTaken(before, old.id));
    EXPECT_FALSE(isTaken(last, yesterday.id));
    EXPECT_TRUE(isTaken(now, party.id));
    EXPECT_TRUE(isTaken(own, old.id)) << "which names this booth";
    // Like before, this is for the completed party and names no booth. What differs is the time:
    // before was there when the booth first looked, this one arrives afterwards.
    const QString late = deliver(4, {"eventId=" + old.id, "machineId="}); // somebody wants them printed after all
    async::wait(sync.look());
    EXPECT_TRUE(isTaken(late, old.id));
}

// The code on a print is found at home, too. Photographers may deliver later on purpose.
TEST_F(PhotographerSyncTest, AGuestsPhotoForAPartyThatIsOverPrintsAtNoOther) {
    const QStringList fromAGuest{"source=guest", "guestPrintQueue=true", "guestComplete=true"};
    // The job reaches Done whether or not it prints, so the answer is the number of copies
    // ordered.
    const auto isPrinted = [&](const Event &event, const QStringList &wishes) {
        const QString id = deliver(1, QStringList{"eventId=" + event.id} + wishes);
        async::wait(sync.look());
        EXPECT_TRUE(waitFor([&] { return booth.job(event, id).phase == JobPhase::Done; }));
        return booth.ordered(id) == 1;
    };
    EXPECT_TRUE(isPrinted(party, fromAGuest));
    async::wait(booth.booth.events.activate(booth.booth.add("草坪婚礼").id));
    EXPECT_FALSE(isPrinted(party, fromAGuest));
    EXPECT_TRUE(isPrinted(party, {}));
}

// The booth gets to know the event by its photos, and prints them when the operator has looked at its settings.
TEST_F(PhotographerSyncTest, WaitsForAnEventThatIsntHereYet) {
    const QString id = deliver(1, {"eventId=elsewhere", "templateId=unknown"});
    async::wait(sync.look());
    EXPECT_FALSE(booth.booth.events.find("elsewhere"));
    // The counters make the event known to the server under its name. The next look can then
    // create it on the booth, whereas nothing ever tells of "elsewhere".
    const QJsonObject counters{
        {"eventId", "other"}, {"eventName", "草坪"}, {"status", "ongoing"}, {"shotCount", 1}, {"printedCount", 1}};
    async::wait(api.askAsMachine({.method = "POST", .path = "/api/machine/counters", .body = counters}));
    const QString second = deliver(2, {"eventId=other"});
    async::wait(sync.look());
    ASSERT_TRUE(booth.booth.events.find("other"));
    EXPECT_EQ(booth.booth.events.find("other")->name, "草坪");
    EXPECT_TRUE(booth.booth.events.isSetupPending("other"));
    EXPECT_FALSE(isTaken(second, "other"));
    EXPECT_TRUE(sync.status().startsWith("2 组照片等待活动配置"));
    // An edit that changes nothing is enough to end the pending setup, and the waiting group is
    // taken at the next look.
    async::wait(booth.booth.events.edit("other", [](Event &) {}));
    async::wait(sync.look());
    EXPECT_TRUE(isTaken(second, "other"));
    EXPECT_FALSE(isTaken(id, "elsewhere"));
}
