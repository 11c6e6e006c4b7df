#include "booth_cameras.h"
#include "cameras/mock_camera_driver.h"

#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;
using camera::LinkState;
using camera::ServiceStage;

namespace {

CameraDescriptor listed(const QString &id, const QString &uniqueId = {}) {
    CameraDescriptor camera;
    camera.id = id;
    camera.uniqueId = uniqueId;
    return camera;
}

template <class T>
QString failureOf(QCoro::Task<T> task) {
    try {
        async::wait(std::move(task));
    } catch (const std::exception &error) {
        return error.what();
    }
    return {};
}

bool reaches(BoothCameras &booth, const QString &id, LinkState state) {
    return QTest::qWaitFor([&] { return booth.hub.actorFor(id).state() == state; }, 20000);
}

} // namespace

TEST(MergeDevices, ListsEachCameraOnceOnItsBestRoad) {
    const struct {
        CameraList drivers, runner;
        QStringList expected;
    } cases[] = {
        {{listed("native_ptp:1"), listed("canon:1"), listed("canon_daemon:1")}, {}, {"canon_daemon:1"}},
        {{listed("native_ptp:1"), listed("iccptp:2")}, {}, {"iccptp:2", "native_ptp:1"}},
        {{listed("webcam:a", "ABC ")}, {listed("camera_0", "abc"), listed("camera_1", "d")}, {"webcam:a", "camera_1"}},
        {{listed("iccptp:1"), listed("iccptp:2")}, {}, {"iccptp:1", "iccptp:2"}}, // two bodies of one model
    };
    for (const auto &one : cases)
        EXPECT_EQ(idsOf(mergeDevices(one.drivers, one.runner)), one.expected) << one.expected[0].toStdString();
}

TEST(CameraCentre, ACameraPulledDuringItsPictureOrAShotComesBack) {
    BoothCameras booth;
    ASSERT_TRUE(QTest::qWaitFor([&] { return booth.service.devices().size() == 2; }, 10000));
    async::wait(booth.hub.startPreview(booth.eosId));
    booth.usb.unplug(booth.eos);
    ASSERT_TRUE(reaches(booth, booth.eosId, LinkState::reconnecting));
    EXPECT_EQ(booth.hub.status().error, "相机已断开: " + booth.eosId);
    booth.usb.plug(booth.eos);
    ASSERT_TRUE(reaches(booth, booth.eosId, LinkState::liveView));
    const QByteArray before = async::wait(booth.hub.capture(booth.eosId));

    booth.eos.addFault({.step = 0x9128, .action = FakeEosFault::Unplug, .value = 1500});
    EXPECT_EQ(failureOf(booth.hub.capture(booth.eosId)), "相机已断开，接回后会自动恢复");
    ASSERT_TRUE(reaches(booth, booth.eosId, LinkState::liveView));
    EXPECT_NE(async::wait(booth.hub.capture(booth.eosId)), before);
}

TEST(CameraCentre, ListingCamerasLeavesABusyOneAlone) {
    BoothCameras booth;
    booth.channels.cameraEvents.send(QVariantMap{{"event", "previewStarted"}});
    QSignalSpy stages(&booth.service, &CameraService::stageChanged);
    async::wait(booth.service.listDevices());
    EXPECT_EQ(stages.size(), 0);
    EXPECT_EQ(booth.service.stage(), ServiceStage::previewRunning);
}

TEST(CameraCentre, NoNewShotWhileTheCameraStillWorksOnTheLastOne) {
    BoothCameras booth;
    booth.service.setCaptureLimit(50ms);
    booth.webcams.setSilent(false);
    async::wait(booth.drivers.webcams().openSession(booth.webcamId));
    booth.webcams.setSilent(true);
    EXPECT_EQ(failureOf(booth.service.takePicture(booth.webcamId)), "拍照超时(40s)：相机未响应，请重新扫描后再拍");
    EXPECT_EQ(failureOf(booth.service.takePicture(booth.webcamId)), "相机仍在处理上一张照片，请稍候再拍");
    booth.webcams.setSilent(false);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !booth.service.isShooting(); }, 10000));
    booth.service.setCaptureLimit(20s);
    EXPECT_EQ(failureOf(booth.service.takePicture(booth.webcamId)), "");
}

TEST(CameraCentre, AWebcamThatIsBackDuringItsPhotoStaysListed) {
    BoothCameras booth;
    async::wait(booth.drivers.webcams().openSession(booth.webcamId));
    booth.webcams.setSilent(true);
    const async::Shared<QByteArray> photo(booth.drivers.webcams().capture(booth.webcamId));
    QTest::qWait(50); // it is being taken
    booth.webcams.unplug("simulated-webcam-1");
    booth.webcams.plug(SimulatedCaptureDevices::firstDevice());
    booth.webcams.setSilent(false);
    EXPECT_TRUE(async::finishAll(10s));
    EXPECT_TRUE(idsOf(booth.service.devices()).contains(booth.webcamId));
}

TEST(CameraCentre, AFailingRunnerIsReportedAndForgotten) {
    BoothCameras booth;
    bool broken = true;
    booth.bridge.add("listDevices", [&](const QVariantMap &, const ChannelAnswer &answer) {
        if (broken)
            answer.error("DOWN", "通道已断开");
        else
            answer.value(QVariantList{QVariantMap{{"deviceId", "camera_0"}, {"name", "内置"}}});
    });
    async::wait(booth.service.listDevices());
    EXPECT_EQ(booth.service.lastError()->message, "通道已断开");
    broken = false;
    EXPECT_TRUE(idsOf(async::wait(booth.service.listDevices())).contains("camera_0"));
    EXPECT_EQ(booth.service.stage(), ServiceStage::idle);
    EXPECT_EQ(booth.service.driverFor("camera_0"), nullptr);
}

TEST(CameraCentre, SavedPhotosNeverTakeEachOthersPlace) {
    BoothCameras booth;
    const async::Shared<QString> one(booth.service.saveToLocal("1")), other(booth.service.saveToLocal("2"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return one.future().isFinished() && other.future().isFinished(); }));
    EXPECT_NE(one.future().result(), other.future().result());
}

TEST(MockCamera, ShootsButIsNeverListed) {
    BoothCameras booth;
    MockCameraDriver mock;
    booth.registry.add(mock);
    EXPECT_NE(async::wait(booth.hub.capture(MockCameraDriver::deviceKey)),
              async::wait(booth.hub.capture(MockCameraDriver::deviceKey)));
    for (const QString &id : idsOf(async::wait(booth.service.listDevices())))
        EXPECT_FALSE(id.startsWith("mock"));
}
