/*
 * Checks how settings are read from and written to cameras, through the device center and through
 * the page models above it. The simulated EOS shows by its properties and its trace what really
 * reached it, while ScriptedDriver plays a camera that is asked in another way: by single
 * properties, or by a list of its maker's parameters. The common rule is that a change counts only
 * when the camera itself confirms it. The later tests follow this up to the visible pages, the
 * calibration and the copy on the card.
 */
#include "camera_control/device_params_model.h"

#include "base/files.h"
#include "control_booth.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <gtest/gtest.h>

using namespace camera_param;
using namespace std::chrono_literals;

namespace {

// Runs a task to its end and gives the text of its Problem, or an empty text when it succeeded.
// The task's own result is dropped, and an exception of another type passes through to the test.
template <class T>
QString failureOf(QCoro::Task<T> task) {
    try {
        async::wait(std::move(task));
    } catch (const Problem &problem) {
        return problem.text();
    }
    return {};
}

// A camera of another kind: it tells one setting at a time, by ids of its own, and has words of its maker.
class ScriptedDriver : public CameraDriver, public BrandParamAccess {
public:
    QString id() const override { return "canon"; }
    QString displayName() const override { return "Scripted"; }
    QCoro::Task<CameraList> listDevices() override {
        CameraList cameras(1);
        cameras[0].id = "canon:1";
        cameras[0].name = "Scripted";
        co_return std::move(cameras);
    }
    QCoro::Task<CameraList> discover() override { return listDevices(); }
    QCoro::Task<> connectCamera(QString) override { co_return; }
    // Nothing ever sends a frame through this object; it only lets code that asks for a live
    // picture go on.
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &) override { return std::make_unique<LiveFrames>(); }
    // The same group photo each time, whatever the settings or the wish, so a calibration with
    // this camera always sees the same scene.
    QCoro::Task<QByteArray> capture(QString, ShotWish) override {
        co_return readFile("/usr/share/doc/libdlib19.1/examples/faces/2007_007763.jpg");
    }
    bool hasParamAccess(const QString &) const override { return !hasBrand; } // a camera has one kind or the other
    // A code it does not know is no error: the property comes back without a current value. The
    // center has to conclude from that alone that this camera wants to be asked by another code.
    QCoro::Task<CameraProperty> getProperty(QString, quint32 code) override {
        CameraProperty property;
        if (values.contains(code)) property.current = values.value(code);
        co_return std::move(property);
    }
    // Takes each value without a check and stores unknown codes as well, so a test can see under
    // which code a write arrived.
    QCoro::Task<> setProperty(QString, quint32 code, qint64 value) override {
        values[code] = value;
        co_return;
    }
    // A null pointer says that there are no maker's parameters. Together with hasParamAccess(),
    // hasBrand thus switches the whole driver from one kind of camera to the other.
    BrandParamAccess *brandParams() override { return hasBrand ? this : nullptr; }
    QCoro::Task<QList<BrandParam>> parameters(QString) override { co_return QList<BrandParam>(brand); }
    // Changes the first parameter, the ISO, whatever name is asked for. Without `takes` it answers
    // with the old value and no error, as a camera does that silently ignores a change.
    QCoro::Task<BrandParam> setParameter(QString, QString, qint64 value) override {
        if (takes) brand[0].current = value;
        co_return BrandParam(brand[0]);
    }

    QHash<quint32, qint64> values{{5, 48}, {0x406, 112}, {0x106, 0}, {0xD108, 1}};
    // One row of each sort: a setting with choices, one that can only be read, and one whose
    // choice has no text of its own but a key for the translated one.
    QList<BrandParam> brand{{"iso", 100, true, {{100, "ISO 100"}, {200, "ISO 200"}}},
                            {"tone", 7, false, {}},
                            {"wb", 2, true, {{2, "", "param_wb_0"}}}};
    bool hasBrand = false, takes = true;
};

} // namespace

TEST(DeviceCenter, AsksTheNamedCameraAndBelievesOnlyItsAnswer) {
    ControlBooth booth;
    ASSERT_TRUE(booth.start());
    const CameraParams params = async::wait(booth.center.readAll(booth.eosId));
    EXPECT_EQ(params.value(aperture), 40);
    // From 2500 to 10000 K in steps of 100 there are 75 steps, and so 76 values.
    EXPECT_EQ(params.choices(kelvin).size(), 76U);
    booth.eos.turnDial(0xD103, 0x60); // by hand, without a live picture
    // The reading above still says the old ISO, so this passes only if the camera is asked again.
    EXPECT_EQ(async::wait(booth.center.read(booth.eosId, iso)).current, 0x60);

    EXPECT_EQ(failureOf(booth.center.apply(booth.eosId, iso, 0x68)), "");
    EXPECT_EQ(booth.eosHas(0xD103), 0x68U);
    // 0x69 is not among the values the camera offers, so it is refused with a text of its own;
    // 0x68 just above is one of them.
    EXPECT_EQ(failureOf(booth.center.apply(booth.eosId, iso, 0x69)), "相机当前未提供该可写档位");
    EXPECT_EQ(failureOf(booth.center.applyKelvin(booth.eosId, 4000)), "");
    EXPECT_EQ(booth.eosHas(0xD109), 9U);
    EXPECT_EQ(booth.eosHas(0xD10A), 4000U);
    // 4050 lies within the range but between two steps of 100.
    EXPECT_EQ(failureOf(booth.center.applyKelvin(booth.eosId, 4050)), "请输入 2500–10000 K，步进 100 K");

    // On P it takes an aperture, and keeps its own.
    booth.eos.turnDial(0xD105, 0);
    EXPECT_EQ(async::wait(booth.center.read(booth.eosId, aperture)).options, settingOf(aperture).usualChoices());
    // A write that the camera ignores is no failure: it returns false instead of throwing. What
    // was kept is asked separately, and comes with the mode, here 0 for P, which explains why 56
    // did not replace 40.
    EXPECT_FALSE(async::wait(booth.center.write(booth.eosId, aperture, 56)));
    const auto kept = async::wait(booth.center.readKept(booth.eosId, aperture));
    EXPECT_EQ(kept.value, 40);
    EXPECT_EQ(kept.mode, 0);
}

TEST(DeviceCenter, TakesBackWhatWasChangedWhenTheRestIsRefused) {
    ControlBooth booth;
    ASSERT_TRUE(booth.start());
    // The camera will refuse the shutter speed, the last step of the plan, when the other two are
    // already written.
    booth.eos.addFault({.step = 0xD102, .action = FakeEosFault::Answer, .value = 0x2002});
    booth.eos.clearTrace();
    // The old values must be what the camera holds, as they are what is restored. ISO goes to 88
    // and the aperture to 48, then 120 is refused. The way back runs in reverse and includes the
    // refused step itself: 112, 40, 80.
    const QList<ParamStep> plan{{iso, 80, 88}, {aperture, 40, 48}, {shutterSpeed, 112, 120}};
    EXPECT_EQ(failureOf(booth.center.applyPlan(booth.eosId, plan)), "相机拒绝参数");
    EXPECT_EQ(booth.eosHas(0xD101), 40U);
    EXPECT_EQ(booth.eosHas(0xD103), 80U);
    EXPECT_EQ(booth.eos.trace().filter(QRegularExpression("^D10. = ")),
              (QStringList{"D103 = 88", "D101 = 48", "D102 = 120", "D102 = 112", "D101 = 40", "D103 = 80"}));
}

// Cables are pulled at any moment. Nothing ever reaches the camera beside, and guests can shoot again.
TEST(DeviceCenter, NeverWritesToAnotherCamera) {
    ControlBooth booth;
    FakeEosCamera &other = booth.usb.add({.name = "Canon EOS R6", .uuid = "SIMULATED-2"});
    ASSERT_TRUE(booth.start());
    // A fixed seed, so the cable is pulled after the same pauses in each run.
    QRandomGenerator random(7);
    for (int round = 0; round < 6; ++round) {
        // The old values are read anew, as the round before may have stopped anywhere in its plan.
        // The targets vary, with ISO codes 80, 88 and 96 and apertures 40 and 48, so that there is
        // something to write.
        const QList<ParamStep> plan{{iso, int(booth.eosHas(0xD103)), 80 + 8 * (round % 3)},
                                    {aperture, int(booth.eosHas(0xD101)), 40 + 8 * (round % 2)},
                                    {shutterSpeed, int(booth.eosHas(0xD102)), 112}};
        // Whether the plan succeeds depends on the moment of the pull, so its result is not looked
        // at. It only has to finish and not hang on the missing camera.
        const async::Shared<void> applying(booth.center.applyPlan(booth.eosId, plan));
        QTest::qWait(int(random.bounded(300)));
        booth.usb.unplug(booth.eos);
        EXPECT_TRUE(waitFor([&] { return applying.future().isFinished(); }));
        // Plugging in again before the camera has left the list would hide the loss, and the next
        // wait would pass at once on the old entry.
        EXPECT_TRUE(waitFor([&] { return !findCamera(booth.service.devices(), booth.eosId); }));
        booth.usb.plug(booth.eos);
        EXPECT_TRUE(waitFor([&] { return findCamera(booth.service.devices(), booth.eosId); }));
    }
    const QStringList settings = other.trace().filter(QRegularExpression("^D10[1-9A] = "));
    EXPECT_EQ(settings, QStringList());
    // The camera has only just come back, so a few failed attempts are allowed before a photo
    // succeeds.
    EXPECT_TRUE(waitFor([&] { return failureOf(booth.hub.capture(booth.eosId)).isEmpty(); }));
}

TEST(DeviceCenter, FindsOutHowOtherCamerasAreAsked) {
    ControlBooth booth;
    ScriptedDriver driver;
    booth.registry.add(driver);
    ASSERT_TRUE(booth.start());
    ASSERT_TRUE(waitFor([&] { return findCamera(booth.service.devices(), "canon:1"); }));
    // The aperture of 48 sits under code 5 in this driver. As no choices come with it, the usual
    // ones are offered. The ISO answers under no code and stays empty, without spoiling the
    // reading of the others.
    const CameraParams params = async::wait(booth.center.readAll("canon:1"));
    EXPECT_EQ(params.value(aperture), 48);
    EXPECT_EQ(params.choices(aperture), settingOf(aperture).usualChoices());
    EXPECT_EQ(params.value(iso), std::nullopt);
    EXPECT_EQ(params.value(focus), 1);
    EXPECT_TRUE(async::wait(booth.center.write("canon:1", aperture, 56)));
    EXPECT_EQ(driver.values.value(5), 56); // by which it had answered
}

TEST(DeviceParams, ReachTheCameraAsThePageHasShownThem) {
    ControlBooth booth;
    ASSERT_TRUE(booth.start());
    NoticeService notices;
    auto model = std::make_unique<DeviceParamsModel>(booth.control, notices);
    model->show(booth.eosId);
    ASSERT_TRUE(waitFor([&] { return model->state() == DeviceParamsModel::Ready; }));
    // Steps from the index the page shows at that moment, as a click there would, and not from the
    // camera's value.
    const auto stepUp = [&](const QString &name) {
        for (const ParamRow &row : model->steps())
            if (row.name == name) model->step(name, row.index + 1);
    };
    booth.eos.turnDial(0xD103, 0x60); // from ISO 200 to 800, by hand
    // The page still shows ISO 200, so two steps mean 250 and then 320, code 0x55. Counted from
    // the 800 set by hand, the result would be far brighter than what the operator sees.
    stepUp(iso);
    stepUp(iso);
    EXPECT_TRUE(waitFor([&] { return booth.eosHas(0xD103) == 0x55; })) << "ISO 320, as the page shows";

    stepUp(aperture);
    stepUp(shutterSpeed);
    stepUp(iso);
    // The model goes while the three changes are still waiting, and they must reach the camera all
    // the same: the aperture from 40 to 43, the shutter speed from 112 to 115 and the ISO from
    // 0x55 to 0x58.
    model.reset(); // at once
    EXPECT_TRUE(waitFor(
        [&] { return booth.eosHas(0xD101) == 43 && booth.eosHas(0xD102) == 115 && booth.eosHas(0xD103) == 0x58; }));
}

TEST(BrandParams, ShowWhatTheMakersDriverTells) {
    ControlBooth booth;
    ScriptedDriver driver;
    driver.hasBrand = true;
    booth.registry.add(driver);
    ASSERT_TRUE(booth.start());
    BrandParamsModel model(booth.center, booth.locale, "canon:1");
    ASSERT_TRUE(waitFor([&] { return !model.isLoading(); }));
    ASSERT_EQ(model.rows().size(), 3);
    // A parameter that cannot be set has no choices, so its value appears as a hint.
    EXPECT_EQ(model.rows()[1].hint, "当前值：7");
    EXPECT_EQ(model.rows()[2].choices, QStringList{"自动"});
    model.choose("iso", 1);
    ASSERT_TRUE(waitFor([&] { return !model.message().isEmpty(); }));
    EXPECT_EQ(model.message(), "ISO感光度已应用并确认");
    EXPECT_EQ(model.rows()[0].index, 1);
    // From here on the driver answers with the old value. The row must stay at index 1, ISO 200,
    // and not show the ISO 100 that was asked for.
    driver.takes = false;
    model.choose("iso", 0);
    ASSERT_TRUE(waitFor([&] { return model.message().startsWith("未确认应用："); }));
    EXPECT_EQ(model.rows()[0].index, 1);

    // Beside the live picture, too.
    CameraSettingsModel panel(booth.control, "canon:1");
    QQuickView view;
    ASSERT_TRUE(page::open(view, "CameraControl/CameraSettingsPanel", panel, {800, 500}));
    EXPECT_TRUE(page::placeOf(view, "brand-iso"));
    EXPECT_TRUE(panel.isIdle());
    EXPECT_TRUE(page::savePicture(view, "camera_brand_panel"));

    // A camera that is pulled takes its settings with it.
    NoticeService notices;
    DeviceParamsModel device(booth.control, notices);
    QQuickView devices;
    ASSERT_TRUE(page::open(devices, "CameraControl/DeviceParamsCard", device, {800, 500}));
    device.show("canon:1");
    ASSERT_TRUE(waitFor([&] { return page::placeOf(devices, "brand-iso").has_value(); }));
    // An empty key stands for no camera. The page follows a little later, hence the wait for the
    // row to disappear.
    device.show({});
    EXPECT_TRUE(waitFor([&] { return !page::placeOf(devices, "brand-iso"); }));
}

TEST(BrandParams, LeaveAHandSetCameraToItsOperator) {
    ControlBooth booth;
    ScriptedDriver driver;
    driver.hasBrand = true;
    booth.registry.add(driver);
    ASSERT_TRUE(booth.start());
    SceneCalibration calibration(booth.center, booth.beauty, booth.locale);
    // No page writes to the camera here, so there is nothing to pause before the test shot.
    const auto nothing = []() -> QCoro::Task<> { co_return; };
    for (const bool useFlash : {false, true}) {
        calibration.begin("canon:1", nothing);
        calibration.setOptions({.useFlash = useFlash});
        calibration.shoot();
        ASSERT_TRUE(waitFor([&] { return calibration.stage() == SceneCalibration::Region; }));
        // The dark spot makes the advice ask for more light both with and without flash, so the
        // headline is the same in both rounds.
        calibration.pick(0.02, 0.9); // a dark corner
        ASSERT_TRUE(waitFor([&] { return calibration.stage() == SceneCalibration::Advice; }));
        EXPECT_TRUE(calibration.headline().startsWith("建议增加约")) << calibration.headline().toStdString();
        QString advice;
        for (const AdviceLine &line : calibration.advice())
            advice += line.text;
        EXPECT_TRUE(advice.startsWith("此相机不能自动调整")) << advice.toStdString();
        EXPECT_FALSE(advice.contains("AWB；") || advice.contains("镜头")) << advice.toStdString();
        // The button needs a step in the plan or a film to end. This camera lets no exposure
        // setting be written, so the advice remains words for the operator.
        EXPECT_FALSE(calibration.canApply());
        calibration.cancel();
    }
}

TEST(CardCopy, BeginsWithATestShotThatHasArrivedSo) {
    ControlBooth booth;
    ASSERT_TRUE(booth.start());
    async::wait(booth.config.load());
    async::wait(booth.hub.capture(booth.eosId));
    EXPECT_EQ(booth.eosHas(0xD11C), 4U) << "a guest's photo goes the safe way";
    // The test shot is the first to use the value 6, while the guest's photo before it still used
    // 4. Once it has arrived that way, the hub remembers it for this camera, and the guest's photo
    // that follows uses 6 too.
    async::wait(booth.hub.takeTestShot(booth.eosId));
    EXPECT_EQ(booth.eosHas(0xD11C), 6U);
    ASSERT_TRUE(waitFor([&] { return booth.hub.keepsCopyOnCard(booth.eosId); }));
    async::wait(booth.hub.capture(booth.eosId));
    EXPECT_EQ(booth.eosHas(0xD11C), 6U);
}
