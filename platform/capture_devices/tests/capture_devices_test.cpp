/*
 * Checks what a webcam's users can rely on, mostly with simulated webcams: that they share one
 * feed, that late readers aren't flooded, and that failures have a reason. The last test lists the
 * real cameras of the machine.
 */
#include "base/wait.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "testing/wait.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

// Gives the reason why the feed didn't start, or an empty string if it did.
static QString failureOf(CameraFeed &feed) {
    try {
        async::wait(feed.start());
    } catch (const std::exception &error) {
        return error.what();
    }
    return {};
}

TEST(CaptureDevices, OneDeviceServesAllWhoOpenIt) {
    SimulatedCaptureDevices devices;
    const auto one = devices.open("simulated-webcam-1"), other = devices.open("simulated-webcam-1");
    EXPECT_EQ(one, other);
    async::wait(one->start());
    async::wait(other->start());
    EXPECT_EQ(one->picture().size(), QSize(1280, 853));
    // The feed was started twice, so the first stop leaves it running for the other user; the
    // second ends it.
    one->stop();
    EXPECT_TRUE(other->isRunning());
    EXPECT_TRUE(async::wait(other->takePhoto()).startsWith("\xFF\xD8\xFF"));
    other->stop();
    EXPECT_FALSE(other->isRunning());
    EXPECT_THROW(devices.open("gone"), std::runtime_error);
}

TEST(CaptureDevices, ALatePageGetsOnlyTheNewestPicture) {
    SimulatedCaptureDevices devices;
    const auto feed = devices.open("simulated-webcam-1");
    async::wait(feed->start());
    QSignalSpy pictures(feed.get(), &CameraFeed::pictureArrived);
    const auto before = feed->pictureTime();
    // 200 ms are about five pictures at 25 a second. This loop handles no events, so the feed must
    // take in pictures without them and still leave a single signal waiting.
    while (feed->pictureTime() - before < std::chrono::milliseconds(200)) // the page doesn't come to its events
        QThread::yieldCurrentThread();
    QCoreApplication::processEvents();
    EXPECT_EQ(pictures.size(), 1);
    feed->stop();
}

TEST(CaptureDevices, TellsWhyThereIsNoPicture) {
    SimulatedCaptureDevices devices;
    const auto feed = devices.open("simulated-webcam-1");
    // Reaches the feed although it was opened before, since the flag is shared.
    devices.setHeldByAnother(true);
    EXPECT_EQ(failureOf(*feed), "摄像头正被其他程序占用");
    devices.setHeldByAnother(false);
    EXPECT_EQ(failureOf(*feed), "");

    QSignalSpy interrupted(feed.get(), &CameraFeed::interrupted);
    devices.unplug("simulated-webcam-1");
    EXPECT_TRUE(waitFor([&] { return interrupted.size() == 1; }));
    feed->stop();
}

// Whatever this machine has: listing it must work everywhere.
TEST(CaptureDevices, ListsTheMachinesOwnCameras) {
    const auto devices = systemCaptureDevices();
    for (const auto &device : devices->cameras())
        EXPECT_FALSE(device.uniqueId.isEmpty());
}
