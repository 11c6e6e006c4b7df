/*
 * Runs the driver against a scripted camera and checks what the application would notice: answers,
 * events, frames and files, and at times the exact commands the camera received. A test builds its
 * own booth, often waits for the live picture, adds a fault, makes its calls and closes with
 * end(), which checks that the camera was left free. Faults come as structs or as script lines
 * read by readFakeEosScript, and they must be added before the command they are to strike. Photos
 * that miss their call are looked for in latePhotos and on the disk.
 */
#include "eos_booth.h"
#include "testing/wait.h"

#include <QImage>

// Scripted delays and limits run ten times as fast, where a test does not look at the pace itself.
static constexpr double fast = 0.1;

TEST(EosCamera, ShowsItsPictureWithoutBeingAsked) {
    EosBooth booth;
    ASSERT_TRUE(waitFor([&] { return booth.frames.size() >= 10; }));
    // Two frames that differ show that the picture moves and is not one frame sent again and
    // again.
    EXPECT_NE(booth.frames[0], booth.frames[1]);
    EXPECT_EQ(QImage::fromData(booth.frames[9]).size(), QSize(1024, 683));
    EXPECT_EQ(booth.events.mid(0, 3),
              (QStringList{"iccDeviceListChanged", "iccConnectionStage", "iccDeviceConnected"}));
    // The trace was never cleared, so this is everything from the opening on, less the two
    // repeating commands that trace() takes out. A new command in the driver's opening has to be
    // added here.
    EXPECT_EQ(booth.trace(), "9114 [1]; 9115 [1]; D1B0 = 3; D1B1 = 1; D1B0 = 3");
    booth.end();
}

TEST(EosCamera, TakesAPhotoByteForByte) {
    EosBooth booth;
    ASSERT_TRUE(booth.isLive());
    // Forgets the opening, so that the trace below holds the commands of this one shot.
    booth.camera.clearTrace();
    const QVariantMap photo = booth.call("iccCapturePhoto").toMap();
    const QString path = photo["rawPath"].toString();
    const QByteArray taken = booth.photosTaken().value(0);
    EXPECT_TRUE(path.endsWith("_IMG_0001.JPG"));
    EXPECT_EQ(readFile(path), taken);
    EXPECT_EQ(photo["width"], 3000);
    EXPECT_EQ(photo["deviceId"], booth.deviceId);
    // The order is part of the test: 9128 [1, 0] and [2, 0] are followed by 9129 for 2 and then 1,
    // in reverse. 101B asks for the photo's whole length in one go, and 9117 names the same
    // 2415919105 only after that.
    EXPECT_EQ(booth.trace(), "913D [8191]; D11C = 4; 911B; 911A [268435455, 4096, 1]; 911C; 9128 [1, 0]; 9128 [2, 0]; "
                             "9129 [2]; 9129 [1]; 101B [2415919105, 0, " +
                                 std::to_string(taken.size()) + "]; 9117 [2415919105]; D1B1 = 1; D1B0 = 3");
    EXPECT_TRUE(booth.isLive());
    booth.camera.clearTrace();
    booth.end();
    // What was set has to be set back: 9114 and 9115 get 0 where the opening gave them 1, and
    // D11C, which the shot had put to 4, becomes 2.
    EXPECT_EQ(booth.trace(), "1001; 9129 [2]; 9129 [1]; D1B1 = 0; D11C = 2; 9114 [0]; 9115 [0]");
}

TEST(EosCamera, IsFreeWhenTheBoothEndsWhileItOpens) {
    EosBooth booth(fast);
    booth.camera.addFault({.step = FakeEosFault::OpenSession, .action = FakeEosFault::Delay, .value = 5000});
    // Waits until the camera is taken, so that end() falls into the opening. The scripted 5000
    // shrink to 500 at this pace, which still leaves time for that.
    ASSERT_TRUE(waitFor([&] { return !booth.camera.isFree(); }));
    booth.end();
}

TEST(EosCamera, FocusesAheadOfTheShot) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.call("iccPreFocus");
    EXPECT_TRUE(booth.isLive()) << "the guests see themselves meanwhile";
    booth.camera.clearTrace();
    booth.call("iccCapturePhoto");
    // The first 45 characters end at the bracket of 101B, because what follows depends on the
    // photo. The 9128 [1, 0] of an ordinary shot is missing here: the focusing was done by
    // iccPreFocus before the trace was cleared.
    EXPECT_EQ(booth.trace().substr(0, 45), "9128 [3, 1]; 9129 [2]; 9129 [1]; 9160; 101B [");
    booth.call("iccPreFocus");
    booth.call("iccCancelPreFocus");
    EXPECT_TRUE(booth.camera.trace().contains("9160"));
    booth.end();
    // Asked after end(), since the property has to be back at 0 when the camera is left, not while
    // we still use it.
    EXPECT_EQ(booth.camera.inspect([](const FakeEosBody &body) { return body.property(0xD1BA); }), 0)
        << "it focuses for its owner as it did before";
}

TEST(EosCamera, ChangesASettingOnlyWhenTheCameraConfirmsIt) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    const QVariantList all = booth.call("iccGetAllProperties").toList();
    // The list has a fixed order that this test and the next rely on: the entry at index 2 is the
    // one that is set below as 0xD103.
    ASSERT_EQ(all.size(), 13);
    EXPECT_EQ(all[2].toMap()["name"], "ISO 感光度");
    EXPECT_EQ(all[2].toMap()["current"], 0x50);
    EXPECT_EQ(booth.call("iccSetProperty", {{"propCode", 0xD103}, {"value", 0x58}}), true);
    EXPECT_EQ(booth.call("iccGetProperty", {{"propCode", 0xD103}}).toMap()["current"], 0x58);
    // The fault strikes once, so the driver's next try gets through and the caller hears nothing
    // of the first.
    booth.camera.addFault({.step = 0xD103, .action = FakeEosFault::Answer, .value = PtpCode::DeviceBusy});
    EXPECT_EQ(booth.call("iccSetProperty", {{"propCode", 0xD103}, {"value", 0x60}}), true) << "busy once";
    // Here the scripted Ok takes the place of the camera's own handling: the value is acknowledged
    // but stays as it was. The answer must be false, because the driver goes by the value that the
    // camera reports afterwards.
    booth.camera.addFault({.step = 0xD103, .action = FakeEosFault::Answer, .value = PtpCode::Ok});
    EXPECT_EQ(booth.call("iccSetProperty", {{"propCode", 0xD103}, {"value", 0x48}}), false) << "accepted, not applied";
    EXPECT_EQ(booth.call("iccSetProperty", {{"propCode", 0xD103}, {"value", 0x49}}), false) << "no such value";
    // A property that the camera does not have gives an empty answer, not an error.
    EXPECT_FALSE(booth.call("iccGetProperty", {{"propCode", 0xD1FF}}).isValid());
    EXPECT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, TellsItsSettingsAsTheyAreWithoutALivePicture) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.call("iccStopLiveView");
    // The dial turns after the live picture has stopped, so a value remembered from before would
    // be wrong. The list has to show 0x60 and the single question, after another turn, 0x68.
    booth.camera.turnDial(0xD103, 0x60);
    EXPECT_EQ(booth.call("iccGetAllProperties").toList()[2].toMap()["current"], 0x60);
    booth.camera.turnDial(0xD103, 0x68);
    EXPECT_EQ(booth.call("iccGetProperty", {{"propCode", 0xD103}}).toMap()["current"], 0x68);
    booth.end();
}

// Each row breaks one shot in its own way and then demands that the picture runs on and that the
// next shot succeeds.
TEST(EosCamera, SaysWhatWentWrongAndGoesOn) {
    struct Case {
        const char *script;
        const char *answer;
        // How many files the broken shot leaves in the end. It can be 1 although the call failed,
        // when the photo is fetched afterwards.
        qsizetype photosOnDisk;
    };
    // An ordinary shot sends 0x9128 twice, so "skip 1" lets the first pass and strikes the second.
    // With "skip 1 times 3 code 0x2019" the second, third and fourth are answered busy and the
    // fifth gets through, which is why that row expects "none".
    const Case cases[] = {
        {"focus code 2", "ICC_CAPTURE_FAILED: 相机未能合焦，请检查镜头、光线和拍摄距离", 0},
        {"0x9128 skip 1 code 0x2002", "ICC_CAPTURE_FAILED: 相机没有接受操作", 0},
        {"notice silent", "ICC_CAPTURE_FAILED: 相机已接受快门，但未返回照片传输事件；未重复释放快门", 0},
        {"notice raw", "none", 1},
        {"notice bare", "none", 1},
        {"notice twice", "none", 1},
        {"0x101B short", "none", 1},
        {"0x9117 code 0x2002", "none", 1}, // the photo counts, not its confirmation
        {"0x9117 code 0x2003", "none", 1},
        {"0xD11C code 0x2005", "ICC_CAPTURE_FAILED: 相机没有接受操作", 0},
        {"0x101B code 0x2002", "ICC_CAPTURE_FAILED: 相机没有接受操作", 1}, // fetched a moment later
        {"0x101B silent", "CAMERA_SILENT: 相机没有响应", 1},
        {"0x9128 skip 1 times 3 code 0x2019", "none", 1}, // busy is no refusal
        {"0x101B times 3 code 0x2019", "none", 1},
        {"0x101B times 600 code 0x2019", "DEVICE_BUSY: 相机正忙", 1}, // however long
    };
    for (const auto &[script, answer, photosOnDisk] : cases) {
        SCOPED_TRACE(script);
        // Every row has a booth of its own, so no fault or photo is carried into the next one.
        // Scripted times run twenty times as fast here.
        EosBooth booth(fast / 2);
        ASSERT_TRUE(booth.isLive());
        for (const FakeEosFault &fault : readFakeEosScript(script))
            booth.camera.addFault(fault);
        EXPECT_EQ(booth.failureOf("iccCapturePhoto"), answer);
        // Waits instead of looking once, because a photo may reach the disk after its call has
        // already failed.
        EXPECT_TRUE(waitFor([&] { return booth.photosOnDisk().size() == photosOnDisk; }));
        EXPECT_TRUE(booth.isLive());
        EXPECT_EQ(booth.failureOf("iccCapturePhoto"), "none");
        // Exactly one more: the next shot brings its own photo, and the broken one is not saved a
        // second time.
        EXPECT_EQ(booth.photosOnDisk().size(), photosOnDisk + 1);
        booth.end();
    }
}

TEST(EosCamera, DoesNotFireForAShotThatWasTakenBack) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    // Neither call is waited for, so the second shot is still in line behind the first when it is
    // taken back. Waiting for the first here would leave nothing to take back.
    const auto first = booth.channels.cameraMethods.call("iccCapturePhoto", QVariantMap{{"shotId", "first"}});
    const auto second = booth.channels.cameraMethods.call("iccCapturePhoto", QVariantMap{{"shotId", "second"}});
    EXPECT_EQ(booth.call("iccTakeBackPhoto", {{"shotId", "second"}}), true);
    ASSERT_TRUE(waitFor([&] { return first.isReady() && second.isReady(); }));
    // Both calls have ended by now, yet the camera fired once: the second was answered without a
    // shot.
    EXPECT_EQ(booth.photosTaken().size(), 1);
    EXPECT_EQ(booth.call("iccTakeBackPhoto", {{"shotId", "first"}}), false) << "it is here";
    EXPECT_EQ(booth.failureOf("iccCapturePhoto"), "none");
    booth.end();
}

// The camera makes two files for a shot that is also kept on its card, one for the card and one
// for us. The counts of photosTaken follow from that: 2 shots make 4, one without a card copy
// makes 5, another with a copy makes 7, and the last, after the card was refused, makes 8.
TEST(EosCamera, LeavesACopyOnItsCardAndHasNoSecondOneForUs) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    for (int shot = 0; shot < 2; ++shot)
        EXPECT_EQ(booth.failureOf("iccCapturePhoto", {{"saveToCard", true}, {"stopLiveView", true}}), "none");
    EXPECT_TRUE(booth.isLive());
    EXPECT_EQ(booth.camera.inspect([](const FakeEosBody &body) { return body.property(0xD11C); }), 6);
    EXPECT_EQ(booth.photosTaken().size(), 4);
    EXPECT_EQ(booth.failureOf("iccCapturePhoto"), "none");
    EXPECT_EQ(booth.photosTaken().size(), 5);
    // With 1000 busy answers the driver runs out of patience before the camera gives in. The call
    // fails and no photo is taken, as the count of 7 below shows.
    booth.camera.addFault(readFakeEosScript("0xD11C times 1000 code 0x2019").first());
    EXPECT_EQ(booth.failureOf("iccCapturePhoto", {{"saveToCard", true}}), "DEVICE_BUSY: 相机正忙");
    // What is left of the 1000 faults would strike the following shots too.
    booth.camera.clearFaults();
    EXPECT_EQ(booth.call("iccCapturePhoto", {{"saveToCard", true}}).toMap()["onCard"], true) << "its card still wrote";
    EXPECT_EQ(booth.photosTaken().size(), 7);
    // Only the second 0x9128 of the shot is refused. After that the driver no longer asks for a
    // card copy, so the same call with saveToCard succeeds and adds one file instead of two.
    booth.camera.addFault(readFakeEosScript("0x9128 skip 1 code 0x2002").first());
    EXPECT_NE(booth.failureOf("iccCapturePhoto", {{"saveToCard", true}}), "none") << "there is no card";
    EXPECT_EQ(booth.failureOf("iccCapturePhoto", {{"saveToCard", true}}), "none");
    EXPECT_EQ(booth.photosTaken().size(), 8) << "no copy any more";
    booth.end();
    // One for each shot that succeeded: 2 with a copy, 1 without, 1 with a copy again and 1 after
    // the card was given up. The copies on the card must neither be fetched nor be reported as
    // late photos.
    EXPECT_EQ(booth.photosOnDisk().size(), 5);
    EXPECT_EQ(booth.latePhotos.size(), 0);
}

// The JPEG of a shot that was given out as RAW arrives while the next one focuses.
TEST(EosCamera, NeverGivesOutAnEarlierPhotoForTheNewOne) {
    EosBooth booth(fast * 2);
    ASSERT_TRUE(booth.isLive());
    // Two faults for two shots. The first shot's JPEG follows its RAW by 3200, which is 640 at
    // this pace, and "skip 1" leaves the first focusing alone so that the second one is struck.
    for (const FakeEosFault &fault : readFakeEosScript("notice raw 3200\nfocus skip 1 code 0"))
        booth.camera.addFault(fault);
    EXPECT_TRUE(booth.call("iccCapturePhoto").toMap()["rawPath"].toString().endsWith(".CR3"));
    const QByteArray photo = readFile(booth.call("iccCapturePhoto").toMap()["rawPath"].toString());
    ASSERT_EQ(booth.photosTaken().size(), 3);
    // The first shot made two files, at 0 and 1, so the new photo is the one at 2. Getting the
    // first shot's JPEG here would hand a guest the wrong picture.
    EXPECT_EQ(booth.photosTaken().indexOf(photo), 2);
    // The JPEG that came too late for its call is still fetched and saved: two files of the first
    // shot and one of the second.
    EXPECT_TRUE(waitFor([&] { return booth.photosOnDisk().size() == 3; }));
    booth.end();
}

TEST(EosCamera, GivesALatePhotoThoughNoLivePictureRuns) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.call("iccStopLiveView");
    booth.camera.addFault(readFakeEosScript("notice raw 3200").first());
    EXPECT_TRUE(booth.call("iccCapturePhoto", {{"shotId", "first"}}).toMap()["rawPath"].toString().endsWith(".CR3"));
    ASSERT_TRUE(waitFor([&] { return booth.latePhotos.size() == 1; }));
    // The call was already answered with the RAW, so the JPEG comes as an event. The shotId in it
    // is all that ties it to its shot.
    EXPECT_EQ(booth.latePhotos[0]["shotId"], "first");
    booth.end();
}

TEST(EosCamera, GivesItsPhotosByMemoryWhileTheDiskTakesNone) {
    const QTemporaryDir memory;
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(memory.path()));
    // Other tests in this process would inherit the variable, so it is taken away even when an
    // ASSERT leaves the test early. The booth is declared later and therefore destroyed while the
    // variable is still set.
    const auto end = qScopeGuard([] { qunsetenv("XDG_RUNTIME_DIR"); });
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    // A plain file with the name of the photo folder: the folder can not be made and nothing can
    // be saved in it, as if the disk took nothing. Removing the file makes room again.
    QFile inTheWay(booth.folder.filePath("snapkiosk_raw"));
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    QVariantMap photo = booth.call("iccCapturePhoto").toMap();
    EXPECT_TRUE(photo["inMemory"].toBool());
    EXPECT_TRUE(readFile(photo["rawPath"].toString()) == booth.photosTaken().last());
    inTheWay.remove();
    photo = booth.call("iccCapturePhoto").toMap();
    EXPECT_FALSE(photo["inMemory"].toBool());
    // The second photo alone. The first was given out from memory and is not among the saved ones.
    EXPECT_EQ(booth.photosOnDisk().size(), 1);
    booth.end();
}

// Between the guests, and before the first of them.
TEST(EosCamera, GivesWhatSomebodyTakesAtTheCamera) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    for (qsizetype guest = 1; guest <= 3; ++guest) {
        booth.camera.pressByHand();
        ASSERT_TRUE(waitFor([&] { return booth.latePhotos.size() == guest; }));
        // Nobody called for this photo, so it must not carry the shotId of a guest.
        EXPECT_EQ(booth.latePhotos.last()["shotId"], "");
        // Lets the second guest's shot fail. The photo that somebody takes by hand afterwards must
        // not be given to that guest.
        if (guest == 2) booth.camera.addFault(readFakeEosScript("0x9128 skip 1 code 0x2002").first());
        const std::string failure = booth.failureOf("iccCapturePhoto", {{"shotId", "a guest's"}});
        EXPECT_EQ(failure == "none", guest != 2) << failure; // who takes none has none that comes later
    }
    booth.end();
    // Three photos by hand and two by guests, since the second guest got none. Only those by hand
    // came as late photos.
    EXPECT_EQ(booth.photosOnDisk().size(), 5);
    EXPECT_EQ(booth.latePhotos.size(), 3);
}

TEST(EosCamera, KeepsAskingForPhotosThatFoundNoRoomOnTheDisk) {
    qunsetenv("XDG_RUNTIME_DIR"); // nor in memory
    EosBooth booth(fast / 2);
    ASSERT_TRUE(booth.isLive());
    const QString folder = booth.folder.filePath("snapkiosk_raw");
    QFile inTheWay(folder);
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    // Counted from the second shot on: its RAW is announced, and the JPEG would follow so much
    // later that the RAW has to be kept in its place.
    booth.camera.addFault(readFakeEosScript("notice skip 1 raw 1000000").first()); // that shot's only file
    for (int shot = 0; shot < 3; ++shot)
        EXPECT_EQ(booth.failureOf("iccCapturePhoto", {{"shotId", QString::number(shot)}}),
                  "PHOTO_NOT_SAVED: 照片无法保存，磁盘可能已满");
    inTheWay.remove();
    // No call is made after the room is back. The driver has to try again by itself, and the
    // photos must come in the order of their shots, each with its own shotId.
    ASSERT_TRUE(waitFor([&] { return booth.latePhotos.size() == 3; }));
    EXPECT_EQ(booth.photosOnDisk().size(), 3);
    for (int shot = 0; shot < 3; ++shot) {
        const QVariantMap photo = booth.latePhotos[shot];
        EXPECT_EQ(photo["shotId"], QString::number(shot));
        EXPECT_EQ(photo["deviceId"], booth.deviceId);
        // Milliseconds since 1970, compared with a minute's tolerance because the photo was taken
        // some time before this line.
        EXPECT_NEAR(photo["takenAt"].toDouble(), double(QDateTime::currentMSecsSinceEpoch()), 60'000);
        EXPECT_TRUE(QFile::exists(photo["path"].toString()));
    }
    booth.end();
}

TEST(EosCamera, GivesAllItsPhotosBeforeItIsLeftHoweverLongThatTakes) {
    EosBooth booth(fast / 2);
    ASSERT_TRUE(booth.isLive());
    QFile inTheWay(booth.folder.filePath("snapkiosk_raw"));
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    for (int shot = 0; shot < 4; ++shot)
        EXPECT_NE(booth.failureOf("iccCapturePhoto"), "none");
    inTheWay.remove();
    // Each fetch now takes 1500, or 75 at this pace, so all four can not be in when end() begins.
    // It has to wait for them before the camera is let go.
    booth.camera.addFault(readFakeEosScript("0x101B times 100 delay 1500").first());
    booth.end();
    EXPECT_EQ(booth.photosOnDisk().size(), 4);
    EXPECT_EQ(booth.latePhotos.size(), 4);
}

TEST(EosCamera, ComesBackAfterTheCableWasPulledAnywhere) {
    // Three moments: twice during the opening, and once in the running picture after 20 requests
    // for it. With a number after "unplug" the camera returns by itself, so nothing here plugs it
    // in again.
    for (const char *script : {"0x9115 unplug 50", "0xD1B1 unplug 50", "0x9153 skip 20 unplug 50"}) {
        SCOPED_TRACE(script);
        EosBooth booth(fast);
        booth.camera.addFault(readFakeEosScript(script).first());
        ASSERT_TRUE(waitFor([&] { return booth.events.count("iccDeviceDisconnected") > 0; }));
        EXPECT_TRUE(booth.isLive());
        booth.end();
    }
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    // Without a number the camera stays away, so the list remains empty and the live picture is
    // refused until plug() below.
    booth.camera.addFault(readFakeEosScript("0x101B unplug").first());
    EXPECT_NE(booth.failureOf("iccCapturePhoto"), "none");
    EXPECT_EQ(booth.call("iccListDevices").toList().size(), 0);
    EXPECT_EQ(booth.failureOf("iccStartLiveView"), "ICC_LV_START_FAILED: 没有连接的相机");
    booth.bus.plug(booth.camera);
    EXPECT_TRUE(booth.isLive());
    // 0x9117 comes after the fetch, so the whole photo is already here when the cable goes. The
    // call still fails, and the photo has to come as a late one instead of being lost.
    booth.camera.addFault(readFakeEosScript("0x9117 unplug 50").first());
    EXPECT_NE(booth.failureOf("iccCapturePhoto"), "none");
    EXPECT_EQ(booth.latePhotos.size(), 1) << "it had arrived";
    EXPECT_TRUE(booth.isLive());
    booth.bus.raiseFalseAlarm(booth.camera);
    EXPECT_TRUE(booth.isLive()) << "the system missed it, and it was there";
    // The application's word counts as much as the bus: the camera leaves the list although the
    // simulated cable is still in, and comes back when the application says so.
    booth.call("iccUsbPresence", {{"present", false}});
    EXPECT_EQ(booth.call("iccListDevices").toList().size(), 0);
    booth.call("iccUsbPresence", {{"present", true}});
    EXPECT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, BringsThePictureBackWhenTheCameraFallsSilent) {
    for (const char *script : {"0x9153 skip 5 silent", "0x9153 skip 5 times 75 code 0xA102",
                               "0x9153 skip 5 times 30 code 0x2002", "0xD1B0 code 0x2005", "0x1002 code 0x2002"}) {
        SCOPED_TRACE(script);
        EosBooth booth(fast / 4);
        booth.camera.addFault(readFakeEosScript(script).first());
        // A refused 0x1002 is the one case that the driver does not mend by itself. It reports
        // iccPreviewFailed and waits until it is told to connect and start.
        if (QString(script).startsWith("0x1002")) {
            ASSERT_TRUE(waitFor([&] { return booth.events.contains("iccPreviewFailed"); }));
            booth.call("iccConnectCamera", {{"deviceId", booth.deviceId}});
            booth.call("iccStartLiveView");
        }
        // More than 20 frames can not come from before the fault, since "skip 5" lets only five
        // requests pass.
        EXPECT_TRUE(waitFor([&] { return booth.frames.size() > 20; }));
        booth.end();
    }
}

TEST(EosCamera, ShootsAfterItsPictureWasStoppedWhileItHung) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.camera.addFault(readFakeEosScript("0x9153 silent").first());
    // The stop has to come after the driver has noticed the silence. Sooner, it would be an
    // ordinary stop of a running picture.
    ASSERT_TRUE(waitFor([&] { return booth.cameras.getState()["quarantined"].toBool(); }));
    booth.call("iccStopLiveView");
    EXPECT_EQ(booth.failureOf("iccCapturePhoto"), "none");
    booth.call("iccStartLiveView");
    EXPECT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, SaysThatItsModelHasNoLivePicture) {
    EosBooth booth(fast);
    // One such refusal is overcome, as the test of the silent camera shows. A thousand outlast
    // every new try, so the driver concludes that there is no live picture, and shots must work
    // without it.
    booth.camera.addFault(readFakeEosScript("0xD1B0 times 1000 code 0x2005").first());
    ASSERT_TRUE(waitFor([&] { return booth.events.contains("iccPreviewFailed"); }));
    EXPECT_EQ(booth.failureOf("iccStartLiveView"), "LIVE_VIEW_UNSUPPORTED: 这台相机不支持实时预览");
    EXPECT_EQ(booth.failureOf("iccCapturePhoto"), "none");
    booth.end();
}

TEST(EosCamera, GetsANewSessionWhenItForgotTheOldOne) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.camera.forgetSession();
    // The first connection counts as one, so the second event shows that a new session was opened
    // without any call from here.
    EXPECT_TRUE(waitFor([&] { return booth.events.count("iccDeviceConnected") == 2; }));
    EXPECT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, IsFreedThoughAPhotoCanNotBeFetched) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.camera.addFault(readFakeEosScript("0x101B times 100 silent").first());
    EXPECT_NE(booth.failureOf("iccCapturePhoto"), "none");
    booth.call("iccDisconnectCamera");
    // Looked at before end(), because the disconnecting alone has to free the body, even with a
    // photo still owed that the camera never hands over.
    EXPECT_TRUE(booth.camera.inspect([](const FakeEosBody &body) { return body.isFree(); }));
    booth.end();
}

TEST(EosCamera, StaysFreeWhenItIsLeftInTheMiddleOfARecovery) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    // The first fault makes the setting fail and puts the camera in quarantine. The second waits
    // for the recovery and makes it hang, so that the disconnecting below falls into it.
    for (const FakeEosFault &fault : readFakeEosScript("0xD103 silent\n0x9129 silent"))
        booth.camera.addFault(fault);
    EXPECT_EQ(booth.call("iccSetProperty", {{"propCode", 0xD103}, {"value", 0x58}}), false);
    ASSERT_EQ(booth.call("iccGetState").toMap()["quarantined"], true);
    // Not waited for, so that the disconnecting overtakes it. How it ends does not matter, only
    // that it ends and does not take the camera again afterwards.
    const auto connecting =
        booth.channels.cameraMethods.call("iccConnectCamera", QVariantMap{{"deviceId", booth.deviceId}});
    booth.call("iccDisconnectCamera");
    EXPECT_TRUE(waitFor([&] { return connecting.isReady(); }));
    EXPECT_EQ(booth.call("iccGetState").toMap()["connected"], false);
    EXPECT_TRUE(booth.camera.isFree());
    EXPECT_TRUE(booth.camera.inspect([](const FakeEosBody &body) { return body.isFree(); }));
    booth.end();
}

TEST(EosCamera, GivesWayWhenAnotherOneIsWantedFromTheStart) {
    EosBooth booth(fast);
    FakeEosCamera &second = booth.bus.add({.name = "Canon EOS R50 模拟", .uuid = "SIMULATED-2", .pace = fast});
    // The first camera is being opened on the driver's own account at this point. The wish for the
    // other one has to break that off, and without a failure being reported for the one given up.
    ASSERT_TRUE(waitFor([&] { return booth.events.contains("iccConnectionStage"); }));
    EXPECT_EQ(booth.failureOf("iccConnectCamera", {{"deviceId", "iccptp:SIMULATED-2"}}), "none");
    EXPECT_EQ(booth.failureOf("iccStartLiveView"), "none");
    EXPECT_EQ(booth.call("iccGetState").toMap()["deviceId"], "iccptp:SIMULATED-2");
    EXPECT_FALSE(booth.events.contains("iccPreviewFailed"));
    booth.end();
    EXPECT_TRUE(second.isFree());
}

TEST(EosCamera, HasNoButtonHeldDownAfterASessionThatBrokeOffWhileItFocused) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.call("iccStopLiveView");
    booth.call("iccPreFocus");
    // The session breaks off with the focusing still on, and the cable never left, so the camera
    // itself has forgotten nothing. end() then checks that its body holds nothing.
    booth.call("iccUsbPresence", {{"present", false}}); // a false alarm
    booth.call("iccUsbPresence", {{"present", true}});
    ASSERT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, IsFreedBeforeAnotherOneIsTaken) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    FakeEosCamera &second = booth.bus.add({.name = "Canon EOS R50 模拟", .uuid = "SIMULATED-2", .pace = fast});
    ASSERT_TRUE(waitFor([&] { return booth.call("iccListDevices").toList().size() == 2; }));
    booth.call("iccConnectCamera", {{"deviceId", "iccptp:SIMULATED-2"}});
    // Connecting to the second camera has to give back the first one, and that completely, before
    // the call is answered.
    EXPECT_TRUE(booth.camera.isFree());
    EXPECT_TRUE(booth.camera.inspect([](const FakeEosBody &body) { return body.isFree(); }));
    EXPECT_EQ(booth.call("iccGetState").toMap()["deviceName"], "Canon EOS R50 模拟");
    booth.bus.unplug(booth.camera);
    EXPECT_EQ(booth.call("iccListDevices").toList().size(), 1);
    EXPECT_EQ(booth.call("iccGetState").toMap()["connected"], true) << "the other one's cable";
    booth.end();
    EXPECT_TRUE(second.isFree());
}

TEST(EosCamera, IsNoneOfOursWhenItTurnsOutToBeNoEos) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    // The name in the list passes for an EOS, and the true one shows only after opening. The
    // camera must then be closed again and dropped from the list, which is why one device remains.
    FakeEosCamera &other = booth.bus.add(
        {.name = "Canon EOS 相机", .nameOnceOpened = "Canon PowerShot A520", .uuid = "OTHER", .pace = fast});
    EXPECT_NE(booth.failureOf("iccConnectCamera", {{"deviceId", "iccptp:OTHER"}}), "none");
    EXPECT_TRUE(other.isFree());
    EXPECT_EQ(booth.call("iccListDevices").toList().size(), 1);
    booth.call("iccConnectCamera", {{"deviceId", booth.deviceId}});
    booth.call("iccStartLiveView");
    EXPECT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, IsLeftToOthersUntilItIsTakenBack) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    booth.call("iccLeaveCameraAlone", {{"deviceId", booth.deviceId}});
    EXPECT_TRUE(booth.camera.isFree());
    // Plugging it in anew must not undo the decision: it stays off the list and can not be
    // connected. Only iccTakeCameraBack ends that, and then the picture returns without a call to
    // connect or start.
    booth.bus.unplug(booth.camera);
    booth.bus.plug(booth.camera);
    EXPECT_EQ(booth.call("iccListDevices").toList().size(), 0);
    EXPECT_NE(booth.failureOf("iccConnectCamera", {{"deviceId", booth.deviceId}}), "none");
    EXPECT_TRUE(booth.camera.isFree());
    booth.call("iccTakeCameraBack", {{"deviceId", booth.deviceId}});
    EXPECT_EQ(booth.call("iccListDevices").toList().size(), 1);
    EXPECT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, AsksAgainWhenAClosingWasNotConfirmed) {
    EosBooth booth(fast);
    ASSERT_TRUE(booth.isLive());
    // The camera refuses the first closing. While that is open, starting the picture is refused
    // too, and a second iccDisconnectCamera has to ask the camera again instead of taking it for
    // closed.
    booth.camera.addFault({.step = FakeEosFault::CloseSession, .action = FakeEosFault::Answer});
    EXPECT_EQ(booth.failureOf("iccDisconnectCamera"), "ICC_CLOSE_UNCONFIRMED: 相机拒绝关闭会话");
    EXPECT_EQ(booth.failureOf("iccStartLiveView"), "ICC_LV_START_FAILED: 相机会话关闭未确认，不能重新启动预览");
    booth.call("iccDisconnectCamera");
    EXPECT_TRUE(booth.camera.isFree());
    booth.call("iccConnectCamera", {{"deviceId", booth.deviceId}});
    booth.call("iccStartLiveView");
    EXPECT_TRUE(booth.isLive());
    booth.end();
}

TEST(EosCamera, RefusesWrongArguments) {
    EosBooth booth(fast);
    // A number where a text is expected counts as missing. This is checked before any camera is
    // needed, so the test need not wait for the live picture first.
    EXPECT_EQ(booth.failureOf("iccConnectCamera", {{"deviceId", 5}}), "INVALID_ARGS: 缺少 deviceId");
    ASSERT_TRUE(booth.isLive());
    EXPECT_EQ(booth.failureOf("iccConnectCamera", {{"deviceId", "iccptp:x"}}),
              "ICC_CONNECT_FAILED: 相机已移除，请等待重新发现");
    EXPECT_EQ(booth.failureOf("iccSetProperty", {{"propCode", 0xD101}}), "INVALID_ARGS: 缺少 propCode/value");
    EXPECT_EQ(booth.failureOf("iccMirrorJpeg"), "INVALID_ARGS: 缺少 bytes");
    // Method names are told apart by upper and lower case: iccGetState exists, this one does not.
    EXPECT_THROW(booth.call("ICCGetState"), NotImplemented);
    // Bytes that are present but empty are no wrong argument. They give an empty answer, while
    // leaving them out gives INVALID_ARGS above.
    EXPECT_FALSE(booth.call("iccMirrorJpeg", {{"bytes", QByteArray()}}).isValid());
    const QByteArray frame = booth.frames.first();
    const QByteArray mirrored = booth.call("iccMirrorJpeg", {{"bytes", frame}}).toByteArray();
    const QImage before = QImage::fromData(frame), after = QImage::fromData(mirrored);
    ASSERT_EQ(after.size(), before.size());
    // Column 5 of the mirrored picture must be column width - 6 of the original, 1018 for a width
    // of 1024. The tolerance of 6 grey levels allows for the loss of compressing the JPEG again.
    EXPECT_NEAR(qGray(after.pixel(5, 300)), qGray(before.pixel(before.width() - 6, 300)), 6);
    booth.end();
}
