/*
 * Plays the operator on the camera test page: choose a camera, connect, start the preview, take a
 * photo and stop. The page is the real QML on a CameraTestModel, which works on the simulated
 * cameras of BoothCameras. Clicks go in through the page, and results are read from the model, the
 * hub and the fake hardware, with a wait after a step that finishes later.
 */
#include "booth_cameras.h"
#include "cameras/camera_test_model.h"
#include "platform/live_picture/live_picture.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <gtest/gtest.h>

using camera::LinkState;

// The prefix picks the kind of camera, as in "webcam:", and the picture is the name under which
// the page is saved. A failed ASSERT leaves just this function, which is enough because the tests
// do nothing after it.
static void tryCamera(const QString &idPart, const QString &picture) {
    BoothCameras booth;
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 2; }));
    CameraTestModel model(booth.live);
    for (const auto &camera : booth.service.devices())
        if (camera.id.startsWith(idPart)) model.select(camera.id);

    QQuickView view;
    ASSERT_TRUE(page::open(view, "Cameras/CameraTestPage", model));
    ASSERT_TRUE(page::click(view, "connectCamera"));
    ASSERT_TRUE(waitFor([&] { return booth.hub.status().state == LinkState::connected; }));
    ASSERT_TRUE(page::click(view, "startPreview"));
    ASSERT_TRUE(waitFor([&] { return model.canCapture(); }));
    ASSERT_TRUE(page::click(view, "takePhoto"));
    ASSERT_TRUE(waitFor([&] { return !model.photoPath().isEmpty(); }));
    EXPECT_GT(model.photoSize().width(), 1500); // no frame of the live picture
    // The live picture has to return after the shot, so the model must allow another capture
    // before the view is searched for frames.
    ASSERT_TRUE(waitFor([&] { return model.canCapture(); }));
    EXPECT_TRUE(waitFor([&] {
        const auto *live = view.rootObject()->findChild<LivePicture *>();
        return live && !live->isEmpty();
    }));
    EXPECT_TRUE(page::savePicture(view, picture));
    ASSERT_TRUE(page::click(view, "stopPreview"));
    EXPECT_TRUE(waitFor([&] { return booth.hub.status().state == LinkState::connected; }));
    EXPECT_TRUE(waitFor([&] { // the camera itself, too
        // The hub's state alone could hide a camera that goes on streaming, so the hardware is
        // asked: a webcam whether it runs, a tethered camera for its "liveView" entry.
        const bool webcam = booth.webcams.open("simulated-webcam-1")->isRunning();
        return !(idPart == "webcam:" ? webcam : booth.runner.getState()["liveView"].toBool());
    }));
    EXPECT_EQ(booth.config.current().cameraName, model.currentName()); // for the guests
}

TEST(CameraTestPage, FollowsTheOperatorFromCameraToCamera) {
    BoothCameras booth;
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 2; }));
    CameraTestModel model(booth.live);
    // The first camera comes up twice, so returning to one that was connected before is covered as
    // well.
    for (const QString &id : {booth.eosId, booth.webcamId, booth.eosId}) {
        async::wait(booth.hub.connectCamera(id));
        EXPECT_EQ(model.currentId(), id);
    }
}

TEST(CameraTestPage, TriesATetheredCamera) { tryCamera("iccptp:", "camera_test_eos"); }
TEST(CameraTestPage, TriesAWebcam) { tryCamera("webcam:", "camera_test_webcam"); }

TEST(CameraTestPage, SaysWhatIsMissing) {
    BoothCameras booth;
    booth.webcams.unplug("simulated-webcam-1");
    booth.usb.unplug(booth.eos);
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().empty(); }));
    CameraTestModel model(booth.live);
    // Nothing is selected, so the model must log a hint rather than fail.
    model.capture();
    EXPECT_TRUE(model.log().first().text.endsWith("请先选择设备"));
    // With the call above that makes 61 attempts, but the log has to stop at 50 entries.
    for (int line = 0; line < 60; ++line)
        model.capture();
    EXPECT_EQ(model.log().size(), 50);
}
