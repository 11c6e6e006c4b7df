/*
 * Plugs simulated USB devices in and out and compares the browser's events, collected as text in
 * their order, with what is expected. Events arrive through the event loop, so the test waits for
 * their number to grow before it compares.
 */
#include "platform/usb_bus/tests/usb_testbed.h" // before Qt, whose keywords are names in GLib

#include "platform/ptp_cameras/usb_ptp_camera_browser.h"
#include "testing/wait.h"

#include <gtest/gtest.h>

TEST(UsbPtpCameraBrowser, SeesCanonCamerasComeAndGo) {
    UsbTestbed bed;
    UsbPtpCameraBrowser browser;
    QStringList events;
    const auto tell = [&events](const QString &what) {
        return [&events, what](const PtpCamera &camera) { events << what + ' ' + camera->name(); };
    };
    // Waits for at least `count` events since the start, then gives the whole list, so an
    // unexpected earlier event shows too.
    const auto first = [&events](qsizetype count) {
        EXPECT_TRUE(waitFor([&] { return events.size() >= count; }));
        return events.join("; ").toStdString();
    };
    browser.start(
        {.added = tell("added"), .removed = tell("removed"), .leftBus = tell("left"), .enumerated = [&events] {
             events << "enumerated";
         }});
    // Must cause no event, as the exact list below proves.
    bed.plug("1-1", "054c");
    const std::string canon = bed.plug("1-2", "04a9");
    EXPECT_EQ(first(2), "enumerated; added Canon EOS R100") << "by its USB name, since nobody answers there";
    ASSERT_EQ(browser.devices().size(), 1u);
    const QString uuid = browser.devices()[0]->uuid();

    bed.unplug(canon);
    EXPECT_EQ(first(3), "enumerated; added Canon EOS R100; left Canon EOS R100");
    bed.plug("1-2", "04a9");
    first(4);
    ASSERT_EQ(browser.devices().size(), 1u);
    // The same camera in the same port keeps its uuid.
    EXPECT_EQ(browser.devices()[0]->uuid(), uuid);

    bed.plug("1-3", "04a9", "PowerShot A520");
    EXPECT_TRUE(first(5).ends_with("added Canon PowerShot A520")) << "the system knows better than its USB name";
    browser.stop();
}
