/*
 * Drives the camera service and hub against simulated cameras and checks what they list, show and
 * shoot while devices are pulled, delayed, swapped or added. BoothCameras brings the service, hub,
 * drivers and fake hardware together, so a test acts on the hardware side and watches the service
 * side. Devices and pictures arrive asynchronously, so the tests wait for a condition before they
 * rely on it. Pictures flow only between acquire() and release() of a preview, and photos come as
 * tasks from the hub. The merge test at the start needs none of this and works on plain lists.
 */
#include "booth_cameras.h"
#include "cameras/merge_devices.h"
#include "cameras/mock_camera_driver.h"
#include "testing/wait.h"

#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The body marks the physical camera behind an id. Left empty it proves nothing: in the merge
// table iccptp:2 and native_ptp:1 both have none, and both stay listed.
CameraDescriptor listed(const QString &id, const QString &body = {}) {
    CameraDescriptor camera;
    camera.id = id;
    camera.body = body;
    return camera;
}

// Runs the task to its end and turns an exception into its text, so a test can compare messages.
// An empty string means that no std::exception came out; the task's result is dropped.
template <class T>
QString failureOf(QCoro::Task<T> task) {
    try {
        async::wait(std::move(task));
    } catch (const std::exception &error) {
        return error.what();
    }
    return {};
}

// A driver whose list comes when the test says.
class SlowDriver : public CameraDriver {
public:
    QPromise<CameraList> list;

    // Marks the promise as running, so that waiting on its future really waits until the test
    // calls finish().
    SlowDriver() { list.start(); }
    QString id() const override { return "slow"; }
    QString displayName() const override { return "Slow"; }
    // Calls share the one promise: those made before the test answers wait together, and a later
    // one gets the same list at once.
    QCoro::Task<CameraList> listDevices() override {
        QFuture<CameraList> answer = list.future();
        co_return co_await answer;
    }
    QCoro::Task<CameraList> discover() override { return listDevices(); }
    QCoro::Task<> connectCamera(QString) override { co_return; }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &) override { return std::make_unique<LiveFrames>(); }
    QCoro::Task<QByteArray> capture(QString, ShotWish) override { co_return QByteArray(); }
};

} // namespace

TEST(MergeDevices, ListsEachCameraOnceOnItsBestRoad) {
    // In the third row both entries with the body "canon 7" are one camera, and iccptp wins over
    // ptpip, while ptpip:2 has no body and stays. The expected ids are in alphabetical order, not
    // in that of the lists. In the last row the equal bodies come from the same list, so they are
    // two webcams and neither may go.
    const struct {
        std::vector<CameraList> lists;
        QStringList expected;
    } cases[] = {
        {{{listed("native_ptp:1")}, {listed("canon:1")}, {listed("canon_daemon:1")}}, {"canon_daemon:1"}},
        {{{listed("native_ptp:1")}, {listed("iccptp:2")}}, {"iccptp:2", "native_ptp:1"}},
        {{{listed("iccptp:1", "canon 7")}, {listed("ptpip:1", "canon 7"), listed("ptpip:2")}}, {"iccptp:1", "ptpip:2"}},
        {{{listed("webcam:1")}, {listed("ptpip:1")}}, {"ptpip:1", "webcam:1"}},
        {{{listed("webcam:1", "logi 1"), listed("webcam:2", "logi 1")}}, {"webcam:1", "webcam:2"}}, // not the only ones
    };
    for (const auto &one : cases)
        EXPECT_EQ(idsOf(mergeDevices(one.lists)), one.expected) << one.expected[0].toStdString();
}

TEST(CameraCentre, ACameraPulledDuringItsPictureOrAShotComesBack) {
    BoothCameras booth;
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 2; }));
    DriverPreview &preview = booth.service.previewSession(booth.eosId, booth.drivers.tethered());
    // Only asks for some picture. After a loss the test must first see the picture vanish, or the
    // old one would satisfy this at once.
    const auto shows = [&] { return waitFor([&] { return !preview.picture().isNull(); }); };
    preview.acquire();
    async::wait(booth.hub.connectCamera(booth.eosId));
    ASSERT_TRUE(shows());
    booth.usb.unplug(booth.eos);
    ASSERT_TRUE(waitFor([&] { return preview.picture().isNull(); }));
    EXPECT_EQ(booth.hub.status().error, "相机已断开: " + booth.eosId);
    booth.usb.plug(booth.eos);
    ASSERT_TRUE(shows());
    // Kept to compare with the photo after the next loss, which must not be this one handed out
    // again.
    const QByteArray before = async::wait(booth.hub.capture(booth.eosId));

    // This time the camera goes away in the middle of a shot. The shot has to fail with a message
    // for the guest, and the picture has to return although the test never calls plug() again.
    booth.eos.addFault({.step = 0x9128, .action = FakeEosFault::Unplug, .value = 1500});
    EXPECT_EQ(failureOf(booth.hub.capture(booth.eosId)), "相机已断开，接回后会自动恢复");
    ASSERT_TRUE(waitFor([&] { return preview.picture().isNull(); }));
    ASSERT_TRUE(shows());
    EXPECT_NE(async::wait(booth.hub.capture(booth.eosId)), before);
    preview.release();
}

TEST(CameraCentre, TheSpareCameraShowsItselfWhenTheFirstHangsWhileItConnects) {
    // The delay sits in OpenSession, so the first camera stays busy connecting while the spare one
    // is asked for.
    BoothCameras booth({.faults = {{.step = FakeEosFault::OpenSession, .action = FakeEosFault::Delay, .value = 4000}}});
    const QString spareId = "iccptp:SIMULATED-2";
    booth.usb.add({.uuid = "SIMULATED-2"});
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 3; }));
    DriverPreview &first = booth.service.previewSession(booth.eosId, booth.drivers.tethered());
    DriverPreview &spare = booth.service.previewSession(spareId, booth.drivers.tethered());
    first.acquire();
    // Once the fake camera is no longer free, the connection is under way. Releasing the preview
    // earlier might mean that nothing ever hung.
    ASSERT_TRUE(waitFor([&] { return !booth.eos.isFree(); }));
    first.release();
    spare.acquire(); // is refused at once
    // The refusal must not be final: the test calls acquire() once, so the preview has to try
    // again without help.
    EXPECT_TRUE(waitFor([&] { return !spare.picture().isNull(); }));
    spare.release();
}

TEST(CameraCentre, ACameraIsBuiltAnewUnderItsLivePicture) {
    for (const bool isWebcam : {false, true}) {
        BoothCameras booth;
        ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 2; }));
        const QString id = isWebcam ? booth.webcamId : booth.eosId;
        // The driver is looked up by id and dereferenced, which relies on the wait above having
        // seen both cameras listed.
        DriverPreview &preview = booth.service.previewSession(id, *booth.service.driverFor(id));
        preview.acquire();
        ASSERT_TRUE(waitFor([&] { return !preview.picture().isNull(); }));
        async::wait(booth.hub.connectCamera(id));
        // The recovery runs while the preview still holds the camera. Afterwards there must be two
        // devices as before, a shot must succeed (an empty failure text) and the same preview must
        // show a picture without a new acquire().
        async::wait(booth.hub.actorFor(id).recover());
        EXPECT_EQ(booth.service.devices().size(), 2);
        EXPECT_EQ(failureOf(booth.hub.capture(id)), "");
        EXPECT_TRUE(waitFor([&] { return !preview.picture().isNull(); }));
        preview.release();
    }
}

TEST(CameraCentre, ASlowDriverHoldsUpNoOther) {
    BoothCameras booth;
    SlowDriver slow;
    booth.registry.add(slow);
    // Keeps the listing running while the test goes on. The two other cameras must appear although
    // this task can't finish before the slow driver answers.
    const async::Shared<CameraList> all(booth.service.listDevices());
    ASSERT_TRUE(waitFor([&] { return booth.service.devices().size() == 2; }));
    EXPECT_FALSE(all.future().isFinished());
    CameraDescriptor camera = listed("slow:1");
    slow.list.addResult(CameraList{camera});
    slow.list.finish();
    ASSERT_TRUE(waitFor([&] { return all.future().isFinished(); }));
    EXPECT_EQ(idsOf(booth.service.devices()), (QStringList{booth.eosId, "slow:1", booth.webcamId}));

    // The device is fetched before the battery changes and read through the same pointer
    // afterwards. The hub therefore has to update a device in place; a new object for each listing
    // would leave such pointers dangling.
    const CameraDevice *device = booth.hub.deviceFor(camera);
    camera.batteryPercent = 40;
    emit slow.devicesChanged({camera});
    booth.hub.devices();
    EXPECT_EQ(device->descriptor().batteryPercent, 40);
}

TEST(CameraCentre, AWebcamThatIsBackDuringItsPhotoStaysListed) {
    BoothCameras booth;
    async::wait(booth.drivers.webcams().openSession(booth.webcamId));
    // A silent webcam delivers no frame, so the photo stays pending while the device goes and
    // comes back.
    booth.webcams.setSilent(true);
    const async::Shared<QByteArray> photo(booth.drivers.webcams().capture(booth.webcamId, {}));
    QTest::qWait(50); // it is being taken
    booth.webcams.unplug("simulated-webcam-1");
    booth.webcams.plug(SimulatedCaptureDevices::firstDevice());
    booth.webcams.setSilent(false);
    // Lets the outstanding work end first, because a late step of the interrupted photo could
    // still take the webcam off the list. Whether the photo itself succeeds isn't checked.
    EXPECT_TRUE(async::finishAll(10s));
    EXPECT_TRUE(idsOf(booth.service.devices()).contains(booth.webcamId));
}

TEST(CameraCentre, TheChosenOneOfTwoEqualWebcamsStaysChosenWhenTheyChangePlaces) {
    BoothCameras booth;
    const auto plug = [&](const QString &serial, const QString &port) {
        // The id contains serial and port, so a webcam gets another id when it moves to another
        // port.
        booth.webcams.plug({"Logi " + serial + ' ' + port, "Logi", "Logi", "Logi", serial, port});
    };
    const auto lists = [&](size_t count) { return waitFor([&] { return booth.service.devices().size() == count; }); };
    ASSERT_TRUE(lists(2));
    plug("A", "1-1");
    plug("B", "1-2");
    ASSERT_TRUE(lists(4));
    // Connecting is what stores the choice in the config that is read at the end.
    async::wait(booth.hub.connectCamera("webcam:Logi B 1-2"));
    for (const char *id : {"Logi A 1-1", "Logi B 1-2"})
        booth.webcams.unplug(id);
    plug("A", "1-2");
    plug("B", "1-1");
    const CameraList webcams = async::wait(booth.drivers.webcams().listDevices());
    // The stored id was "webcam:Logi B 1-2", which no longer exists, and port 1-2 now belongs to
    // A. The choice must follow serial B to its new id.
    EXPECT_EQ(pickSessionCamera(webcams, {}, booth.config.current())->id, "webcam:Logi B 1-1");
}

TEST(CameraCentre, SavedPhotosNeverTakeEachOthersPlace) {
    BoothCameras booth;
    // Both saves are started before either is awaited, so they overlap and can't count on
    // different times for different names.
    const async::Shared<QString> one(booth.service.saveToLocal("1")), other(booth.service.saveToLocal("2"));
    ASSERT_TRUE(waitFor([&] { return one.future().isFinished() && other.future().isFinished(); }));
    EXPECT_NE(one.future().result(), other.future().result());
}

TEST(MockCamera, ShootsButIsNeverListed) {
    BoothCameras booth;
    MockCameraDriver mock;
    booth.registry.add(mock);
    // The key works for a shot although the driver lists no such device, and two shots in a row
    // must differ.
    EXPECT_NE(async::wait(booth.hub.capture(MockCameraDriver::deviceKey)),
              async::wait(booth.hub.capture(MockCameraDriver::deviceKey)));

    // The hook throws before the shot. Its message has to reach the caller, and isShooting() must
    // be false again although the shot ended by an exception.
    booth.hub.setBeforeShot([] { throw Problem("正在安装更新"); });
    EXPECT_EQ(failureOf(booth.hub.capture(MockCameraDriver::deviceKey)), "正在安装更新");
    EXPECT_FALSE(booth.service.isShooting());
    for (const QString &id : idsOf(async::wait(booth.service.listDevices())))
        EXPECT_FALSE(id.startsWith("mock"));
}
