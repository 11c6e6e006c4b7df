/*
 * Runs a complete ICPtpLiveView with the real USB browser against a played camera, from finding it
 * through preview and capture to letting it go. The tests wait for something visible, such as a
 * frame, a listed camera or a changed state, rather than for a fixed time. Each ends by checking
 * that the camera is no longer claimed and that pending coroutines finish within ten seconds.
 */
#include "platform/fake_eos_camera/tests/eos_on_usb.h" // before Qt, whose keywords are names in GLib

#include "base/files.h"
#include "base/wait.h"
#include "platform/ptp_cameras/usb_ptp_camera_browser.h"
#include "runner/eos/ic_ptp_live_view.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

// All the way down to the kernel's door: only the camera itself is played.
TEST(EosOnTheCable, IsFoundShowsItsPictureShootsAndIsFreeAfterwards) {
    const QTemporaryDir folder;
    EosOnUsb eos;
    ICPtpLiveView cameras(
        {.makeBrowser = [] { return std::make_unique<UsbPtpCameraBrowser>(); }, .dataFolder = folder.path()});
    int frames = 0;
    // A JPEG begins with the bytes FF D8, so only real pictures count. Nothing here calls
    // startLiveView: the frames come because the first camera found is primed by itself.
    cameras.onFrame = [&](const QByteArray &jpeg) { frames += jpeg.startsWith("\xFF\xD8"); };
    ASSERT_TRUE(waitFor([&] { return frames >= 5; }));
    EXPECT_EQ(cameras.getState()["deviceName"], "Canon EOS R100");

    const QVariantMap photo = async::wait(cameras.capturePhoto());
    EXPECT_EQ(photo["width"], 3000);
    EXPECT_TRUE(readFile(photo["rawPath"].toString()).startsWith("\xFF\xD8"));

    // One claim while the camera is in use and none after the reset: a claim left behind would
    // keep other programs from it.
    EXPECT_EQ(eos.claims(), 1);
    EXPECT_TRUE(async::wait(cameras.resetCameraBeforeExit()));
    EXPECT_EQ(eos.claims(), 0);
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
}

TEST(EosOnTheCable, SaysThatAnotherProgramHasTheCameraAndTakesItLater) {
    const QTemporaryDir folder;
    EosOnUsb eos;
    // Set before the live view exists, so its very first attempt already meets a camera that is
    // taken.
    eos.set(&EosOnUsb::heldByAnother);
    ICPtpLiveView cameras(
        {.makeBrowser = [] { return std::make_unique<UsbPtpCameraBrowser>(); }, .dataFolder = folder.path()});
    // A camera held by another program is still listed; only connecting to it fails.
    ASSERT_TRUE(waitFor([&] { return cameras.listDevices().size() == 1; }));
    const QString id = cameras.listDevices()[0].toMap()["deviceId"].toString();
    std::string problem;
    try {
        async::wait(cameras.connectCamera(id));
    } catch (const std::exception &error) {
        problem = error.what();
    }
    EXPECT_EQ(problem, "相机正被其他程序占用");

    // The same object connects with the same id as before, so the earlier refusal must not have
    // left anything behind that blocks it.
    eos.set(&EosOnUsb::heldByAnother, false);
    EXPECT_EQ(async::wait(cameras.connectCamera(id))["deviceName"], "Canon EOS R100");
    EXPECT_TRUE(async::wait(cameras.resetCameraBeforeExit()));
    EXPECT_EQ(eos.claims(), 0);
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
}

// Some refuse everything after CloseSession until their cable is pulled.
TEST(EosOnTheCable, ServesWhoeverComesAfterTheBooth) {
    const QTemporaryDir folder;
    EosOnUsb first(0, EosOnUsb::deafOnceClosed, "1"), second(0, EosOnUsb::deafOnceClosed, "2");
    // The played cameras outlive the loop body, so the second booth gets them in the state in
    // which the first one left them.
    for (int booth = 0; booth < 2; ++booth) {
        ICPtpLiveView cameras(
            {.makeBrowser = [] { return std::make_unique<UsbPtpCameraBrowser>(); }, .dataFolder = folder.path()});
        int frames = 0;
        cameras.onFrame = [&frames](const QByteArray &) { ++frames; };
        const auto showsPictures = [&] {
            // Counting starts anew, so pictures shown before do not help. It takes four more
            // frames to pass.
            frames = 0;
            return waitFor([&frames] { return frames > 3; });
        };
        ASSERT_TRUE(waitFor([&cameras] { return cameras.listDevices().size() == 2; }));
        const QVariantList both = cameras.listDevices();
        // On a busy machine the played camera may be silent for a moment: the booth recovers, and is asked again.
        const auto succeeds = [](const std::function<void()> &step) {
            // An exception means "not yet", and the step runs again from its beginning until
            // waitFor gives up. A step must therefore bear being repeated.
            return waitFor([&step] {
                try {
                    step();
                    return true;
                } catch (const std::exception &) {
                    return false;
                }
            });
        };
        // To the second camera and back again: the first one has to serve once more after it was
        // left for the other.
        for (const qsizetype camera : {0, 1, 0}) {
            EXPECT_TRUE(succeeds([&] {
                async::wait(cameras.connectCamera(both[camera].toMap()["deviceId"].toString()));
                async::wait(cameras.startLiveView());
            }));
            EXPECT_TRUE(showsPictures());
            // Only an exception leads to another try. A photo of the wrong width fails the test at
            // once.
            EXPECT_TRUE(succeeds([&] { EXPECT_EQ(async::wait(cameras.capturePhoto())["width"], 3000); }));
        }
        ASSERT_TRUE(showsPictures());
        first.silent = second.silent = true;
        // Live view must be seen to end before the cameras speak again. Otherwise the pictures
        // below could come from a preview that never stopped, and would prove no recovery.
        ASSERT_TRUE(waitFor([&cameras] { return !cameras.getState()["liveView"].toBool(); }));
        first.silent = second.silent = false;
        EXPECT_TRUE(showsPictures()) << "recovered";
        EXPECT_TRUE(async::wait(cameras.resetCameraBeforeExit()));
        EXPECT_EQ(first.claims() + second.claims(), 0);
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    }
}
