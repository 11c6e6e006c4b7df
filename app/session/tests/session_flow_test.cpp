/*
 * Plays guest sessions from the first tap to the print and checks what the flow, the files and the
 * records say afterwards. The usual path is begin(), shoot(), a wait for the review, and
 * keepShot(), which goes on to the next photo or completes the set. Into this path the tests put
 * failing cameras, blocked disks, deleted events and guests who leave early. Saving and retouching
 * go on beside the flow, so tests wait for a state with waitFor() and call async::finishAll()
 * before they count files.
 */
#include "session/session_alarms.h"
#include "session/session_gif.h"
#include "session/tests/played_session.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QSignalSpy>
#include <random>
#include <sys/file.h>

using namespace std::chrono_literals;

// Each test gets a new object, and with it its own folder, database and camera. As the second
// base, PlayedSession is torn down first, while the test can still report failures.
struct SessionFlowTest : testing::Test, PlayedSession {};

// Two photos with one retake make three shots: a second tap on shoot() and a second one on
// retakeShot() must not add to them.
TEST_F(SessionFlowTest, TakesReviewsAndKeepsAllPhotos) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    begin(2);
    flow.shoot();
    flow.shoot(); // a second tap
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    flow.retakeShot();
    flow.retakeShot();
    // The count is part of the condition so that the review of the first photo can't end the wait.
    ASSERT_TRUE(waitFor([this] { return played.shots == 2 && flow.isReviewOpen(); }));
    EXPECT_EQ(flow.currentSlot(), 0);
    flow.keepShot();
    // No shoot() is needed here: keeping a photo starts the next one by itself.
    ASSERT_TRUE(waitFor([this] { return flow.currentSlot() == 1 && flow.isReviewOpen(); }));
    EXPECT_TRUE(completed.isEmpty());
    flow.keepShot();
    ASSERT_TRUE(waitFor([&] { return completed.size() == 1; }));
    EXPECT_EQ(played.shots, 3);

    const PhotoGroup group = async::wait(sessionFolder.group());
    const QByteArray print = async::wait(composition.take(flow.design(), flow.shots(), flow.look(), group));
    EXPECT_FALSE(QImage::fromData(print).isNull());
    // The shot's task id is there once the photo has been saved, so the saving must be over before
    // it is read.
    EXPECT_TRUE(async::finishAll(30s));
    const QString taskId = flow.shots()[0]->taskId;
    const QString path = async::wait(variants.store({print, group, flow.design(), {taskId}, flow.recordId()}));
    EXPECT_EQ(readFile(path).size(), print.size());
    EXPECT_EQ(records.records()[0].compositePath, path);
    EXPECT_EQ(tasks.find(taskId)->status, CaptureTaskStatus::Composed);
    EXPECT_EQ(files("合成图").size(), 1);
    // Three photos were taken, but the one that was retaken counts neither among these files nor
    // in the event's number of shots.
    EXPECT_EQ(files("原图").size(), 2);
    EXPECT_EQ(events.activeEvent()->shotCount, 2);
}

// The film is made by itself once the set is complete, and made again when one of its photos is
// replaced.
TEST_F(SessionFlowTest, ASetOfPhotosBecomesAFilm) {
    SessionGif gif(flow, sessionFolder, composition, archive);
    QStringList films;
    QObject::connect(&archive, &PhotoArchive::photoSaved, &flow, [&](const SavedPhoto &photo) {
        if (photo.kind == PhotoKind::Gif) films << photo.path;
        EXPECT_TRUE(sessionFolder.isWriting()) << "or the files of a deleted event would move meanwhile";
    });
    // The preset makes retouched photos differ from plain ones, so the comparison of bytes below
    // can tell which of them the film was made of.
    async::wait(beautySettings.applyPreset("__sys_natural__"));
    begin(2);
    flow.shoot();
    for (int slot = 0; slot < 2; ++slot) {
        ASSERT_TRUE(waitFor([&] { return flow.currentSlot() == slot && flow.isReviewOpen(); }));
        flow.keepShot();
    }
    ASSERT_TRUE(waitFor([&] { return films.size() == 1; }));
    EXPECT_TRUE(readFile(films[0]).startsWith("GIF89a"));
    EXPECT_EQ(readFile(films[0]), gifOf(async::wait(PreComposition::retouched(flow.shots()))));

    flow.shootAgain(0); // its new film takes the place of the first one
    flow.shoot();
    // The set was complete, so the new photo completes it again without keepShot(). Two films have
    // been saved by now, but one file is left.
    ASSERT_TRUE(waitFor([&] { return films.size() == 2; }));
    EXPECT_EQ(files("gif动图").size(), 1);
}

// A print is prepared as soon as the photo is there. If the look changes afterwards, take() must
// not hand out the prepared one.
TEST_F(SessionFlowTest, ThePrintShowsWhatWasChosenAfterTheLastShot) {
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); })); // a print without it is being made
    QImage green(300, 300, QImage::Format_RGB32);
    green.fill(Qt::green);
    QBuffer picture;
    green.save(&picture, "JPG");
    PhotoLook look = flow.look();
    // "0" is the id of the design's one photo element, so the green picture belongs to that photo.
    look.framePictures["0"] = {picture.data(), "anime"};
    const PhotoGroup group = async::wait(sessionFolder.group());
    const QImage print = QImage::fromData(async::wait(composition.take(flow.design(), flow.shots(), look, group)));
    // With one photo, its middle is the middle of the print. Pure green is 0, 255, 0; the bounds
    // leave room for what JPEG changes.
    EXPECT_GT(print.pixelColor(print.rect().center()).green(), 200);
    EXPECT_LT(print.pixelColor(print.rect().center()).red(), 50);
}

// Collects the signals in one list, so that their order is checked along with their content.
TEST_F(SessionFlowTest, TellsWhatHappensAndGoesOnWithAnotherTemplate) {
    QStringList told;
    QObject::connect(&flow, &SessionFlow::groupStarted, [&](const PhotoGroup &group) { told << group.batch; });
    QObject::connect(&flow, &SessionFlow::shotTaken, [&](int slot) {
        // Whoever hears of a shot must find it in shots() already.
        EXPECT_TRUE(flow.shots()[slot]);
        told << QString::number(slot);
    });
    QObject::connect(&flow, &SessionFlow::ended, [&](SessionStatus how) {
        EXPECT_EQ(how, SessionStatus::Completed);
        told << flow.recordId();
    });
    begin(2);
    // Another design before the first photo starts no new group: the list at the end holds one
    // batch for both.
    flow.changeDesign(designWith(3)); // before any photo
    const QString first = async::wait(sessionFolder.group()).batch;
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    Template other = designWith(1);
    other.name = "Other";
    // Now there is a photo, so the set is given up: the slot is empty, and the next photos get a
    // group of their own.
    flow.changeDesign(other); // in the middle of the review
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Ready);
    EXPECT_FALSE(flow.shots()[0]);
    const QString second = async::wait(sessionFolder.group()).batch;
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    flow.keepShot();
    ASSERT_TRUE(waitFor([this] { return flow.isComplete() && flow.stage() == SessionFlow::Stage::Ready; }));
    flow.end(SessionStatus::Completed);
    EXPECT_TRUE(async::finishAll(30s));
    // Both sets belong to one visit and share a record, which names the last template. The photo
    // of the set that was given up stays on the disk, hence two originals.
    ASSERT_EQ(records.records().size(), 1);
    EXPECT_EQ(records.records()[0].templateName, "Other");
    EXPECT_EQ(told, QStringList({first, "0", second, "0", records.records()[0].id}));
    EXPECT_EQ(originals(), 2);
}

// The first guest's print is asked for when the next guest's is already in the making. It must be
// made from the shots and the group that are handed in, not from what is being prepared.
TEST_F(SessionFlowTest, NoGuestGetsTheNextOnesPrint) {
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    // These shared pointers keep the first guest's shots alive after the flow has moved on.
    const PreComposition::Shots shots = flow.shots();
    const PhotoGroup group = async::wait(sessionFolder.group());
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); })); // their print is being made
    const QByteArray late = async::wait(composition.take(flow.design(), shots, flow.look(), group));
    const PhotoGroup nextGroup = async::wait(sessionFolder.group());
    const QByteArray next = async::wait(composition.take(flow.design(), flow.shots(), flow.look(), nextGroup));
    // The camera gave both guests the same picture, so the prints can't differ by the photo
    // itself.
    EXPECT_NE(late, next);
}

// Builds the shot by hand to control the order: the print is prepared first, and the retouched
// photo arrives after that.
TEST_F(SessionFlowTest, ALateRetouchStillReachesThePaper) {
    begin(1);
    const auto shot = std::make_shared<SessionShot>();
    shot->photo = played.photo;
    composition.start(flow.design(), {shot}, {});
    async::wait(composition.settled()); // without the retouched photo
    QImage white(300, 200, QImage::Format_RGB32);
    white.fill(Qt::white);
    QBuffer retouched;
    white.save(&retouched, "JPG");
    shot->retouch = QtFuture::makeReadyFuture(retouched.data());
    const PhotoGroup group = async::wait(sessionFolder.group());
    const QByteArray print = async::wait(composition.take(flow.design(), {shot}, {}, group));
    // After drop() the print has to be made anew, with the retouched photo. If the first one is
    // equal, it had the retouch too and was not the one prepared earlier.
    composition.drop();
    EXPECT_EQ(print, async::wait(composition.take(flow.design(), {shot}, {}, group)));
}

// An empty group offers no folder in an album, so store() returns no path. The record must still
// lead to a file with the print's bytes.
TEST_F(SessionFlowTest, AnAlbumThatTakesNothingLosesNoPrint) {
    begin(1);
    EXPECT_EQ(async::wait(variants.store({"a print", PhotoGroup(), {}, {}, flow.recordId()})), QString());
    EXPECT_EQ(readFile(records.records()[0].compositePath), "a print");
}

// The file is put there before the guest begins, so that the numbering meets it from the start. A
// missing number may not cost the guest the print.
TEST_F(SessionFlowTest, WhereNoNumberCanBeGivenThePrintHasNone) {
    replaceFile(folder.filePath("photo_numbers"), "a file where the folder should be");
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    const PhotoGroup group = async::wait(sessionFolder.group());
    const QByteArray print = async::wait(composition.take(flow.design(), flow.shots(), flow.look(), group));
    EXPECT_FALSE(QImage::fromData(print).isNull());
}

// Another booth deletes the event during the session, and the print is stored after that. It must
// lie in the group's folder, where it is found again once the event is back.
TEST_F(SessionFlowTest, APrintComesBackWithItsEvent) {
    begin(1);
    const PhotoGroup group = async::wait(sessionFolder.group());
    const QString id = group.event.eventId;
    // A copy, because the event is needed again after the merge that deletes it.
    Event event = *events.find(id);
    // One second ahead, so that the deletion is newer than what this booth has done to the event.
    // The return below is dated one millisecond later still and so wins over it.
    const qint64 later = QDateTime::currentMSecsSinceEpoch() + 1000;
    async::wait(events.merge({{}, {{id, later}}})); // by another booth, under the guests' hands
    ASSERT_TRUE(events.isDeleted(id));
    const QString path = async::wait(variants.store({played.photo, group, {}, {}, flow.recordId()}));
    EXPECT_TRUE(path.startsWith(group.folder)) << path.toStdString();
    EXPECT_EQ(records.records()[0].compositePath, path);
    event.updatedAt = later + 1;
    async::wait(events.merge({{toCloudJson(event)}, {}}));
    const QList<FoundPhoto> prints = async::wait(folders.photosOf(id, {PhotoKind::Composed}));
    ASSERT_EQ(prints.size(), 1);
    EXPECT_EQ(prints[0].path, path);
}

// The second of two photos fails. The first one stays, the flow is ready again, and the next
// shoot() fills the slot that is still empty.
TEST_F(SessionFlowTest, GoesOnAfterAFailedShot) {
    begin(2);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    // Set before keepShot(), which takes the next photo at once.
    played.failures = 1;
    QSignalSpy failed(&flow, &SessionFlow::shotFailed);
    flow.keepShot();
    ASSERT_TRUE(waitFor([this] { return flow.stage() == SessionFlow::Stage::Ready; }));
    // The flow gives a code for the guest's screen, while the signal carries the camera's own
    // words.
    EXPECT_EQ(flow.error(), "shot_failed");
    ASSERT_EQ(failed.size(), 1);
    EXPECT_TRUE(failed[0][0].toString().contains("相机忙"));
    ASSERT_TRUE(flow.shots()[0]);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    EXPECT_EQ(flow.currentSlot(), 1);
}

// The operator's setting names a camera that isn't there. The session takes the one it finds but
// leaves the setting alone.
TEST_F(SessionFlowTest, AnotherCameraStandsInForTheOperatorsOne) {
    async::wait(cameraConfig.change([](CameraConfig &config) { config.cameraName = "Missing"; }));
    begin(1);
    EXPECT_EQ(camera.key(), "played:1");
    EXPECT_EQ(cameraConfig.current().cameraName, "Missing"); // taken again when it is back
}

TEST_F(SessionFlowTest, AWebcamThatTheOperatorDidNotChooseGivesWayToABetterCamera) {
    struct : PlayedCamera {
        QString id() const override { return "webcam"; }
        QCoro::Task<CameraList> listDevices() override { co_return CameraList{{.id = "webcam:1", .name = "Built-in"}}; }
    } webcam;
    registry.add(webcam);
    // With the better camera gone, the webcam is the one that can be found.
    played.plug(false);
    begin(1);
    EXPECT_EQ(camera.key(), "webcam:1");
    played.plug(true);
    // A guest's pick holds against the better camera that has just come back, but for this
    // session's camera object alone.
    camera.pick("webcam:1"); // by a guest
    EXPECT_EQ(camera.key(), "webcam:1");
    for (const bool isChosen : {false, true}) {
        if (isChosen) async::wait(hub.chooseForGuests("webcam:1")); // as the console does
        EXPECT_TRUE(async::finishAll(30s));
        // A new object knows nothing of that pick. In the first round it goes back to the better
        // camera; in the second the operator has chosen the webcam, and it stays.
        SessionCamera next(hub, cameraConfig);
        async::wait(next.find());
        EXPECT_EQ(next.key(), isChosen ? "webcam:1" : "played:1");
    }
}

// The operator's camera is the one named "Played", and a second one is there to stand in for it.
TEST_F(SessionFlowTest, ACameraWhoseCableSlipsTakesTheNextPhotoAgain) {
    played.others = {{.id = "played:2", .name = "Built-in"}};
    async::wait(cameraConfig.change([](CameraConfig &config) { config.cameraName = "Played"; }));
    begin(1);
    camera.hold(true); // between two of the guest's photos
    for (const char *expected : {"played:2", "played:1"}) {
        played.plug(!played.plugged);
        EXPECT_TRUE(waitFor([&] { return camera.key() == expected; })) << expected;
    }
}

// No other camera is there, so the shot is given up: the flow is ready again, names the reason and
// leaves no countdown on the screen.
TEST_F(SessionFlowTest, ACameraThatIsPulledEndsTheCountdown) {
    async::wait(config.change([](Settings &settings) { settings.countdownSeconds = 3; }));
    begin(1);
    flow.shoot();
    played.plug(false);
    ASSERT_TRUE(waitFor([this] { return flow.stage() == SessionFlow::Stage::Ready; }));
    EXPECT_EQ(flow.error(), "shot_no_camera");
    EXPECT_EQ(flow.countdown(), 0);
}

// What counts is whether a camera is there when the photo is due, not whether it was there all the
// time.
TEST_F(SessionFlowTest, ACableThatSlipsDuringTheCountdownCostsNoPhoto) {
    async::wait(config.change([](Settings &settings) { settings.countdownSeconds = 2; }));
    begin(1);
    flow.shoot();
    played.plug(false);
    // The countdown goes from 2 to 1 although there is no camera, which shows that the loss alone
    // doesn't end it.
    ASSERT_TRUE(waitFor([this] { return flow.countdown() == 1; }));
    EXPECT_EQ(camera.key(), QString());
    played.plug(true);
    EXPECT_TRUE(waitFor([this] { return flow.isReviewOpen(); })) << flow.error().toStdString();
}

// Guests change while the camera still works. The photo belongs to whoever pressed, even if it
// comes when the next one is at the booth.
TEST_F(SessionFlowTest, ALatePhotoIsNotTheNextGuests) {
    begin(1);
    played.delay = 200ms;
    flow.shoot();
    // The camera has begun but needs 200 ms, so the next guest starts before the photo is there.
    ASSERT_TRUE(waitFor([this] { return played.shots == 1; }));
    const QString batch = async::wait(sessionFolder.group()).batch;
    begin(1);
    EXPECT_EQ(records.records().size(), 2);
    // The newest record comes first, so the guest who left is at 1.
    EXPECT_EQ(records.records()[1].status, SessionStatus::Cancelled);
    // Longer than the camera's delay, so the late photo has come by the time the checks below look
    // for it.
    QTest::qWait(300);
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Ready);
    EXPECT_FALSE(flow.shots()[0]);
    EXPECT_TRUE(flow.picture().isNull());

    EXPECT_TRUE(async::finishAll(30s)); // but it is kept, as the first guest's
    EXPECT_EQ(files("原图").size(), 1);
    // The folder doesn't say whose photo it is; the shot's id does, as it starts with the batch of
    // its group.
    EXPECT_TRUE(tasks.tasksOfEvent(events.activeEvent()->id).first().shotId.startsWith(batch));

    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return played.shots == 2; }));
    begin(1); // presses while the camera still works, and leaves: nobody takes their photo
    flow.shoot();
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    // The first guest's shot, the second's and the last one's. The guest in between pressed and
    // left while the camera was busy, and for them it was not started.
    EXPECT_EQ(played.shots, 3);
    flow.keepShot();
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(files("原图").size(), 3);
}

// The camera reports a failure and delivers the photo later, when other guests are there. The id
// of the shot leads it back to its group.
TEST_F(SessionFlowTest, APhotoThatComesAfterItsShotHadFailedIsKeptWithItsGuests) {
    begin(1);
    played.failures = 1;
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return !flow.error().isEmpty(); }));
    const PhotoGroup first = async::wait(sessionFolder.group());
    // Read before the next guest shoots, which overwrites it.
    const QString shot = played.shotId;
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));

    const PhotoGroup second = async::wait(sessionFolder.group());
    QSignalSpy guests(&flow, &SessionFlow::groupStarted);
    emit played.photoCameLate({"played:1", shot, played.photo});
    emit played.photoCameLate({"played:1", shot, played.photo}); // two files of one shot are two photos
    emit played.photoCameLate({"played:1", {}, played.photo});   // somebody has pressed the camera's own button
    // One photo of the second guest's own, two under the failed shot's id and one without an id
    // make four.
    EXPECT_TRUE(waitFor([this] { return originals() == 4; }));
    int ofFirst = 0, ofSecond = 0;
    for (const CaptureTask &task : tasks.tasksOfEvent(first.event.eventId)) {
        ofFirst += task.shotId.startsWith(first.batch);
        ofSecond += task.shotId.startsWith(second.batch);
    }
    EXPECT_EQ(ofFirst, 2);
    EXPECT_EQ(ofSecond, 1) << "nobody's photo is theirs";
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Review); // the guest at the booth sees nothing of it
    EXPECT_TRUE(guests.isEmpty()) << "no other one has come";
}

// With the automatic advance on, a review usually has a clock. While it is held there is none, and
// it starts when the hold ends.
TEST_F(SessionFlowTest, NoClockDecidesWhileTheGuestLooksAtACode) {
    async::wait(config.change([](Settings &settings) { settings.reviewAutoAdvance = true; }));
    begin(1);
    QObject::connect(&flow, &SessionFlow::changed, [this] {
        // True from the moment the review begins until its photo can be seen. After that the
        // handler does nothing, so it can't take back the release below.
        const bool isFirstGlance = flow.stage() == SessionFlow::Stage::Review && !flow.isReviewOpen();
        if (isFirstGlance) flow.holdReview(true); // before the photo is ready
    });
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    EXPECT_EQ(flow.reviewSecondsLeft(), 0);
    flow.holdReview(false);
    EXPECT_GT(flow.reviewSecondsLeft(), 0);
}

// Both cameras bear the same name, so here they can be told apart by their id alone.
TEST_F(SessionFlowTest, ASpareCameraGivesWayWhenTheChosenOneIsBack) {
    played.others = {{.id = "played:2", .name = "Played"}};
    // The camera was there already; this call makes the spare one in the list known.
    played.plug(true);
    async::wait(hub.connectCamera("played:1"));
    begin(1);
    EXPECT_EQ(camera.key(), "played:1");
    played.plug(false);
    // The spare steps in for the guest who is there, and the next guest keeps it as long as the
    // chosen one is away.
    ASSERT_TRUE(waitFor([this] { return camera.key() == "played:2"; }));
    begin(1);
    EXPECT_EQ(camera.key(), "played:2");
    played.plug(true);
    begin(1);
    EXPECT_TRUE(waitFor([this] { return camera.key() == "played:1"; }));
}

// The review opens without waiting for the retouch, and the picture is exchanged when that is
// done.
TEST_F(SessionFlowTest, RetouchesBesideTheGuest) {
    async::wait(beautySettings.applyPreset("__sys_natural__"));
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    ASSERT_TRUE(waitFor([this] { return flow.shots()[0]->picture != flow.shots()[0]->plainPicture; }));
    EXPECT_NE(flow.shots()[0]->best(), flow.shots()[0]->photo);
    flow.keepShot();
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(files("美颜图").size(), 1);

    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    // The guest leaves from the review, without keepShot(). Their retouched photo must still be
    // saved, as the second file.
    flow.end(SessionStatus::Completed); // the retouch goes on
    begin(1);
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(files("美颜图").size(), 2);
}

// A whole set has one photo replaced, and the first try fails. The old photo stays in its slot
// until a new one has come.
TEST_F(SessionFlowTest, ShootsOnePhotoAgainAndKeepsTheOldOneUntilThen) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    begin(2);
    flow.shoot();
    for (int slot : {0, 1}) {
        ASSERT_TRUE(waitFor([=, this] { return flow.currentSlot() == slot && flow.isReviewOpen(); }));
        flow.keepShot();
    }
    ASSERT_TRUE(waitFor([&] { return completed.size() == 1; }));
    const SessionShotPtr old = flow.shots()[1];
    flow.shootAgain(1);
    played.failures = 1;
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return !flow.error().isEmpty(); }));
    // Compares the pointers, so even a copy of the old shot would not pass.
    EXPECT_EQ(flow.shots()[1], old);
    flow.shoot();
    ASSERT_TRUE(waitFor([&] { return completed.size() == 2; }));
    EXPECT_NE(flow.shots()[1], old);
}

// Here the retake fails before any print has been made. The guest can shoot again or go back to
// the photo they had.
TEST_F(SessionFlowTest, ACameraThatFailsWhenAPhotoIsTakenAgainAtOnceLosesNoPrint) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    // Sets the failure first, because a retake starts the camera at once, and returns when the
    // flow shows the error.
    const auto failAgain = [this] {
        played.failures = 1;
        flow.retakeShot();
        return waitFor([this] { return !flow.error().isEmpty(); });
    };
    ASSERT_TRUE(failAgain());
    flow.shoot();
    // The set has not been completed yet, so the new photo is reviewed and not taken over at once.
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); })) << "no print has shown it yet";
    const SessionShotPtr old = flow.shots()[0];
    ASSERT_TRUE(failAgain());
    EXPECT_TRUE(completed.isEmpty());
    // The old photo now counts as kept, and as it is the only one, that completes the set for the
    // first time.
    EXPECT_TRUE(flow.keepOldShots());
    EXPECT_EQ(completed.size(), 1);
    EXPECT_EQ(flow.shots()[0], old);
}

// The guest asks for a new photo and changes their mind while the camera is working. The old one
// stays, and the late one is saved but not shown.
TEST_F(SessionFlowTest, AShotThatIsGivenUpReplacesNoPhoto) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    begin(1);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    flow.keepShot();
    ASSERT_TRUE(waitFor([&] { return completed.size() == 1; }));
    const SessionShotPtr old = flow.shots()[0];
    played.delay = 100ms;
    // One number serves two counts: the camera has then begun its second or third shot, and the
    // set has been completed as often, since going back completes it again.
    for (int shot : {2, 3}) {
        flow.shootAgain(0);
        flow.shoot();
        ASSERT_TRUE(waitFor([=, this] { return played.shots == shot; }));
        EXPECT_TRUE(flow.keepOldShots());
        EXPECT_EQ(completed.size(), shot);
        // Lets the late photo arrive before the next round, so that it is known to have changed
        // nothing.
        EXPECT_TRUE(async::finishAll(30s));
    }
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Ready);
    EXPECT_EQ(flow.shots()[0], old);
    // The first photo and the two that were given up.
    EXPECT_EQ(originals(), 3); // nor is any of them lost
}

// Whoever has tapped by mistake, or whose camera fails now, has a print.
TEST_F(SessionFlowTest, AWholeSetCanBeHadBackUntilTheFirstNewPhoto) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    begin(2);
    flow.shoot();
    // Calls keepShot() at each look, which takes the set through both reviews without waiting for
    // them one by one.
    ASSERT_TRUE(waitFor([&] {
        flow.keepShot();
        return completed.size() == 1;
    }));
    const auto shots = flow.shots();
    const BatchId batch = async::wait(sessionFolder.group()).batch;
    QStringList told;
    QObject::connect(&flow, &SessionFlow::groupStarted, [&](const PhotoGroup &group) { told << group.batch; });
    flow.changeDesign(designWith(1));
    EXPECT_TRUE(flow.keepOldShots()); // at once
    EXPECT_TRUE(async::finishAll(30s));
    // The old batch is announced again. The set that was started in between is not, because the
    // guest went back before its folder was ready.
    EXPECT_EQ(told, QStringList{batch});
    flow.changeDesign(designWith(1));
    EXPECT_FALSE(flow.isComplete());
    played.failures = 1;
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return !flow.error().isEmpty(); }));
    EXPECT_TRUE(flow.keepOldShots());
    // Once for the set itself and once for each return to it.
    EXPECT_EQ(completed.size(), 3);
    EXPECT_EQ(told.last(), batch);
    EXPECT_EQ(flow.shots(), shots);
    // Going back restores the old design with its two photos, not just the shots.
    EXPECT_EQ(flow.design().elements.size(), 2);
    EXPECT_EQ(async::wait(sessionFolder.group()).batch, batch);

    flow.changeDesign(flow.design());
    // The same design begins a new set too, and the old print can be had until its first photo is
    // there. After that there is no way back, and the batch is a new one.
    EXPECT_TRUE(flow.hasPrint());
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    EXPECT_FALSE(flow.hasPrint());
    EXPECT_FALSE(flow.keepOldShots());
    EXPECT_NE(async::wait(sessionFolder.group()).batch, batch);
}

// Its disk was asleep when the guest began.
TEST_F(SessionFlowTest, ASetThatIsHadBackHasItsPageAlsoWhileItsFolderIsMade) {
    SessionFolder album{today, archive, tasks, 1h};
    QStringList told;
    QObject::connect(&album, &SessionFolder::groupStarted, [&](const PhotoGroup &group) { told << group.batch; });
    // Starts a set without waiting for its folder and returns its place at once, so the next calls
    // run while the folder is still being made.
    const auto startSet = [&album] {
        async::detach(&album, album.start(), [](const Problem &) {});
        return album.place();
    };
    const SessionFolder::Place first = startSet();
    startSet();
    // Back to the first set before either folder is ready. Its group must then be announced, and
    // exactly once.
    album.goBack(first);
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(told, QStringList{async::wait(album.group()).batch});
}

TEST_F(SessionFlowTest, KeepsAPhotoThatItCannotShow) {
    begin(1);
    // The first 2000 bytes are no whole photo, so the flow reports an error. The file from the
    // camera is saved as it is.
    played.photo.truncate(2000);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return !flow.error().isEmpty(); }));
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(originals(), 1);
}

// A slot is taken again while another one is still empty. The set is not complete then, so the new
// photo gets its own review.
TEST_F(SessionFlowTest, ShowsAPhotoTakenAgainBeforeItGoesOn) {
    begin(2);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    played.failures = 1;
    flow.keepShot();
    ASSERT_TRUE(waitFor([this] { return flow.stage() == SessionFlow::Stage::Ready; }));
    flow.shootAgain(0);
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    EXPECT_EQ(flow.currentSlot(), 0);
    flow.keepShot();
    // keepShot() goes on to the slot whose shot had failed and takes its photo without another
    // shoot().
    ASSERT_TRUE(waitFor([this] { return flow.currentSlot() == 1 && flow.isReviewOpen(); }));
}

// Files stand where the folders for photos should be, so nothing can be saved, yet both guests get
// through their sessions.
TEST_F(SessionFlowTest, KeepsPhotosUntilTheDiskHasRoomAgain) {
    const QStringList roots{folder.filePath("photos"), folder.filePath("晴岚映像拍摄记录")};
    for (const QString &root : roots)
        replaceFile(root, "in the way");
    QSignalSpy held(&sessionFolder, &SessionFolder::photoHeld);
    for (int guest : {1, 2}) {
        begin(1);
        flow.shoot();
        ASSERT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
        flow.keepShot();
        ASSERT_TRUE(waitFor([&] { return held.size() == guest; }));
    }
    QSignalSpy guests(&flow, &SessionFlow::groupStarted);
    for (const QString &root : roots)
        QFile::remove(root);
    // The test asks for nothing here: the held photos are saved by themselves once the way is
    // free.
    EXPECT_TRUE(waitFor([this] { return originals() == 2; }));
    EXPECT_EQ(guests.size(), 1) << "only the place of the one who is there";
}

// The same event is told twice. With guests present the notice is meant for them and leaves the
// reason out; without them it ends with the reason.
TEST_F(SessionFlowTest, GuestsReadWhatHelpsThemAndTheOperatorTheReason) {
    NoticeService notices;
    SessionAlarms alarms(sessionFolder, folders, notices, locale);
    const PrintJob failed{.sessionRef = "PB1", .status = PrintJobStatus::Error, .outputMessage = "卡纸"};
    alarms.hearOfPrint(failed); // nothing was printed yet: it will be tried again
    EXPECT_EQ(notices.text(), QString());
    PrintJob attempted = failed;
    // From now on the job has tried to print on paper, and its failure is worth a notice.
    attempted.paperAttempted = true;
    const struct {
        std::function<void()> happen;
        QString reason;
    } cases[] = {{[&] { emit sessionFolder.photoHeld("/media/disk"); }, "/media/disk"},
                 {[&] { alarms.hearOfPrint(attempted); }, "卡纸"}};
    for (const auto &[happen, reason] : cases) {
        notices.setGuestsPresent(false);
        happen();
        EXPECT_TRUE(notices.text().endsWith(reason)) << notices.text().toStdString();
        notices.setGuestsPresent(true);
        happen();
        EXPECT_TRUE(notices.isForGuests()) << notices.text().toStdString();
        EXPECT_FALSE(notices.text().contains(reason));
    }
    notices.setGuestsPresent(false);
    for (const char *order : {"import", "gallery-D0007", "pho_1"}) {
        // Overwrites the last notice, so that one from an earlier round can't pass for the new
        // one. These orders come from elsewhere than a guest's session and are reported as well.
        notices.info("earlier news");
        attempted.sessionRef = order;
        alarms.hearOfPrint(attempted);
        EXPECT_TRUE(notices.text().endsWith("卡纸")) << order;
    }
}

// Holds photos for a blocked disk up to the limit of 30. The 31st drives out the oldest, and the
// rest are saved when the disk is free.
TEST_F(SessionFlowTest, GivesUpOnlyTheOldestPhotoAndTriesTheOthersOnceMoreAtTheEnd) {
    const QStringList roots{folder.filePath("photos"), folder.filePath("晴岚映像拍摄记录")};
    for (const QString &root : roots)
        replaceFile(root, "in the way");
    // An album of its own, with an hour instead of 50 ms, so that photos are tried again when the
    // test says so.
    SessionFolder album{today, archive, tasks, 1h};
    QSignalSpy held(&album, &SessionFolder::heldChanged), lost(&album, &SessionFolder::photoLost);
    EXPECT_THROW(async::wait(album.start()), std::exception);
    std::vector<SessionShotPtr> shots;
    for (int number = 1; number <= 31; ++number) {
        shots.push_back(std::make_shared<SessionShot>());
        shots.back()->photo = "a photo";
        // Cleared before the delivery, so the last signal below belongs to this photo.
        held.clear();
        album.deliver({album.place(), shots.back(), number, "played:1"});
        ASSERT_TRUE(waitFor([&] { return !held.isEmpty(); }));
        // A try while the disk is still blocked must lose nothing: two photos are held before and
        // after it.
        if (number == 2) async::wait(album.saveHeld());
        EXPECT_EQ(held.last()[0].toInt(), std::min(number, 30));
        EXPECT_EQ(album.heldPhotos(), std::min(number, 30)) << "or an update would throw them away";
    }
    EXPECT_EQ(lost.size(), 1);
    for (const QString &root : roots)
        QFile::remove(root);
    async::wait(album.saveHeld());
    EXPECT_EQ(held.last()[0].toInt(), 0);
    // The first photo is the one that was given up; the other 30 of 31 are saved.
    EXPECT_FALSE(shots[0]->isSaved);
    EXPECT_EQ(std::count_if(shots.begin(), shots.end(), [](const SessionShotPtr &shot) { return shot->isSaved; }), 30);
}

// The review must open while the saving is stuck, and the photo must be saved as soon as it can go
// on.
TEST_F(SessionFlowTest, NoGuestWaitsForTheDisk) {
    QFile tasksLog(folder.filePath("capture_tasks.json.log"));
    ASSERT_TRUE(tasksLog.open(QIODevice::ReadWrite));
    // Such a lock belongs to the open file and not to the process, so it also stops the booth's
    // code in this same process.
    ASSERT_EQ(::flock(tasksLog.handle(), LOCK_EX), 0); // so the tasks are neither read nor written
    begin(1);
    flow.shoot();
    EXPECT_TRUE(waitFor([this] { return flow.isReviewOpen(); }));
    EXPECT_EQ(originals(), 0);
    // Closing the file gives up the lock, and the saving that was waiting goes on.
    tasksLog.close();
    ASSERT_TRUE(waitFor([this] { return originals() == 1; }));
    EXPECT_FALSE(flow.shots()[0]->taskId.isEmpty());
}

// Guests tap at random while the camera fails and comes and goes: whatever happened, the next one who just goes on gets
// the print.
TEST_F(SessionFlowTest, IsNeverStuck) {
    QSignalSpy completed(&flow, &SessionFlow::completed);
    // A fixed seed gives the same taps and pauses in each run, though the work beside them may
    // still take a different time.
    std::mt19937 random(9);
    // Twelve entries, two of them shoot(), so that a photo is asked for twice as often as each of
    // the others.
    const std::function<void()> events[] = {
        [this] { flow.shoot(); },         [this] { flow.shoot(); },       [this] { flow.keepShot(); },
        [this] { flow.retakeShot(); },    [this] { flow.shootAgain(0); }, [this] { flow.keepOldShots(); },
        [this] { played.plug(false); },   [this] { played.plug(true); },  [this] { played.failures = 1; },
        [this] { played.delay = 100ms; }, [this] { played.delay = 1ms; }, [this] { flow.changeDesign(flow.design()); },
    };
    begin(2);
    for (int step = 0; step < 60; ++step) {
        events[random() % std::size(events)]();
        // Between 0 and 119 ms, so taps fall before, during and after a shot that takes 1 or 100
        // ms.
        QTest::qWait(int(random() % 120));
    }
    played.plug(true);
    played.failures = 0;
    // Forgets sets that were completed during the taps, as what follows must complete one anew.
    completed.clear();
    EXPECT_TRUE(waitFor([&] {
        if (!completed.isEmpty()) return true;
        // A set that is already complete needs a slot to be opened again before a shot can
        // complete it once more.
        if (flow.isComplete()) flow.shootAgain(1);
        flow.shoot();
        flow.keepShot();
        return false;
    }));
    EXPECT_TRUE(flow.isComplete());
}

// The guest leaves as soon as the photo appears. It has been seen, so it must be on the disk.
TEST_F(SessionFlowTest, KeepsAPhotoThatTheGuestHasSeenBeforeLeaving) {
    begin(1);
    QObject::connect(&flow, &SessionFlow::changed, [this] {
        // Ends the flow from inside its own signal. Afterwards the stage is no longer Review, so
        // the handler doesn't end it twice.
        if (flow.stage() == SessionFlow::Stage::Review) flow.end(SessionStatus::Cancelled); // at the first glance
    });
    flow.shoot();
    ASSERT_TRUE(waitFor([this] { return flow.stage() == SessionFlow::Stage::Closed; }));
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(files("原图").size(), 1);
}
