/*
 * Shows the live camera view of the kiosk in a real window and judges it by what is drawn: a hint,
 * a dark area or a bright enough picture. BoothCameras supplies the simulated cameras, which are
 * unplugged, silenced or held by another program while the window stays open. The view has to
 * recover by itself, or after a click on the retry button where a webcam was held. Two further
 * tests cover who may use a camera when a page is hidden and the brightening of dark pictures. The
 * last one works out the needed frame width without a window.
 */
#include "booth_cameras.h"
#include "cameras/evf_preview_model.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QQmlComponent>
#include <QTest>
#include <gtest/gtest.h>

namespace {

// One live view in a window of its own.
struct ShownCamera {
    QQuickView view;

    // The window uses the booth's cameras through a plain pointer, so the booth has to be declared
    // first and outlive it.
    ShownCamera(BoothCameras &booth, const QString &cameraId) {
        view.engine()->addImportPath("qrc:/qt/qml");
        page::showTexts(*view.engine(), "zh-CN");
        // Has to come before setSource(), because initial properties are applied when the root
        // object is created.
        view.setInitialProperties({{"cameras", QVariant::fromValue(&booth.live)}, {"cameraId", cameraId}});
        view.setSource(QUrl("qrc:/qt/qml/Kiosk/Cameras/LiveCameraView.qml"));
        view.setResizeMode(QQuickView::SizeRootObjectToView);
        view.resize(900, 600);
        view.show();
    }
    // There may be several hints on the page; one that is visible at full opacity is enough.
    // Waiting for 1 also keeps a half-faded hint out of the saved picture.
    bool hasFadedIn() { // what it tells instead of a picture
        return waitFor([this] {
            const auto hints = view.rootObject()->findChildren<QQuickItem *>("liveHint");
            return std::any_of(hints.begin(), hints.end(),
                               [](const QQuickItem *hint) { return hint->isVisible() && hint->opacity() == 1; });
        });
    }
    // Shrinks the window to one pixel and takes its grey value, roughly the average brightness
    // from 0 to 255. A failed grab counts as 0, like a dark window.
    int brightness() {
        const QImage dot = view.grabWindow().scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        return dot.isNull() ? 0 : qGray(dot.pixel(0, 0));
    }
    bool showsPicture() {
        return waitFor([this] { return brightness() > 60 && brightness() < 240; }); // 255: nothing drawn yet
    }
};

} // namespace

TEST(LiveCameraView, SaysWhyAWebcamShowsNothingAndTriesAgain) {
    BoothCameras booth;
    // Held before the window opens, so the view meets the refusal at its first attempt.
    booth.webcams.setHeldByAnother(true);
    ShownCamera shown(booth, booth.webcamId);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&shown.view));
    EXPECT_TRUE(shown.hasFadedIn());
    EXPECT_TRUE(page::savePicture(shown.view, "live_webcam_held"));
    booth.webcams.setHeldByAnother(false);
    ASSERT_TRUE(page::click(shown.view, "retryWebcam"));
    EXPECT_TRUE(shown.showsPicture());

    booth.webcams.unplug("simulated-webcam-1");
    // The old picture has to go first. Without this wait the check for the new one could pass on
    // what was still on show.
    EXPECT_TRUE(waitFor([&] { return shown.brightness() < 60; }));
    booth.webcams.plug(SimulatedCaptureDevices::firstDevice());
    EXPECT_TRUE(shown.showsPicture()); // by itself

    // The webcam stays plugged in and merely stops sending, so the view must notice the lack of
    // frames and not wait for the device to disappear.
    booth.webcams.setSilent(true);
    EXPECT_TRUE(waitFor([&] { return shown.brightness() < 60; }));
    booth.webcams.setSilent(false);
    EXPECT_TRUE(shown.showsPicture()); // as well
}

TEST(LiveCameraView, ATetheredCameraComesBackByItself) {
    BoothCameras booth;
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 2; }));
    ShownCamera shown(booth, booth.eosId);
    EXPECT_TRUE(shown.showsPicture());
    booth.usb.unplug(booth.eos);
    EXPECT_TRUE(waitFor([&] { return shown.brightness() < 60; }));
    EXPECT_TRUE(shown.hasFadedIn());
    EXPECT_TRUE(page::savePicture(shown.view, "live_eos_unplugged"));
    booth.usb.plug(booth.eos);
    EXPECT_TRUE(shown.showsPicture());
}

TEST(LiveCameraView, LeavesItsCameraToThePageAboveIt) {
    BoothCameras booth;
    const QString otherId = "iccptp:SIMULATED-2";
    booth.usb.add({.uuid = "SIMULATED-2"});
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 3; }));
    ShownCamera below(booth, booth.eosId);
    async::wait(booth.hub.connectCamera(booth.eosId));
    // Makes sure that the lower page really uses its camera before it is hidden; otherwise there
    // would be nothing to give up.
    ASSERT_TRUE(waitFor([&] { return booth.service.frames().isFresh(booth.eosId); }));
    // Hidden but not destroyed, like a page that has another one on top of it.
    below.view.rootObject()->setVisible(false);
    // Objects marked with deleteLater() would otherwise stay alive here, since the test never
    // returns to an outer event loop.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // as the program's own event loop does
    for (int shot = 0; shot < 3; ++shot) {
        EXPECT_FALSE(async::wait(booth.hub.takeTestShot(otherId)).isEmpty());
        QTest::qWait(1200); // it would have taken it back by now
        // The hidden view must not have reconnected its own camera after the shot. Three rounds
        // check that it also holds later on.
        EXPECT_EQ(booth.runner.getState().value("deviceId").toString(), otherId);
    }
    // Once visible again, the view has to fetch its camera back from the other one without help.
    below.view.rootObject()->setVisible(true);
    EXPECT_TRUE(below.showsPicture());
}

TEST(LiveCameraView, ADarkPictureIsShownBrighterWhereItIsWanted) {
    if (qEnvironmentVariable("QT_QUICK_BACKEND") == "software") return; // it draws no effects
    BoothCameras booth;
    ShownCamera shown(booth, booth.webcamId);
    ASSERT_TRUE(shown.showsPicture());
    // The limits are relative to this value, so the test doesn't depend on how bright the
    // simulated picture is: at least 31 more when switched on, less than 15 more when off again.
    const int before = shown.brightness();
    async::wait(booth.bright.setOn(booth.webcamId, true));
    EXPECT_TRUE(waitFor([&] { return shown.brightness() > before + 30; })) << before << " " << shown.brightness();
    EXPECT_TRUE(page::savePicture(shown.view, "live_webcam_bright"));
    async::wait(booth.bright.setOn(booth.webcamId, false));
    EXPECT_TRUE(waitFor([&] { return shown.brightness() < before + 15; }));

    // A second store on the same preferences knows just what was saved, so it shows that switching
    // off was written and not merely remembered.
    BrightPreviewStore again(booth.preferences);
    async::wait(again.load());
    EXPECT_FALSE(again.isOn(booth.webcamId));
}

TEST(NeededFrameWidth, FollowsThePlaceOnThePage) {
    // A box of 300 at ratio 2 needs 600 pixels and gets 640. A square of 1000 filled by a
    // 1920x1080 frame needs 1000 * 1920 / 1080, rounded up to 1778, as the sides are cut off;
    // fitted inside, 1000 is enough. An empty box gives 800, and 9000 is held at 5120.
    const struct {
        QSizeF box;
        bool fills;
        double ratio;
        QSize frame;
        int expected;
    } cases[] = {
        {{300, 300}, false, 2, {}, 640},
        {{1000, 1000}, true, 1, {1920, 1080}, 1778},
        {{1000, 1000}, false, 1, {1920, 1080}, 1000},
        {{0, 0}, true, 0, {}, 800},
        {{9000, 100}, false, 1, {}, 5120},
    };
    for (const auto &one : cases)
        EXPECT_EQ(neededFrameWidth(one.box, one.fills, one.ratio, one.frame), one.expected);
}
