/*
 * Sends random guests through a complete booth with a simulated camera and checks that it returns
 * to the start page in kiosk mode after each of them. A guest begins in one of three ways, taps a
 * few buttons found in the item tree and then stops, which leaves the way back to the booth
 * itself. At the end the start button must still work and the application must exit in order.
 */
#include "base/wait.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "platform/fake_eos_camera/fake_eos_bus.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/eos/ic_ptp_frame_stream_handler.h"
#include "runner/eos/ic_ptp_live_view.h"
#include "shell/application.h"
#include "testing/page.h"
#include "testing/signed_in.h"
#include "testing/wait.h"

#include <QRandomGenerator>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// All that can be pressed, in dialogs, too. Not the button that begins a video: that ends after three minutes.
void collectButtons(QQuickItem &item, QList<QQuickItem *> &buttons) {
    // A hidden or disabled item rules out its whole subtree, so its children aren't searched
    // either. An item without width is left out itself, but its children are still visited.
    if (!item.isVisible() || !item.isEnabled()) return;
    const bool isButton = item.inherits("QQuickAbstractButton") || item.inherits("QQuickMouseArea");
    if (isButton && item.width() > 0 && item.objectName() != "recordButton") buttons << &item;
    for (QQuickItem *child : item.childItems())
        collectButtons(*child, buttons);
}

} // namespace

// They press whatever they find and walk away at any moment. The next ones find the start page, whoever has begun the
// session. KIOSK_GUESTS sets how many there are.
TEST(GuestsWalk, LeadsBackToTheStartPageFromWhereverTheyLeave) {
    qputenv("CUPS_SERVER", "127.0.0.1:1"); // no paper for them
    const QTemporaryDir folder;
    prepareSignedInBooth(folder.path());
    Channels channels;
    FakeEosBus usb;
    usb.add({.pace = 0.2});
    ICPtpLiveView runner{{.makeBrowser = [&usb] { return usb.makeBrowser(); }, .dataFolder = folder.path()}};
    ICPtpFrameStreamHandler stream{runner, channels.liveFrames};
    CameraMethodBridge bridge{channels.cameraMethods};
    addEosCameraMethods(bridge, runner);
    SimulatedCaptureDevices webcams{QString()};
    PtpPorts noOthers;
    QQuickWindow window;
    window.resize(1280, 800);
    window.show();
    auto booth = std::make_unique<Application>(AppPaths(folder.path()), channels, webcams, noOthers, window);
    Core &core = booth->core();
    ASSERT_TRUE(waitFor([&] { return core.navigator.currentRoute() == Navigator::startPage; }));
    // Short waits keep the walk quick: the booth has to come back by itself after each guest.
    core.patience = 1s;
    async::wait(core.config.change([photos = folder.filePath("photos")](Settings &settings) {
        settings.storageRoot = photos;
        settings.countdownSeconds = 0;
        settings.reviewAutoAdvanceSeconds = settings.composeAutoReturnSeconds = 1;
        settings.cloudPort = 0; // any
        settings.cloudAutoStart = true;
    }));

    // The fixed seed repeats the same sequence of numbers in each run; which buttons they hit
    // still depends on what is on the screen at that moment.
    QRandomGenerator dice(45);
    const int guests = qEnvironmentVariable("KIOSK_GUESTS", "12").toInt();
    for (int guest = 0; guest < guests; ++guest) {
        SCOPED_TRACE(guest);
        // Guests 2, 5, 8 and so on begin as the operator, 0, 3, 6 at the start button and 1, 4, 7
        // in the gallery.
        if (guest % 3 == 2) { // the operator begins the session at the console
            core.mode.set(AppMode::admin);
            core.navigator.openRoute("/template-select");
        } else { // the others look at the prints of those before
            ASSERT_TRUE(page::click(window, guest % 3 == 0 ? "startButton" : "kioskGallery"));
        }
        QStringList pressed;
        // bounded(12) gives 0 to 11 and the loop includes 0, so a guest has 1 to 12 tries. A try
        // that finds no button is used up as well.
        for (int press = int(dice.bounded(12)); press >= 0; --press) {
            QTest::qWait(int(dice.bounded(300)));
            // The booth may have returned already; a further press would begin another session.
            if (core.navigator.currentRoute() == Navigator::startPage) break;
            QList<QQuickItem *> buttons;
            collectButtons(*window.contentItem(), buttons);
            if (buttons.isEmpty()) continue;
            const QQuickItem &button = *buttons[dice.bounded(buttons.size())];
            // Noted before the tap, since the tap may close the page and take the button with it.
            // The list is printed if the booth doesn't come back.
            pressed << core.navigator.currentRoute() + " " + button.objectName() + " " +
                           button.property("text").toString();
            // The tap goes to a point in the window, so a dialog lying over the button receives it
            // instead, as with a real finger.
            page::tap(window, button.mapToScene(button.boundingRect().center()).toPoint());
        }
        ASSERT_TRUE(waitFor([&] { return core.navigator.currentRoute() == Navigator::startPage; }))
            << pressed.join("\n").toStdString();
        // Matters most after the operator's turn, which switched the mode to admin.
        EXPECT_TRUE(core.mode.isKiosk());
    }
    EXPECT_TRUE(page::click(window, "startButton")) << "nothing lies over it";
    EXPECT_EQ(core.navigator.currentRoute(), "/template-select");

    booth->requestExit();
    EXPECT_TRUE(waitFor([&] { return !window.isVisible(); }));
    async::wait(runner.resetCameraBeforeExit());
    EXPECT_TRUE(async::finishAll(60s));
    // The application goes while the window, channels and runner it was built with still exist,
    // and before the print server's variable is unset for later tests.
    booth.reset();
    qunsetenv("CUPS_SERVER");
}
