/*
 * Tests the web page on which a guest follows a session, from its first publishing through new and
 * replaced photos to its end. A LivePage works beside an UploadBooth: photos are shot through the
 * booth, and the tests read what has reached its storage or let a Node script watch the page as a
 * phone would. Publishing goes on after begin() has returned, so the tests wait for isPublished()
 * or an upload status before the next step.
 */
#include "cloud/tests/upload_booth.h"
#include "cloud/uploads/live_page.h"
#include "platform/app_paths/app_paths.h"
#include "testing/wait.h"

#include <QProcess>
#include <gtest/gtest.h>

namespace {

// Server and folder outlast the booth, so close() followed by open() is a restart that finds what
// was kept. The destructor may follow any of them, since close() also copes with a booth that is
// gone.
struct LivePageTest : testing::Test {
    LivePageTest() {
        useServer(server);
        open();
    }
    void open() {
        booth = std::make_unique<UploadBooth>(server, folder.path());
        async::wait(booth->config.change([](Settings &settings) { settings.cloudLiveMode = true; }));
        // The page is built on parts of the booth, so it comes second here and goes first in
        // close().
        live = std::make_unique<LivePage>(booth->uploads, booth->storage, booth->api, booth->config, booth->events,
                                          booth->preferences);
    }
    ~LivePageTest() override { close(); }
    void close() {
        if (booth) booth->end(); // what the page still writes ends before it
        live.reset();
        booth.reset();
    }

    MakerServer server;
    QTemporaryDir folder;
    std::unique_ptr<UploadBooth> booth;
    std::unique_ptr<LivePage> live;
};

} // namespace

// A guest follows the session on an old phone. See live_on_phone.js for what is seen there.
TEST_F(LivePageTest, ShowsEachPhotoWhileTheNextOneIsShot) {
    const QByteArray photo = readFile(AppPaths::shipped("assets/ai_styles/none.jpg"));
    const PhotoGroup guest = booth->guest(booth->add("婚礼"));
    live->begin(guest);
    // The phone opens index.html at once, so the page has to be up before node starts.
    ASSERT_TRUE(waitFor([&] { return live->isPublished(guest.batch); }));

    QProcess phone;
    phone.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    phone.start("node", {QCoreApplication::applicationDirPath() + "/../../app/cloud/tests/live_on_phone.js",
                         booth->storage.addressOf("events/" + guest.batch + "/index.html")});
    const auto hasSeen = [&](const char *what) {
        // Takes the next line of the script and wants exactly this text, so the checks below have
        // to keep the order in which the script prints.
        return waitFor([&] { return phone.canReadLine(); }) && phone.readLine().trimmed() == what;
    };
    ASSERT_TRUE(hasSeen("no photo yet"));
    booth->shoot(guest, photo);
    ASSERT_TRUE(hasSeen("one photo"));
    booth->shoot(guest, photo, 2);
    ASSERT_TRUE(hasSeen("two photos"));
    booth->shoot(guest, readFile(AppPaths::shipped("assets/ai_styles/anime.jpg"))); // the first one again
    ASSERT_TRUE(hasSeen("another first photo"));
    live->end();
    ASSERT_TRUE(hasSeen("the end"));
    // This photo comes after the end, and the script must still finish by itself with exit code 0.
    booth->shoot(guest, photo, 3); // what takes longer, such as a painted print
    EXPECT_TRUE(waitFor([&] { return phone.state() == QProcess::NotRunning; }));
    EXPECT_EQ(phone.exitCode(), 0);
}

TEST_F(LivePageTest, EndsWithTheNextStartIfTheBoothDied) {
    const Event event = booth->add("婚礼");
    const QList<PhotoGroup> guests{booth->guest(event), booth->guest(event)};
    // The batch serves as the content, which gives the two groups different photos.
    for (const PhotoGroup &guest : guests)
        booth->shoot(guest, guest.batch.toUtf8());
    // Both photos are up before the booth goes, so after the restart only the page is left to make
    // up for.
    ASSERT_TRUE(waitFor([&] { return booth->uploads.count(UploadStatus::Success) == 2; }));
    close();
    open();
    // Nothing in this test calls begin(). The signal is sent by hand, and after it the new
    // LivePage has to publish both groups as already ended, with their one photo.
    emit booth->uploads.restored();
    for (const PhotoGroup &guest : guests) {
        ASSERT_TRUE(waitFor([&] { return live->isPublished(guest.batch); }));
        const QByteArray list = async::wait(booth->storage.read("events/" + guest.batch + "/meta.json"));
        const QJsonObject told = QJsonDocument::fromJson(list).object();
        EXPECT_EQ(told["live"], false);
        EXPECT_EQ(told["photos"].toArray().size(), 1);
    }
}

// People scan the code while they still stand at the booth.
TEST_F(LivePageTest, IsThereForTheGuestAtTheBoothWithoutLiveModeToo) {
    // Undoes what open() has switched on.
    async::wait(booth->config.change([](Settings &settings) { settings.cloudLiveMode = false; }));
    const PhotoGroup guest = booth->guest(booth->add("婚礼"));
    live->begin(guest);
    booth->shoot(guest, "photo");
    EXPECT_TRUE(waitFor([&] { return live->isPublished(guest.batch); }));
}

// Whoever writes first to a group's place owns it: its photos, which wait for their own store, would be refused for
// ever.
TEST_F(LivePageTest, WaitsForItsEventsStore) {
    const Event event = booth->add("婚礼");
    booth->share();
    server.call({"account", "13900000002", "another", "别家门店"});
    // The booth now works for another store while the event stays with the first one, so the
    // upload of its photo pauses.
    booth->signIn("13900000002", "another");
    const PhotoGroup guest = booth->guest(event);
    live->begin(guest);
    booth->shoot(guest, "photo");
    ASSERT_TRUE(waitFor([&] { return booth->uploads.count(UploadStatus::Paused) == 1; }));
    live->end();
    // Ending the session must not write the page either while the other store is signed in.
    EXPECT_FALSE(live->isPublished(guest.batch));
    booth->signIn(server.phone(), server.password());
    booth->uploads.retryFailedUploads();
    EXPECT_TRUE(
        waitFor([&] { return live->isPublished(guest.batch) && booth->uploads.count(UploadStatus::Success) == 1; }));
}

// The event's album has the group before its first photo is up.
TEST_F(LivePageTest, KnowsItsEventFromTheStart) {
    // No photo is shot here, so event.json can't owe its place to an upload of one.
    const PhotoGroup guest = booth->guest(booth->add("婚礼"));
    live->begin(guest);
    ASSERT_TRUE(waitFor([&] { return live->isPublished(guest.batch); }));
    const QString manifest = "events/" + guest.batch + "/event.json"; // comes after the page
    // Asks until the key is listed, because the read below is tried only once.
    ASSERT_TRUE(waitFor([&] { return async::wait(booth->storage.keys(manifest)).contains(manifest); }));
    EXPECT_EQ(QJsonDocument::fromJson(async::wait(booth->storage.read(manifest)))["eventId"], guest.event.eventId);
}
