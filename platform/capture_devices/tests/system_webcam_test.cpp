#include "gstreamer_webcam.h" // before Qt, whose keywords are names in GLib

#include "base/wait.h"
#include "platform/capture_devices/capture_devices.h"

#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Before anything asks for cameras, since GStreamer looks for them once.
const bool installed = (gstreamer_webcam::install(), true);

class SystemWebcam : public testing::Test {
protected:
    static bool isClosed() {
        return QTest::qWaitFor([] { return gstreamer_webcam::open == 0; });
    }

    std::unique_ptr<CaptureDevices> devices_ = systemCaptureDevices();
    std::shared_ptr<CameraFeed> feed_ = devices_->open(devices_->cameras().at(0).uniqueId);
};

} // namespace

TEST_F(SystemWebcam, GivesPicturesAndPhotosUntilItStops) {
    EXPECT_EQ(feed_->device().name, "测试摄像头");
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
    gstreamer_webcam::unplug();
    EXPECT_TRUE(QTest::qWaitFor([&] { return detached.size() == 1; }));
    gstreamer_webcam::plug();
    EXPECT_TRUE(QTest::qWaitFor([&] { return attached.size() == 1; }));
    EXPECT_EQ(attached, detached);
    feed_->stop();
    async::wait(feed_->start());
    feed_->stop();
}

TEST_F(SystemWebcam, OwesNobodyAPhotoWhenItsPictureBreaksOff) {
    async::wait(feed_->start());
    gstreamer_webcam::silent = true;
    EXPECT_TRUE(QTest::qWaitFor([this] { return feed_->pictureTime() < std::chrono::steady_clock::now() - 200ms; }));
    EXPECT_THROW(async::wait(feed_->takePhoto()), std::runtime_error);
    gstreamer_webcam::silent = false;
    feed_->stop();
}

TEST_F(SystemWebcam, HoldsNobodyUpWhenItHangs) {
    async::wait(feed_->start());
    gstreamer_webcam::hangs = true;
    feed_->stop();
    const async::Shared<QByteArray> photo(feed_->takePhoto());
    feed_.reset();
    gstreamer_webcam::hangs = false;
    const auto late = [](QFuture<QByteArray> photo) -> QCoro::Task<QByteArray> { co_return co_await photo; };
    EXPECT_THROW(async::wait(late(photo.future())), std::runtime_error);
    EXPECT_TRUE(isClosed());
}
