/*
 * Drives the real path from device monitor to photo with webcams made up inside GStreamer. The
 * fixture lists the cameras and opens the first, which the provider plugs in when it starts. Tests
 * then plug, unplug, silence or hang webcams through shared switches, and must set these back and
 * remove what they added, since the provider serves all tests of the process.
 */
#include "gstreamer_webcam.h" // before Qt, whose keywords are names in GLib

#include "base/wait.h"
#include "platform/capture_devices/capture_devices.h"
#include "testing/wait.h"

#include <QImage>
#include <QSignalSpy>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Before anything asks for cameras, since GStreamer looks for them once.
const bool installed = (gstreamer_webcam::install(), true);

class SystemWebcam : public testing::Test {
protected:
    // Stopping returns before the webcam is closed, which happens in another thread, so this waits
    // for the count to reach 0.
    static bool isClosed() {
        return waitFor([] { return gstreamer_webcam::open == 0; });
    }

    // Must stand before feed_, which is opened from it; the feed is also destroyed first.
    std::unique_ptr<CaptureDevices> devices_ = systemCaptureDevices();
    std::shared_ptr<CameraFeed> feed_ = devices_->open(devices_->cameras().at(0).uniqueId);
};

} // namespace

TEST_F(SystemWebcam, GivesPicturesAndPhotosUntilItStops) {
    EXPECT_EQ(feed_->device().name, "测试摄像头");
    // Several rounds with one feed show that closing leaves nothing behind that would keep the
    // next start from working.
    for (int round = 0; round < 3; ++round) {
        async::wait(feed_->start());
        EXPECT_EQ(feed_->picture().size(), QSize(1280, 720));
        EXPECT_GT(qGray(feed_->picture().pixel(10, 10)), 100) << "a bright bar";
        EXPECT_TRUE(async::wait(feed_->takePhoto()).startsWith("\xFF\xD8\xFF"));
        feed_->stop();
        EXPECT_TRUE(isClosed());
    }
    EXPECT_THROW(async::wait(feed_->takePhoto()), std::runtime_error);
}

TEST_F(SystemWebcam, ComesBackUnderItsNameAfterUnplugging) {
    async::wait(feed_->start());
    QSignalSpy detached(devices_.get(), &CaptureDevices::detached), attached(devices_.get(), &CaptureDevices::attached);
    gstreamer_webcam::unplug(gstreamer_webcam::first);
    EXPECT_TRUE(waitFor([&] { return detached.size() == 1; }));
    gstreamer_webcam::first = gstreamer_webcam::plug("usb-1");
    EXPECT_TRUE(waitFor([&] { return attached.size() == 1; }));
    // Both spies hold one signal with one argument, so equality means that the same identity went
    // and came back.
    EXPECT_EQ(attached, detached);
    // The feed still belongs to the device that is gone. Starting it again has to find the new one
    // by its identity.
    feed_->stop();
    async::wait(feed_->start());
    feed_->stop();
}

TEST_F(SystemWebcam, IsNotTakenForItsTwin) {
    const auto ids = [this] {
        QStringList ids;
        for (const auto &device : devices_->cameras())
            ids << device.uniqueId;
        return ids;
    };
    GstDevice *twin = gstreamer_webcam::plug("usb-2");
    const QStringList both = ids();
    ASSERT_EQ(both.size(), 2);
    gstreamer_webcam::unplug(gstreamer_webcam::first);
    // The list is sorted, so usb-1 stands before usb-2, and without its first entry it holds just
    // the twin.
    EXPECT_EQ(ids(), both.mid(1)) << "the one that stays";
    gstreamer_webcam::first = gstreamer_webcam::plug("usb-1");
    EXPECT_EQ(ids(), both);
    gstreamer_webcam::unplug(twin);
}

TEST_F(SystemWebcam, ShootsInItsLargestSizeAndShowsWhatMoves) {
    GstDevice *large = gstreamer_webcam::plug("usb-2", "image/jpeg,width=1280,height=720,framerate=30/1;"
                                                       "image/jpeg,width=2560,height=1440,framerate=15/1");
    // The identity is the display name and the place, with a space between them.
    const auto feed = devices_->open("测试摄像头 usb-2");
    const auto photoWidth = [&] { return QImage::fromData(async::wait(feed->takePhoto())).width(); };
    // Asks for a picture newer than this moment and of live width, so neither an old picture nor
    // one of the photo's size passes.
    const auto showsLivePicture = [&] {
        const auto since = feed->pictureTime();
        return waitFor([&] { return feed->pictureTime() > since && feed->picture().width() == 1280; });
    };
    async::wait(feed->start());
    EXPECT_TRUE(showsLivePicture());
    EXPECT_EQ(photoWidth(), 2560);
    EXPECT_TRUE(showsLivePicture());
    // From here the promised 2560 fails with an error. The photo must then come from the live
    // format instead of failing, and the live picture must go on.
    gstreamer_webcam::widest = 1280;
    EXPECT_EQ(photoWidth(), 1280) << "better than none";
    EXPECT_TRUE(showsLivePicture());
    gstreamer_webcam::widest = 0;
    feed->stop();
    gstreamer_webcam::unplug(large);
}

TEST_F(SystemWebcam, HasItsColoursWithoutJpeg) {
    GstDevice *plain = gstreamer_webcam::plug("usb-2", "video/x-raw,format=YUY2,width=642,height=360,framerate=30/1");
    const auto feed = devices_->open("测试摄像头 usb-2");
    async::wait(feed->start());
    for (const QImage &picture : {feed->picture(), QImage::fromData(async::wait(feed->takePhoto()))}) {
        ASSERT_EQ(picture.size(), QSize(642, 360));
        // The test picture has seven bars, so the middle of the sixth lies at 11/14 of the width:
        // 642 · 11 / 14 = 504. That bar is red, which would show if the two colour channels were
        // swapped or the rows shifted.
        const QRgb sixthBar = picture.pixel(642 * 11 / 14, 100);
        EXPECT_GT(qRed(sixthBar), 150);
        EXPECT_LT(qGreen(sixthBar) + qBlue(sixthBar), 60);
    }
    feed->stop();
    gstreamer_webcam::unplug(plain);
}

TEST_F(SystemWebcam, OwesNobodyAPhotoWhenItsPictureBreaksOff) {
    async::wait(feed_->start());
    gstreamer_webcam::silent = true;
    // Waits until the last picture is 200 ms old, so that none still under way can become the
    // photo.
    EXPECT_TRUE(waitFor([this] { return feed_->pictureTime() < std::chrono::steady_clock::now() - 200ms; }));
    EXPECT_THROW(async::wait(feed_->takePhoto()), std::runtime_error);
    gstreamer_webcam::silent = false;
    feed_->stop();
}

TEST_F(SystemWebcam, HoldsNobodyUpWhenItHangs) {
    async::wait(feed_->start());
    gstreamer_webcam::hangs = true;
    feed_->stop();
    // Asked for while closing hangs, so the request waits in the webcam's queue behind it. Neither
    // this nor destroying the feed may block the test.
    const async::Shared<QByteArray> photo(feed_->takePhoto());
    feed_.reset();
    // Lets the closing end; the queued request then finds no stream and fails, instead of leaving
    // its caller waiting for ever.
    gstreamer_webcam::hangs = false;
    // Takes the future by value, so that the coroutine keeps its own copy while it waits.
    const auto late = [](QFuture<QByteArray> photo) -> QCoro::Task<QByteArray> { co_return co_await photo; };
    EXPECT_THROW(async::wait(late(photo.future())), std::runtime_error);
    EXPECT_TRUE(isClosed());
}
