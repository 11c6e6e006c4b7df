/*
 * Runs whole booths against a test server and compares the storage with the disk, by key and MD5
 * digest. Photos pass from the booth's archive to its upload queue, while the tests upset the
 * server, the line, the disk, the account or the settings. Making the booth anew over the same
 * folder plays a restart, and a backfill then searches the disk for what the queue lacks. Counting
 * the requests for signed addresses shows whether anything was sent twice. The last two tests
 * belong together: one is the child process that the other starts and kills.
 */
#include "cloud/core/workspace_albums.h"
#include "cloud/tests/upload_booth.h"
#include "cloud/uploads/upload_marks.h"
#include "photos/photo_records.h"
#include "testing/full_disk.h"
#include "testing/wait.h"

#include <QDirIterator>
#include <QProcess>
#include <QRandomGenerator>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Moves the modification time of each .jpg below the folder and leaves its content alone; a
// negative value makes it older. A failed ASSERT leaves only this function, and the calling test
// goes on.
void shiftTimes(const QString &folder, int ms) {
    for (QDirIterator photos(folder, {"*.jpg"}, QDir::Files, QDirIterator::Subdirectories); photos.hasNext();) {
        QFile photo(photos.next());
        ASSERT_TRUE(photo.open(QFile::ReadWrite));
        photo.setFileTime(photo.fileTime(QFile::FileModificationTime).addMSecs(ms), QFile::FileModificationTime);
    }
}

class UploadsTest : public testing::Test {
protected:
    // The environment has to name the server before the first booth is made.
    UploadsTest() {
        useServer(server_);
        open();
    }

    void open() { booth_ = std::make_unique<UploadBooth>(server_, folder_.path()); }
    // The old booth has to end first. Assigning a new one directly would build it while the old
    // one still works on the same folder and queue file.
    void reopen() {
        booth_.reset();
        open();
    }

    // Whether that comes true before long.
    bool allGoUp() {
        // An empty queue passes at once, as 0 equals 0. A single paused or failed task keeps this
        // false until the wait runs out.
        return waitFor(
            [this] { return booth_->uploads.count(UploadStatus::Success) == booth_->uploads.tasks().size(); });
    }
    int count(UploadStatus status) { return booth_->uploads.count(status); }
    // Compares with the composed and beauty photos on the disk, which are the defaults of
    // expected(). Tests that choose other kinds have to compare for themselves.
    void expectAllThere() {
        ASSERT_TRUE(allGoUp());
        EXPECT_EQ(photosIn(server_), booth_->expected());
    }
    // Take this before and after a step to see what the step has sent. A group's manifest needs an
    // address too, so one new photo may add two.
    qsizetype signedPhotos() { return server_.requests("/api/oss/presign").size(); }

    MakerServer server_;
    QTemporaryDir folder_;
    std::unique_ptr<UploadBooth> booth_;
};

} // namespace

TEST_F(UploadsTest, PhotosGoUpOnceAndAsTheyLieOnTheDisk) {
    const Event event = booth_->add("婚礼");
    const PhotoGroup guest = booth_->guest(event);
    // The group was started under the old name. The manifest has to tell the new one, so the name
    // must come from the event as it is at the upload and not from the group.
    async::wait(booth_->events.edit(event.id, [](Event &edited) { edited.name = "小雨的婚礼"; }));
    booth_->shoot(guest, "first");
    booth_->shoot(guest, "second", 2);
    expectAllThere();
    const QByteArray manifest = async::wait(booth_->storage.read("events/" + guest.batch + "/event.json"));
    const QJsonObject told = QJsonDocument::fromJson(manifest).object();
    EXPECT_EQ(told["eventId"], event.id);
    EXPECT_EQ(told["eventName"], "小雨的婚礼");
    EXPECT_EQ(told["storeId"], booth_->api.storeId());
    EXPECT_EQ(told["machineId"], booth_->api.machineId());

    // Made anew while it goes up.
    server_.line("slow", 2'000'000);
    // At 2'000'000 bytes a second this takes about half a second, long enough to write the same
    // photo again under index 1 while the first content is on its way. The later content has to
    // win, and with photo 2 there are still just two objects.
    booth_->shoot(guest, QByteArray(1'000'000, 'a'));
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Uploading) == 1; }));
    booth_->shoot(guest, QByteArray(900'000, 'b'));
    expectAllThere();
    EXPECT_EQ(photosIn(server_).size(), 2);

    const qsizetype before = signedPhotos();
    // The finished tasks have to survive the restart. If they were forgotten, the backfill would
    // take both photos for new ones and ask for addresses again.
    reopen();
    async::wait(booth_->backfill.run());
    EXPECT_TRUE(allGoUp());
    EXPECT_EQ(signedPhotos(), before);
}

TEST_F(UploadsTest, WhatTheQueueHasMissedIsFound) {
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    const auto change = [this](const std::function<void(Settings &)> &edit) {
        async::wait(booth_->config.change(edit));
    };
    // Two rounds, because switching the cloud on has to start a search each time and not just the
    // first. No backfill is called here: the change of settings alone must find the photo.
    for (int photo = 1; photo <= 2; ++photo) {
        change([](Settings &settings) { settings.vendorCloudEnabled = false; });
        booth_->shoot(guest, "while the cloud is off", photo);
        change([](Settings &settings) { settings.vendorCloudEnabled = true; });
        ASSERT_TRUE(waitFor([&] { return count(UploadStatus::Success) == photo; }));
    }

    const NewPhoto original{.content = "of a kind that is chosen later"};
    async::wait(booth_->archive.save(guest, original));
    change([](Settings &settings) { settings.vendorUploadKinds << "original"; });
    EXPECT_TRUE(waitFor([this] { return count(UploadStatus::Success) == 3; }));
    EXPECT_EQ(photosIn(server_), booth_->expected({PhotoKind::Beauty, PhotoKind::Original}));
}

// The guest reads that it gets into the album by itself.
TEST_F(UploadsTest, APaintedPrintGoesWithThePlainOne) {
    const auto choose = [this](const QStringList &kinds) {
        async::wait(booth_->config.change([&](Settings &settings) { settings.vendorUploadKinds = kinds; }));
    };
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    const auto paint = [&](const QByteArray &content) {
        // The content ends with the kind, so prints that were mixed up on the way would show in
        // the digests.
        for (const PhotoKind kind : {PhotoKind::Composed, PhotoKind::AiComposed, PhotoKind::AiStyle})
            async::wait(booth_->archive.save(guest, {.content = content + photoKindKey(kind).toUtf8(), .kind = kind}));
    };
    choose({"beauty"});
    paint("while no prints were chosen ");
    // Naming "composed" alone brings up two of the three prints, the plain one and AiComposed;
    // AiStyle stays at home. They were saved before the choice, so they have to be searched for.
    choose({"composed"});
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Success) == 2; }));
    // The same three prints with new content. The two that are up have to be replaced, and the
    // comparison below would notice the old digests.
    paint("");
    ASSERT_TRUE(allGoUp());
    EXPECT_EQ(photosIn(server_), booth_->expected({PhotoKind::Composed, PhotoKind::AiComposed}));
}

// The operator touches it, sees how much would go up, and touches it again.
TEST_F(UploadsTest, AKindThatIsTakenBackStaysAtHome) {
    const auto change = [this](const std::function<void(Settings &)> &edit) {
        async::wait(booth_->config.change(edit));
    };
    const auto choose = [](Settings &settings) { settings.vendorUploadKinds << "original"; };
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    async::wait(booth_->archive.save(guest, {.content = "not retouched"}));
    // Enough failures to keep the photo in the queue until heal(), so the kind is taken back while
    // its task still waits.
    server_.fault("/api/oss/presign", "503", 1000);
    change(choose);
    ASSERT_TRUE(waitFor([this] { return booth_->uploads.tasks().size() == 1; }));
    change([](Settings &settings) { settings.vendorUploadKinds.removeAll("original"); });
    booth_->shoot(guest, "retouched");
    server_.heal();
    reopen();
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Success) == 1; }));
    async::wait(booth_->backfill.run());
    // The task that was taken back must not wait in the queue either, neither after the restart
    // nor after the backfill, which sees its file on the disk.
    EXPECT_EQ(count(UploadStatus::Pending) + count(UploadStatus::Uploading), 0);
    EXPECT_EQ(photosIn(server_), booth_->expected());
    EXPECT_FALSE(async::wait(booth_->storage.read("events/" + guest.batch + "/event.json")).isEmpty());

    // Taking a kind back is not final: choosing it again has to bring up the same file.
    change(choose);
    EXPECT_TRUE(waitFor([this] { return count(UploadStatus::Success) == 2; }));
    EXPECT_EQ(photosIn(server_), booth_->expected({PhotoKind::Beauty, PhotoKind::Original}));
}

TEST_F(UploadsTest, PhotosAreFoundWhereTheirDiskIsNow) {
    const Event event = booth_->add("婚礼");
    const PhotoGroup guest = booth_->guest(event);
    booth_->shoot(guest, "up already");
    ASSERT_TRUE(allGoUp());
    server_.fault("/api/oss/presign", "503", 1000);
    booth_->shoot(guest, "on its way", 2);
    // A retry shows that the second photo has been tried and refused, so the move catches one
    // finished task and one that is under way.
    ASSERT_TRUE(waitFor([this] { return booth_->uploads.tasks().last()->retries > 0; }));
    const QString disk = folder_.filePath("photos"), now = disk + " again";
    // The booth ends before its folder is moved, and the next one starts with the old path in its
    // settings. Only then does it learn the new one, as when a disk turns up under another name.
    booth_.reset();
    ASSERT_TRUE(QDir().rename(disk, now));
    shiftTimes(now, -1500); // as copies on a disk that tells the time in steps of two seconds
    server_.heal();
    open();
    async::wait(booth_->config.change([now](Settings &settings) { settings.storageRoot = now; }));
    const qsizetype before = signedPhotos();
    async::wait(booth_->backfill.run());
    expectAllThere();
    EXPECT_EQ(photosIn(server_).size(), 2);
    EXPECT_LE(signedPhotos(), before + 2) << "one photo, and the group's manifest";
}

// The photo folder is copied to a larger disk by a program that keeps no times, and removed when all is well there.
TEST_F(UploadsTest, CopiesWithoutTheirTimesStayAtHome) {
    PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    booth_->shoot(guest, "made anew later");
    booth_->shoot(guest, "stays", 2);
    const QString disk = folder_.filePath("photos"), now = disk + " larger";
    shiftTimes(disk, -3'600'000); // the party was an hour ago
    async::wait(booth_->backfill.run());
    ASSERT_TRUE(allGoUp());
    // Without an option to keep times, cp gives the copies the present one. They look an hour
    // newer than what was sent, although the content is the same.
    ASSERT_EQ(QProcess::execute("cp", {"-r", disk, now}), 0);
    async::wait(booth_->config.change([now](Settings &settings) { settings.storageRoot = now; }));
    // Gives the number of addresses that one backfill asks for. It waits for the queue to finish
    // first, or requests that are still to come would be missed.
    const auto sentByBackfill = [this] {
        const qsizetype before = signedPhotos();
        async::wait(booth_->backfill.run());
        EXPECT_TRUE(allGoUp());
        return signedPhotos() - before;
    };
    EXPECT_EQ(sentByBackfill(), 0);

    // The group still carries its old folder, and without this the next photo would be written to
    // the old disk.
    guest.folder.replace(disk, now);
    // This replaces photo 1 on the new disk only. The old disk keeps "made anew later", and a
    // backfill that took that file for a change would put the earlier state back into the album.
    booth_->shoot(guest, "the new state");
    ASSERT_TRUE(allGoUp());
    EXPECT_EQ(sentByBackfill(), 0) << "the earlier state on the other disk";
    const QString expected = QCryptographicHash::hash("the new state", QCryptographicHash::Md5).toHex();
    EXPECT_TRUE(photosIn(server_).values().contains(expected));

    ASSERT_TRUE(QDir(disk).removeRecursively());
    EXPECT_EQ(sentByBackfill(), 0);
}

TEST_F(UploadsTest, APulledDiskIsWaitedFor) {
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    // The failed first request gives the test time to move the folder away, so that the next
    // attempt finds no file and the task becomes Failed.
    server_.fault("/api/oss/presign", "503");
    booth_->shoot(guest, "photo");
    const QString disk = folder_.filePath("photos");
    ASSERT_TRUE(QDir().rename(disk, disk + " elsewhere"));
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Failed) == 1; }));
    ASSERT_TRUE(QDir().rename(disk + " elsewhere", disk));
    reopen(); // looks at once, and then twice a minute
    expectAllThere();
}

TEST_F(UploadsTest, ARefusedGroupWaitsForPeopleAndTheOthersGoOn) {
    const Event event = booth_->add("婚礼");
    const PhotoGroup refused = booth_->guest(event), other = booth_->guest(event);
    server_.fault("/api/oss/presign", "403");
    booth_->shoot(refused, "refused");
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Paused) == 1; }));
    EXPECT_TRUE(booth_->uploads.tasks().first()->error.contains("status 403"));
    // The server refuses no more by now, as the other guest's photo goes up. This one is paused
    // because its group is, without a refusal of its own.
    booth_->shoot(refused, "refused, too", 2);
    booth_->shoot(other, "of another guest");
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Success) == 1; }));
    EXPECT_EQ(count(UploadStatus::Paused), 2);
    // The pause has to outlast a restart. Only the retry below, which a person asks for, lets the
    // group go on.
    reopen();
    EXPECT_EQ(count(UploadStatus::Paused), 2);
    booth_->uploads.retryFailedUploads();
    expectAllThere();
}

// Whoever waits for the line, or sleeps, finds that the address is no longer good.
TEST_F(UploadsTest, AnAddressThatHasExpiredIsNoRefusal) {
    server_.signFor(2);
    server_.line("slow", 300'000);
    const Event event = booth_->add("婚礼");
    const PhotoGroup guest = booth_->guest(event);
    // Three uploads start at once, and each takes about 2.7 seconds for 800'000 bytes at 300'000 a
    // second. The fourth has to wait that long, and an address signed for it beforehand is stale
    // when its turn comes. It has to get a new one and not be paused as if refused.
    for (int index = 1; index <= 4; ++index)
        booth_->shoot(guest, QByteArray(800'000, char('a' + index)), index);
    expectAllThere();
    EXPECT_EQ(photosIn(server_).size(), 4);
}

// Two booths of a store, each with a guest at the same moments: behind its code a guest finds only its own photos.
TEST_F(UploadsTest, TwoBoothsNeverShareAPlace) {
    const Event event = booth_->add("婚礼");
    const QTemporaryDir folder;
    UploadBooth other(server_, folder.path());
    booth_->share();
    other.share();
    // Has to come after both booths have shared, or this one would not learn of the other and
    // could not keep clear of its batches.
    async::wait(booth_->machine.heartbeat()); // hears of the other one

    QSet<BatchId> places;
    QMap<QString, QString> expected;
    for (int pair = 0; pair < 100; ++pair) {
        // Only starts the group and hands back a future. Both booths are under way before either
        // is waited for, which brings their guests to the same moment.
        const auto start = [&event](UploadBooth &booth) {
            return async::Shared(booth.archive.startGroup({event.id, event.name})).future();
        };
        const std::pair<UploadBooth *, QFuture<PhotoGroup>> guests[]{{booth_.get(), start(*booth_)},
                                                                     {&other, start(other)}};
        for (const auto &[booth, started] : guests) {
            ASSERT_TRUE(waitFor([&, &started = started] { return started.isFinished(); }));
            const PhotoGroup guest = started.result();
            places << guest.batch;
            // Pairs 0, 10, and so on to 90 take a photo at each booth, which makes ten uploads per
            // booth and twenty objects. The other pairs only add their batches.
            if (pair % 10 > 0) continue; // so many photos would take a minute
            // Folder and batch make each content unique, so a photo in the wrong place would have
            // the wrong digest.
            const QString path = booth->shoot(guest, (booth->folder + guest.batch).toUtf8());
            expected[uploadKey(guest.batch, "beauty", path)] =
                QCryptographicHash::hash(readFile(path), QCryptographicHash::Md5).toHex();
        }
    }
    // 100 pairs make 200 groups. The set drops duplicates, so a single shared batch would leave
    // fewer.
    EXPECT_EQ(places.size(), 200);
    ASSERT_TRUE(waitFor(
        [&] { return count(UploadStatus::Success) == 10 && other.uploads.count(UploadStatus::Success) == 10; }));
    EXPECT_EQ(photosIn(server_), expected);
}

TEST_F(UploadsTest, UploadsRestWithTheirEvent) {
    const Event event = booth_->add("婚礼");
    // 1'000'000 bytes take about ten seconds on this line, so the event is removed in the middle
    // of the upload.
    server_.line("slow", 100'000);
    booth_->shoot(booth_->guest(event), QByteArray(1'000'000, 'a'));
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Uploading) == 1; }));
    async::wait(booth_->events.remove(event.id));
    // Read without waiting: the upload has to be paused by the time the removal is done.
    EXPECT_EQ(count(UploadStatus::Paused), 1);
    server_.line("good");
    reopen();
    // A retry must not send photos of an event that is gone. Restoring the event is what releases
    // them, without another retry.
    booth_->uploads.retryFailedUploads();
    EXPECT_EQ(count(UploadStatus::Paused), 1);
    async::wait(booth_->events.restore(event));
    expectAllThere();
}

TEST_F(UploadsTest, NoPhotoGoesToAnotherStore) {
    const Event wedding = booth_->add("婚礼");
    // Ties the event to the first store before anyone else signs in. Later checks compare this
    // owner with the store that is signed in.
    async::wait(booth_->owners.claim({wedding.id}, booth_->api.storeId()));
    const PhotoGroup guest = booth_->guest(wedding);
    // Holds the photo in the queue until the other store has signed in, so it would go up with the
    // wrong account if nothing stopped it.
    server_.fault("/api/oss/presign", "503", 1000);
    booth_->shoot(guest, "of the first store");
    ASSERT_TRUE(waitFor([this] { return booth_->uploads.tasks().first()->retries > 0; }));
    server_.call({"account", "13900000002", "another", "别家门店"});
    booth_->signIn("13900000002", "another");
    server_.heal();
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Paused) == 1; }));
    EXPECT_EQ(booth_->uploads.tasks().first()->pauseReason, pause_reason::accountChanged);
    // A new photo is paused as well, for its event still belongs to the first store, whoever is
    // signed in when it is taken.
    booth_->shoot(booth_->guest(wedding), "taken while the other store's people are signed in");
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Paused) == 2; }));
    booth_->uploads.retryFailedUploads();
    EXPECT_EQ(count(UploadStatus::Paused), 2);
    EXPECT_TRUE(photosIn(server_).isEmpty());

    booth_->signIn(server_.phone(), server_.password());
    async::wait(booth_->backfill.run());
    booth_->uploads.retryFailedUploads();
    expectAllThere();
    EXPECT_EQ(photosIn(server_).size(), 2);
}

TEST_F(UploadsTest, TroubleWithTheQueuesFileCostsNoPhoto) {
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    booth_->shoot(guest, "before");
    ASSERT_TRUE(allGoUp());
    {
        // The disk is full only within this block. The queue has to say so, and keep the task it
        // could not write.
        const FullDisk full;
        booth_->uploads.enqueueUpload({guest.batch, "beauty", folder_.filePath("none.jpg"), guest.event.eventId});
        EXPECT_TRUE(waitFor([this] { return !booth_->uploads.blockingMessage().isEmpty(); }));
    }
    async::wait(booth_->uploads.retryQueueStorage());
    EXPECT_EQ(booth_->uploads.blockingMessage(), "");
    // The file of that task was never there, so Failed is the proof that the task outlived the
    // full disk and was tried.
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Failed) == 1; }));

    booth_.reset();
    const QString queue = folder_.filePath("upload_queue.json");
    replaceFile(queue, "[{\"id\": \"upl");
    // Without the copy and the log there is nothing left to rebuild the list from, so the booth
    // has to start with a blocked queue. It must also leave the broken file as it is until someone
    // asks for a retry.
    QFile::remove(queue + ".bak");
    QFile::remove(queue + ".log");
    open();
    EXPECT_NE(booth_->uploads.blockingMessage(), "");
    EXPECT_EQ(readFile(queue), "[{\"id\": \"upl");
    booth_->shoot(guest, "meanwhile", 2);
    const qsizetype sent = signedPhotos();
    int restored = 0;
    const QObject listener;
    QObject::connect(&booth_->uploads, &CloudUpload::restored, &listener, [&restored] { ++restored; });
    // Started but not waited for, so the second call comes while the first is still at work. Both
    // have to end in one restoration.
    const async::Shared<void> firstPress(booth_->uploads.retryQueueStorage());
    async::wait(booth_->uploads.retryQueueStorage());
    EXPECT_EQ(restored, 1) << "or photos that came between two runs are gone from the list, and still go up";
    // "before" and "meanwhile". The first is already in the storage and has to be recognised
    // there, as the small number of requests below shows.
    ASSERT_TRUE(waitFor([this] { return count(UploadStatus::Success) == 2; }));
    expectAllThere();
    EXPECT_LE(signedPhotos(), sent + 2); // the new photo, and the group's manifest
}

TEST_F(UploadsTest, ShotsKnowHowFarTheirPhotosAre) {
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    CaptureTaskStore shots(folder_.path());
    // The test itself never touches the Upload lane. This object stands between the queue and the
    // shots and has to bring the lane to UploadCompleted when the photo is up.
    const UploadMarks marks(booth_->uploads, shots);
    const QString shot = async::wait(shots.registerTask({}, guest.event.eventId, guest.batch + "_shot01")).taskId;
    async::wait(shots.advanceTask(shot, CaptureTaskStatus::BeautyProcessed));
    booth_->shoot(guest, "photo");
    const auto status = [&] { return shots.find(shot)->laneStatus(CaptureTaskLane::Upload); };
    EXPECT_TRUE(waitFor([&] { return status() == CaptureTaskStatus::UploadCompleted; }));
    booth_->end(); // before the shots do
}

TEST_F(UploadsTest, TheServerKnowsAPhotographersPhotoByItsNumber) {
    const PhotoGroup photo = booth_->guest(booth_->add("婚礼"));
    // With the sink in place the photo would be queued before its record is changed below. It is
    // queued by hand once the number is in the record.
    booth_->archive.setUploadSink(nullptr);
    const QString path = booth_->shoot(photo, "photo"), record = batchRecordFile(photo.folder, photo.batch);
    QJsonObject facts = QJsonDocument::fromJson(readFile(record)).object();
    facts["sourceStamp"] = photo.batch;
    facts["sourceNumber"] = "P4711";
    replaceFile(record, QJsonDocument(facts).toJson());
    // A refused number must neither hold the photo back nor be sent again: the photo goes up, and
    // there is exactly one request.
    server_.fault("/api/machine/photographer-number", "400");
    booth_->uploads.enqueueUpload({photo.batch, "beauty", path, photo.event.eventId});
    expectAllThere();
    const QJsonArray told = server_.requests("/api/machine/photographer-number");
    ASSERT_EQ(told.size(), 1);
    EXPECT_EQ(QJsonDocument::fromJson(told[0]["body"].toString().toUtf8())["sourceNumber"], "P4711");
}

TEST_F(UploadsTest, ThePhoneHearsHowFarItsPrintIs) {
    async::wait(
        booth_->config.change([](Settings &settings) { settings.vendorPublicBase = "https://photos.example"; }));
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    const auto status = [&](bool isComposing = false) {
        return booth_->uploads.uploadStatusSummary(guest.batch, isComposing)["uploadStatus"].toString();
    };
    const auto save = [&](const char *content, int index) {
        const NewPhoto print{.content = content, .kind = PhotoKind::Composed, .index = index};
        async::wait(booth_->archive.save(guest, print));
    };
    // Nothing is queued yet, but a guest without a print is told to wait and not that something is
    // wrong.
    EXPECT_EQ(status(), "uploading");
    save("print", 1);
    ASSERT_TRUE(allGoUp());
    EXPECT_EQ(status(), "ready");
    EXPECT_EQ(booth_->uploads.uploadStatusSummary(guest.batch, false)["albumUrl"],
              "https://photos.example/e/" + guest.batch);
    // A print in the making outweighs those that are up, so "ready" turns back into "uploading".
    EXPECT_EQ(status(true), "uploading");
    server_.fault("/api/oss/presign", "403");
    save("another print", 2);
    EXPECT_TRUE(waitFor([&] { return status() == "failed"; }));
    // With prints no longer chosen the answer is "disabled", although one print is up and another
    // was refused. The setting is looked at before the tasks.
    async::wait(booth_->config.change([](Settings &settings) { settings.vendorUploadKinds = QStringList{"beauty"}; }));
    EXPECT_EQ(status(), "disabled");
}

// A season of old photos keeps nobody waiting who stands at the booth, nor do those that have failed for good.
TEST_F(UploadsTest, NewPhotosGoFirstAndWhatHasFailedLast) {
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    server_.fault("/api/oss/presign", "413");
    const QString tooLarge = booth_->shoot(guest, "too large");
    ASSERT_TRUE(waitFor([&] { return count(UploadStatus::Failed) == 1; }));
    const auto useStore = [&](const QString &id) {
        async::wait(booth_->config.change([&](Settings &settings) { settings.vendorStoreId = id; }));
    };
    const QString store = booth_->api.storeId();
    // Without a store the queue only collects, so its order is settled before the first request
    // leaves.
    useStore({}); // nothing goes up
    // The earlier photos are queued by hand, and the sink is put back for tonight's photo alone,
    // which is queued last and still has to go first.
    booth_->archive.setUploadSink(nullptr);
    for (int index = 2; index <= 9; ++index)
        booth_->uploads.enqueueUpload(
            {guest.batch, "beauty", booth_->shoot(guest, "earlier", index), guest.event.eventId});
    booth_->archive.setUploadSink(&booth_->uploads);
    const QString latest = booth_->shoot(guest, "tonight's", 10);
    // Puts the photo that was too large back among the waiting ones; it has to line up behind the
    // eight earlier ones and tonight's.
    booth_->uploads.retry([](const UploadTask &task) { return task.status == UploadStatus::Failed; });
    const qsizetype before = signedPhotos();
    server_.fault("/api/oss/presign", "500"); // the first request fails, and with it tonight's photo
    useStore(store);
    ASSERT_TRUE(allGoUp());
    QStringList order;
    for (const QJsonValue &request : server_.requests("/api/oss/presign"))
        order << request["body"].toString();
    // Drops the requests from before the store was set, and those for manifests, which have no
    // beauty photo in their key.
    order = order.sliced(before).filter("/beauty/");
    // The place of the first request that names the photo. Repeated requests stay in the list, so
    // later places include them.
    const auto placeOf = [&](const QString &photo) {
        return order.indexOf(order.filter(uploadKey(guest.batch, "beauty", photo)).value(0));
    };
    EXPECT_LT(placeOf(latest), 3); // so many start at once
    EXPECT_GE(placeOf(tooLarge), order.size() - 3);
}

TEST_F(UploadsTest, WhatIsDeletedNoLongerGoesUpAndWhatIsUpStays) {
    const PhotoGroup guest = booth_->guest(booth_->add("婚礼"));
    const QString up = booth_->shoot(guest, "up already");
    ASSERT_TRUE(allGoUp());
    const QMap<QString, QString> inCloud = photosIn(server_);
    server_.fault("/api/oss/presign", "503", 1000);
    // Both elements are made before the loop starts, so the second photo is already queued when
    // the first is removed.
    for (const QString &photo : {up, booth_->shoot(guest, "waits", 2)}) {
        ASSERT_TRUE(QFile::remove(photo));
        booth_->uploads.remove(guest.batch, photo);
    }
    server_.heal();
    reopen();
    async::wait(booth_->backfill.run());
    EXPECT_EQ(count(UploadStatus::Pending) + count(UploadStatus::Uploading) + count(UploadStatus::Failed), 0);
    // The disk no longer has either photo, so the storage is compared with its earlier state. The
    // one that was up stays in the album, and the one that waited never gets there.
    EXPECT_EQ(photosIn(server_), inCloud);
}

TEST_F(UploadsTest, PeopleCanChangeTheAlbumInTheCloud) {
    const Event event = booth_->add("婚礼");
    booth_->shoot(booth_->guest(event), "photo");
    ASSERT_TRUE(allGoUp());
    WorkspaceAlbums albums(booth_->api);
    const QList<WorkspaceAlbum> all = async::wait(albums.list());
    ASSERT_EQ(all.size(), 1);
    EXPECT_EQ(all[0].eventName, "婚礼");
    EXPECT_EQ(all[0].photoCount, 1);

    // Goes to the album past the booth's queue and disk, so the count of two below comes from the
    // cloud alone.
    async::wait(albums.add(event.id, "from a phone"));
    const QList<WorkspaceAlbum::Photo> photos = async::wait(albums.open(event.id)).photos;
    ASSERT_EQ(photos.size(), 2);
    // Collected first and then searched, since nothing here relies on the order in which an album
    // lists its photos.
    QByteArrayList pictures;
    for (const WorkspaceAlbum::Photo &photo : photos)
        pictures << async::wait(albums.picture(photo));
    EXPECT_TRUE(pictures.contains("photo") && pictures.contains("from a phone"));
    async::wait(albums.remove(event.id, {photos[0].key}));
    EXPECT_EQ(async::wait(albums.open(event.id)).photos.size(), 1);
    EXPECT_THROW(async::wait(albums.open("evt-unknown")), Problem);
    EXPECT_THROW(async::wait(albums.picture({"", "https://elsewhere.example/x"})), Problem);
}

// ---- Booths that are killed, over a line that breaks. KIOSK_KILLS sets how often.

// Takes photos until it is killed.
TEST(Uploads, BoothAtWork) {
    // Set only by the parent test. In an ordinary run it is empty, and the endless loop below is
    // skipped.
    const QString folder = qEnvironmentVariable("KIOSK_BOOTH_FOLDER");
    if (folder.isEmpty()) GTEST_SKIP() << "the child of the next test";
    // The parent joins what its server told with spaces, and it is split here again, so the child
    // works with the parent's server.
    const MakerServer server(qEnvironmentVariable("KIOSK_SERVER").split(' '));
    UploadBooth booth(server, folder);
    // Seeded with the process number, so each child takes other photos than the one before it.
    QRandomGenerator random(quint32(::getpid()));
    const Event event = booth.events.events().first();
    while (true) {
        const PhotoGroup guest = booth.guest(event);
        for (int index : {1, 2, 1, 3}) { // the first photo is made anew
            // From 4'000 to just under 4'000'000 bytes, in whole words of four, so the random
            // numbers fill the photo to its end.
            QByteArray photo(random.bounded(1000, 1'000'000) * 4, 0);
            random.fillRange(reinterpret_cast<quint32 *>(photo.data()), photo.size() / 4);
            booth.shoot(guest, photo, index);
            QTest::qWait(random.bounded(50));
        }
    }
}

TEST_F(UploadsTest, KillsAndBadLinesCostNoPhoto) {
    booth_->add("婚礼");
    // The event is stored by now. The booth has to end, because the child opens the same folder.
    booth_.reset();
    // A fixed seed gives the same random numbers in each run, though the moment of a kill still
    // depends on how fast the child works.
    QRandomGenerator random(20);
    const int kills = qEnvironmentVariable("KIOSK_KILLS", "4").toInt();
    const std::pair<const char *, int> lines[] = {
        {"cut", 1'000'000}, {"slow", 3'000'000}, {"login-page", 0}, {"down", 0}, {"good", 0}};
    const char *const faults[] = {"lost", "cut", "503", "login-page"};
    const auto photos = [this] { return QDir(folder_.filePath("photos/婚礼/美颜图")).count(); };
    for (int kill = 0; kill < kills; ++kill) {
        // Takes the lines in turn. The usual four kills go through "cut", "slow", "login-page" and
        // "down"; "good" is reached from the fifth on.
        const auto &[line, amount] = lines[kill % std::size(lines)];
        server_.line(line, amount);
        server_.fault("/api/oss/presign", faults[random.bounded(int(std::size(faults)))], random.bounded(3));
        QProcess child;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("KIOSK_BOOTH_FOLDER", folder_.path());
        environment.insert("KIOSK_SERVER", server_.told().join(' '));
        child.setProcessEnvironment(environment);
        child.setProcessChannelMode(QProcess::ForwardedChannels);
        child.start(QCoreApplication::applicationFilePath(), {"--gtest_filter=Uploads.BoothAtWork"});
        // Waits until the folder has three more entries, so each child is killed at work and not
        // while starting. The call that looks for an early end is also the pause of 20
        // milliseconds between two looks.
        for (const auto before = photos(); photos() < before + 3;)
            ASSERT_FALSE(child.waitForFinished(20)) << "it ended by itself";
        // Up to a second more, so the kills fall on different moments of saving, queueing and
        // uploading.
        child.waitForFinished(random.bounded(1000));
        child.kill();
        // The killed process has to be gone before the next child, or the booth at the end, opens
        // the folder.
        child.waitForFinished();
    }
    server_.line("good");
    server_.heal();
    open();
    async::wait(booth_->backfill.run());
    expectAllThere();
    // Keeps the comparison from passing on nearly empty sets: four kills have to leave at least
    // eight photos.
    EXPECT_GE(photosIn(server_).size(), 2 * kills);
}
