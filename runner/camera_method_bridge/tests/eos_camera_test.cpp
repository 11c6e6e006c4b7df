#include "base/wait.h"
#include "platform/channel/channels.h"
#include "platform/fake_eos_camera/fake_eos_bus.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/eos/ic_ptp_frame_stream_handler.h"
#include "runner/eos/ic_ptp_live_view.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The application's side of the channels, with a scripted camera on the cable.
class EosCamera : public testing::Test {
protected:
    void TearDown() override {
        EXPECT_TRUE(async::wait(cameras_.resetCameraBeforeExit()));
        EXPECT_TRUE(async::finishAll(10s));
        EXPECT_TRUE(camera_.isFree());
        EXPECT_TRUE(camera_.inspect([](const FakeEosBody &body) { return body.isFree(); }));
    }

    QVariant call(const QString &method, const QVariantMap &arguments = {}) {
        return async::wait(channels_.cameraMethods.call(method, arguments));
    }
    QString failureOf(const QString &method, const QVariantMap &arguments = {}) {
        try {
            call(method, arguments);
        } catch (const ChannelError &error) {
            return error.code + ": " + error.what();
        }
        return "none";
    }
    void listen() {
        channels_.liveFrames.listen([this](const QVariant &event) {
            if (event.typeId() == QMetaType::QByteArray)
                frames_ << event.toByteArray();
            else
                events_ << event.toMap().value("event").toString();
        });
    }
    static bool waitFor(const std::function<bool()> &condition) {
        const QDeadlineTimer deadline(20000);
        while (!condition() && !deadline.hasExpired())
            QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        return condition();
    }
    // Without what repeats while we wait for something.
    QStringList trace() const {
        QStringList commands = camera_.trace();
        commands.removeAll("9116");
        commands.removeAll("9153 [1048576]");
        return commands;
    }

    const QString deviceId_ = "iccptp:SIMULATED-1";
    QTemporaryDir folder_;
    FakeEosBus bus_;
    FakeEosCamera &camera_ = bus_.add({});
    Channels channels_;
    ICPtpLiveView cameras_{{.makeBrowser = [this] { return bus_.makeBrowser(); }, .dataFolder = folder_.path()}};
    ICPtpFrameStreamHandler stream_{cameras_, channels_.liveFrames};
    CameraMethodBridge bridge_{channels_.cameraMethods};
    QList<QByteArray> frames_;
    QStringList events_;

    EosCamera() { addEosCameraMethods(bridge_, cameras_); }
};

} // namespace

TEST_F(EosCamera, ShowsItsPictureWithoutBeingAsked) {
    listen();
    ASSERT_TRUE(waitFor([&] { return frames_.size() >= 10; }));
    EXPECT_NE(frames_[0], frames_[1]);
    EXPECT_EQ(QImage::fromData(frames_[9]).size(), QSize(1024, 683));
    EXPECT_EQ(events_.mid(0, 3), (QStringList{"iccDeviceListChanged", "iccConnectionStage", "iccDeviceConnected"}));
    EXPECT_EQ(trace(), (QStringList{"9114 [1]", "9115 [1]", "D1B0 = 3", "D1B1 = 1", "D1B0 = 3"}));
}
