/*
 * Tests IccPtpDriver in two settings that share the same pair of channels. TetheredCamera puts the
 * real method bridge, live view and frame handler behind them, with fake cameras on a fake bus.
 * ScriptedRunner answers the method calls itself and can hold an answer back, so that a test
 * decides whether a disconnection or the answer comes first. Results are seen through signal
 * spies, the recorded calls and the message a task fails with.
 */
#include "base/files.h"
#include "base/wait.h"
#include "platform/fake_eos_camera/fake_eos_bus.h"
#include "ptp/eos_property_codes.h"
#include "ptp/icc_ptp_driver.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/eos/ic_ptp_frame_stream_handler.h"
#include "runner/eos/ic_ptp_live_view.h"
#include "testing/wait.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The application's driver against the real runner, with scripted cameras on the cable.
class TetheredCamera : public testing::Test {
protected:
    TetheredCamera() { addEosCameraMethods(bridge_, cameras_); }
    // This runs before the members are destroyed, so tasks that still wait can finish while the
    // bus, the channels and the driver exist.
    void TearDown() override {
        EXPECT_TRUE(async::wait(cameras_.resetCameraBeforeExit()));
        EXPECT_TRUE(async::finishAll(10s));
    }

    // Asks anew until the count fits. After a timeout it returns the last list it saw, so callers
    // that index into it check its size first.
    QStringList waitForCameras(size_t count) {
        CameraList found;
        EXPECT_TRUE(waitFor([&] { return (found = async::wait(driver_.discover())).size() == count; }));
        return idsOf(found);
    }

    // The order matters: the camera comes from the bus, and the handler, bridge and driver use the
    // channels and cameras above them. Destruction runs the other way round.
    QTemporaryDir folder_;
    FakeEosBus bus_;
    FakeEosCamera &camera_ = bus_.add({});
    Channels channels_;
    ICPtpLiveView cameras_{{.makeBrowser = [this] { return bus_.makeBrowser(); }, .dataFolder = folder_.path()}};
    ICPtpFrameStreamHandler stream_{cameras_, channels_.liveFrames};
    CameraMethodBridge bridge_{channels_.cameraMethods};
    IccPtpDriver driver_{channels_.cameraMethods, channels_.liveFrames};
};

// A runner that answers as the test says.
struct ScriptedRunner {
    Channels channels;
    QStringList calls;
    QSet<QString> holds; // answered later, by the test
    // One held answer for each method: a second call of the same method replaces the first.
    std::map<QString, std::function<void(const QVariant &)>> held;
    IccPtpDriver driver{channels.cameraMethods, channels.liveFrames};

    ScriptedRunner() {
        channels.cameraMethods.setHandler([this](const QString &method, const QVariant &, const ChannelAnswer &answer) {
            // Noted before the hold is looked at, so `calls` also shows what has not been answered
            // yet.
            calls << method;
            if (holds.contains(method)) {
                held[method] = [answer](const QVariant &value) { answer.value(value); };
                return;
            }
            answer.value(QVariantMap{{"success", true}});
        });
        driver.startPolling();
    }
    ~ScriptedRunner() {
        // Without holds, a call made while the rest finishes is answered at once and can't keep
        // finishAll waiting.
        holds.clear();
        held.clear(); // fails those that still wait
        EXPECT_TRUE(async::finishAll(10s));
    }
    void send(const QString &event, const QString &deviceId = {}) {
        // Events travel on the same channel as the pictures: a map is an event, a byte array is a
        // frame.
        channels.liveFrames.send(QVariantMap{{"event", event}, {"deviceId", deviceId}});
    }
};

} // namespace

TEST_F(TetheredCamera, ShowsItsPictureShootsAndComesBackAfterUnplugging) {
    QSignalSpy lists(&driver_, &CameraDriver::devicesChanged);
    driver_.startPolling();
    const QStringList ids = waitForCameras(1);
    ASSERT_EQ(ids.size(), 1);
    auto frames = driver_.liveViewFrames(ids[0]);
    QSignalSpy arrived(frames.get(), &LiveFrames::frame), ended(frames.get(), &LiveFrames::ended);
    ASSERT_TRUE(waitFor([&] { return arrived.size() > 5; }));

    const QByteArray photo = async::wait(driver_.capture(ids[0], {}));
    // These three bytes begin a JPEG. Being different from the latest frame shows that the photo
    // isn't just a piece of the live view.
    EXPECT_TRUE(photo.startsWith("\xFF\xD8\xFF"));
    EXPECT_NE(photo, arrived.last()[0].toByteArray());

    bus_.unplug(camera_);
    ASSERT_TRUE(waitFor([&] { return ended.size() == 1; }));
    EXPECT_EQ(waitForCameras(0), QStringList());
    bus_.plug(camera_);
    // The camera must come back under the same id, or whoever remembered it would lose it.
    ASSERT_EQ(waitForCameras(1), ids);
    // The earlier frames have ended for good, so they must be asked for again.
    frames = driver_.liveViewFrames(ids[0]);
    QSignalSpy again(frames.get(), &LiveFrames::frame);
    EXPECT_TRUE(waitFor([&] { return again.size() > 5; }));
}

TEST_F(TetheredCamera, TellsOfAPhotoThatCameAfterItsCaptureHadFailed) {
    driver_.startPolling();
    const QStringList ids = waitForCameras(1);
    QSignalSpy late(&driver_, &CameraDriver::photoCameLate);
    // The fault makes the capture throw though the camera has taken the photo. The photo must then
    // arrive by the signal, with the key of its camera.
    camera_.addFault(readFakeEosScript("0x101B code 0x2002").first());
    EXPECT_THROW(async::wait(driver_.capture(ids.value(0), {"press 1"})), std::exception);
    ASSERT_TRUE(waitFor([&] { return late.size() == 1; }));
    const auto photo = late[0][0].value<LatePhoto>();
    EXPECT_TRUE(photo.jpeg.startsWith("\xFF\xD8\xFF"));
    EXPECT_EQ(photo.deviceKey, ids.value(0));
}

TEST_F(TetheredCamera, TwoCamerasNeverShowEachOthersPicture) {
    bus_.add({.name = "Canon EOS R6", .uuid = "SIMULATED-2"});
    driver_.startPolling();
    const QStringList ids = waitForCameras(2);
    ASSERT_EQ(ids.size(), 2);
    auto first = driver_.liveViewFrames(ids[0]);
    QSignalSpy firstFrames(first.get(), &LiveFrames::frame), taken(first.get(), &LiveFrames::takenOver);
    ASSERT_TRUE(waitFor([&] { return firstFrames.size() > 3; }));

    auto second = driver_.liveViewFrames(ids[1]);
    // No waiting here: the first viewer must know of the change by the time the call for the
    // second returns.
    EXPECT_EQ(taken.size(), 1);
    // Counted after the takeover. While the second camera delivers its four frames, this number
    // must stand still.
    const auto before = firstFrames.size();
    QSignalSpy secondFrames(second.get(), &LiveFrames::frame);
    ASSERT_TRUE(waitFor([&] { return secondFrames.size() > 3; }));
    EXPECT_EQ(firstFrames.size(), before);
    EXPECT_EQ(cameras_.getState().value("deviceId").toString(), ids[1]);
}

TEST_F(TetheredCamera, ReadsAndWritesTheSettingsOfTheCameraThatIsNamed) {
    constexpr quint32 iso = 0x402;
    bus_.add({.name = "Canon EOS R6", .uuid = "SIMULATED-2"});
    driver_.startPolling();
    const QStringList ids = waitForCameras(2);
    ASSERT_EQ(ids.size(), 2);
    const auto options = async::wait(driver_.getProperty(ids[1], iso)).options;
    ASSERT_GT(options.size(), 1) << "though the runner connects the first one by itself";
    const auto before = async::wait(driver_.getProperty(ids[0], iso)).current;
    // A value that the first camera doesn't have now, so a mix-up of the two can't go unnoticed.
    // Of the options 1, 2, 3 a current 1 gives 3, and a current 2 gives 1.
    const qint64 other = before == options.front() ? options.back() : options.front();
    async::wait(driver_.setProperty(ids[1], iso, other));
    EXPECT_EQ(async::wait(driver_.getProperty(ids[0], iso)).current, before);
    EXPECT_EQ(async::wait(driver_.getProperty(ids[1], iso)).current, other);
}

// The message with which a task fails; empty if it doesn't.
template <class T>
static QString failureOf(const async::Shared<T> &task) {
    QFuture<T> future = task.future();
    // A task that hangs gives a text of its own, so the comparison fails instead of the test
    // standing still.
    if (!waitFor([&] { return future.isFinished(); })) return "still running";
    try {
        // The future is finished by now, so this doesn't block; it rethrows what the task failed
        // with.
        future.waitForFinished();
    } catch (const std::exception &error) {
        return error.what();
    }
    return {};
}

TEST(IccPtpDriver, RefusesWhatAnEarlierSessionAnswers) {
    ScriptedRunner runner;
    async::wait(runner.driver.connectCamera("iccptp:a"));
    runner.holds = {"iccCapturePhoto", "iccConnectCamera"};

    const async::Shared<QByteArray> shot(runner.driver.capture("iccptp:a", {"press 1"}));
    ASSERT_TRUE(waitFor([&] { return runner.held.contains("iccCapturePhoto"); }));
    runner.send("iccDeviceDisconnected");
    // A success, but it comes after the disconnection. Its path may belong to another session, so
    // the shot has to fail rather than deliver that file.
    runner.held["iccCapturePhoto"](QVariantMap{{"success", true}, {"rawPath", "/somebody/elses.jpg"}});
    EXPECT_EQ(failureOf(shot), "相机会话已变化，本次拍摄结果已作废");

    const async::Shared<void> connection(runner.driver.connectCamera("iccptp:a"));
    // The first connection is still held open, and a different camera is turned away instead of
    // queued.
    EXPECT_EQ(failureOf(async::Shared<void>(runner.driver.connectCamera("iccptp:b"))),
              "另一台相机正在连接，请稍候再试 (iccptp:b)");
    runner.send("iccDeviceDisconnected");
    // The same order as with the shot: disconnection first, success afterwards. The late success
    // must not count as a connection.
    runner.held["iccConnectCamera"](QVariantMap{{"success", true}});
    EXPECT_EQ(failureOf(connection), "相机连接已变化，请再试一次");
}

TEST(IccPtpDriver, TellsWhyARawFileIsNoPhoto) {
    const QTemporaryDir folder;
    replaceFile(folder.filePath("photo.CR3"), "ftypcrx");
    ScriptedRunner runner;
    async::wait(runner.driver.connectCamera("iccptp:a"));
    runner.holds = {"iccCapturePhoto"};
    const async::Shared<QByteArray> shot(runner.driver.capture("iccptp:a", {"press 1"}));
    ASSERT_TRUE(waitFor([&] { return runner.held.contains("iccCapturePhoto"); }));
    // The runner reports success and names a file, so it is up to the driver to see that this is
    // no JPEG and to say what the operator can change.
    runner.held["iccCapturePhoto"](
        QVariantMap{{"success", true}, {"rawPath", folder.filePath("photo.CR3")}, {"inMemory", true}});
    EXPECT_EQ(failureOf(shot), "相机只拍了 RAW，没有 JPEG：请在相机上把图像画质改为 JPEG");
    // With inMemory set the file has to be gone after reading, even though the shot failed.
    EXPECT_FALSE(QFile::exists(folder.filePath("photo.CR3"))) << "memory has no room for what was read";
}

TEST(IccPtpDriver, ListensAgainAfterAFailedStart) {
    ScriptedRunner runner;
    runner.holds = {"iccStartLiveView"};
    auto frames = runner.driver.liveViewFrames("iccptp:a");
    QSignalSpy failed(frames.get(), &LiveFrames::failed);
    ASSERT_TRUE(waitFor([&] { return runner.held.contains("iccStartLiveView"); }));
    runner.send("iccDeviceDisconnected"); // its end comes as `ended`, and the late start changes nothing
    runner.held["iccStartLiveView"](true);

    runner.holds.clear();
    frames = runner.driver.liveViewFrames("iccptp:a");
    QSignalSpy arrived(frames.get(), &LiveFrames::frame);
    // The held start was the first call, so a count of two proves that the driver asked the runner
    // again.
    ASSERT_TRUE(waitFor([&] { return runner.calls.count("iccStartLiveView") == 2; }));
    runner.channels.liveFrames.send(QByteArray("jpeg"));
    EXPECT_EQ(arrived.size(), 1);
    // Neither the disconnection nor the late answer may show up as a failure.
    EXPECT_EQ(failed.size(), 0);

    // Letting go of the frames is what stops the live view in the runner.
    frames.reset();
    EXPECT_TRUE(waitFor([&] { return runner.calls.last() == "iccStopLiveView"; }));
}

TEST(IccPtpDriver, TellsWhoeverLooksThatAnotherCameraIsConnected) {
    ScriptedRunner runner;
    const auto frames = runner.driver.liveViewFrames("iccptp:a");
    QSignalSpy failed(frames.get(), &LiveFrames::failed);
    ASSERT_TRUE(waitFor([&] { return runner.calls.contains("iccStartLiveView"); }));
    // Nobody asked camera a to stop, so its viewer has to learn from `failed` why the pictures
    // end.
    async::wait(runner.driver.connectCamera("iccptp:b"));
    EXPECT_EQ(failed.size(), 1);
}

TEST(IccPtpDriver, TranslatesWhatTheCallersCallTheSettings) {
    // The callers' own codes 0x402 and 0x400 are translated, a code such as 0xD1B0 passes
    // unchanged, and 8 has no counterpart.
    EXPECT_EQ(toEosPropertyCode(0x402), 0xD103);
    EXPECT_EQ(toEosPropertyCode(0x400), 0xD105);
    EXPECT_EQ(toEosPropertyCode(0xD1B0), 0xD1B0);
    EXPECT_EQ(toEosPropertyCode(8), std::nullopt);
    ScriptedRunner runner;
    // The refusal quotes the code as the caller gave it, in hex.
    EXPECT_EQ(failureOf(async::Shared<void>(runner.driver.setProperty("iccptp:a", 0x9999, 1))), "属性 0x9999 不支持");
}
