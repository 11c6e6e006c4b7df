/*
 * Drives the webcam methods as the application does, by name over the method channel, against
 * simulated capture devices. The fixture registers the methods on a bridge, gathers what arrives
 * over the event channel in events_, and turns an answer into a value or into a text of code and
 * message. It is built anew for every test, so each one starts with its own devices, folder and
 * manager.
 */
#include "base/wait.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "runner/camera_method_bridge/webcam_methods.h"
#include "runner/webcam/webcams.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The application's side of the channels, with a simulated webcam.
class Webcam : public testing::Test {
protected:
    Webcam() {
        addWebcamMethods(bridge_, webcams_.manager());
        channels_.cameraEvents.listen([this](const QVariant &event) { events_ << event.toMap(); });
    }
    // Gives tasks still under way up to 10 s to finish while the members they use exist; running
    // out of time fails the test.
    void TearDown() override { EXPECT_TRUE(async::finishAll(10s)); }

    QVariant call(const QString &method, const QVariantMap &arguments = {}) {
        return async::wait(channels_.cameraMethods.call(method, arguments));
    }
    // Success gives "none", so a test can compare both outcomes as plain text, such as "NO_DEVICE:
    // 没有可用相机".
    QString failureOf(const QString &method, const QVariantMap &arguments = {}) {
        try {
            call(method, arguments);
        } catch (const ChannelError &error) {
            return error.code + ": " + error.what();
        }
        return "none";
    }
    // Looks through everything since the test began, so an event that came before this call counts
    // too.
    bool told(const QString &name) {
        return waitFor([&] {
            for (const QVariantMap &event : std::as_const(events_))
                if (event.value("event") == name) return true;
            return false;
        });
    }
    QString state() { return call("getCameraState").toMap().value("state").toString(); }

    QTemporaryDir folder_;
    SimulatedCaptureDevices devices_;
    Channels channels_;
    CameraMethodBridge bridge_{channels_.cameraMethods};
    // Declared after the channels and devices it is given, so these exist before it and outlive
    // it.
    Webcams webcams_{channels_, devices_, folder_.path()};
    QList<QVariantMap> events_;
    const QVariantMap first_{{"deviceId", "camera_0"}};
};

} // namespace

TEST_F(Webcam, ListsConnectsShowsAndShoots) {
    const QVariantMap listed = call("listDevices").toList().value(0).toMap();
    EXPECT_EQ(listed.value("uniqueID"), "simulated-webcam-1");
    EXPECT_EQ(call("connectCamera", first_).toMap().value("deviceName"), "模拟摄像头");
    EXPECT_EQ(state(), "idle");
    call("startPreview");
    EXPECT_TRUE(told("previewStarted"));

    // The first photo is finished before the second is asked for, hence 001 and 002 in this order.
    const QVariantMap one = call("capturePhoto").toMap(), other = call("capturePhoto").toMap();
    EXPECT_TRUE(one.value("rawPath").toString().endsWith("/raw/capture_001.jpg"));
    EXPECT_TRUE(other.value("rawPath").toString().endsWith("/raw/capture_002.jpg"));
    EXPECT_EQ(one.value("width"), 1920);
    EXPECT_TRUE(QFile::exists(one.value("rawPath").toString()));
    EXPECT_EQ(state(), "previewRunning");

    call("stopPreview");
    // The camera is still connected here, so the failure is about the session; after the
    // disconnection it is about the device.
    EXPECT_EQ(failureOf("capturePhoto"), "SESSION_NOT_READY: session 未启动");
    call("disconnectCamera");
    EXPECT_EQ(failureOf("capturePhoto"), "NO_DEVICE: 没有可用相机");
    EXPECT_EQ(failureOf("connectCamera", {{"deviceId", 1}}), "INVALID_ARGS: 缺少 deviceId 参数");
}

TEST_F(Webcam, AnIdMeansTheCameraOfTheListAlsoAfterUnplugging) {
    devices_.plug({"second", "另一台", "", ""});
    call("listDevices");
    // The list was fetched before this, so camera_0 keeps meaning the camera that is gone and
    // doesn't slip on to the other one, which stays camera_1.
    devices_.unplug("simulated-webcam-1");
    EXPECT_EQ(failureOf("connectCamera", first_), "CONNECT_FAILED: 没有可用相机");
    call("connectCamera", {{"deviceId", "camera_1"}});
    EXPECT_EQ(call("getCameraState").toMap().value("deviceName"), "另一台");

    devices_.unplug("second");
    EXPECT_TRUE(told("deviceDisconnected"));
    EXPECT_EQ(call("getCameraState").toMap().value("lastError").toMap().value("errorCode"), "DEVICE_DISCONNECTED");
}

TEST_F(Webcam, ReportsWhatKeepsItFromWorking) {
    devices_.setHeldByAnother(true);
    EXPECT_EQ(failureOf("connectCamera", first_), "CONNECT_FAILED: 摄像头正被其他程序占用");
    devices_.setHeldByAnother(false);
    devices_.setPermission(CaptureDevices::Denied);
    EXPECT_EQ(failureOf("connectCamera", first_), "CONNECT_FAILED: 相机权限被拒绝");
    devices_.setPermission(CaptureDevices::Authorized);
    EXPECT_EQ(failureOf("connectCamera", first_), "none");
    call("stopPreview");
    // Taken away only after connecting: startPreview still answers with success, and the failure
    // shows as an event and in the state.
    devices_.setHeldByAnother(true);
    call("startPreview");
    EXPECT_TRUE(told("error"));
    EXPECT_EQ(state(), "error");
}

TEST_F(Webcam, ShowsItsPictureAgainAfterItBrokeOff) {
    call("connectCamera", first_);
    devices_.setSilent(true);
    ASSERT_TRUE(told("error"));
    call("startPreview");
    devices_.setSilent(false);
    EXPECT_TRUE(told("previewStarted"));
}
