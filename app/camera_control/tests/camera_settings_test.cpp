/*
 * Drives the model behind the camera panel against a simulated camera, from a choice on the page
 * to the value the camera then holds. A test calls open() first, which starts the booth and waits
 * for the first complete reading, then acts through the model and waits for it to settle. It
 * compares the status text with the camera's properties or with the trace of its writes. The last
 * test takes the whole calibration through its dialogs, and through two ways of being interrupted.
 */
#include "control_booth.h"
#include "testing/wait.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

using namespace camera_param;
using Stage = SceneCalibration::Stage;

namespace {

struct CameraSettings : testing::Test, ControlBooth {
    CameraSettings() : ControlBooth({.photoFolder = guests()}) {}

    // One group, as real photos are.
    static QString guests() {
        // One folder serves all tests of the process. QFile::copy never overwrites, so from the
        // second call on it fails without harm and the first copy stays.
        static const QTemporaryDir folder;
        QFile::copy("/usr/share/doc/libdlib19.1/examples/faces/2007_007763.jpg", folder.filePath("group.jpg"));
        return folder.path();
    }
    void open() {
        ASSERT_TRUE(start());
        model = std::make_unique<CameraSettingsModel>(control, eosId);
        ASSERT_TRUE(waitFor([this] { return model->isIdle() && model->isReadOk(); }));
    }
    // Gives -1 both for a setting without a row and for a choice the row does not have.
    int indexOf(const QString &name, const QString &choice) const {
        for (const ParamRow &row : model->rows())
            if (row.name == name) return int(row.choices.indexOf(choice));
        return -1;
    }
    bool comesTo(Stage stage) {
        return waitFor([=, this] { return model->calibration()->stage() == stage; });
    }

    // Belongs to the derived fixture, so it is destroyed before the booth, whose destructor then
    // lets the remaining tasks finish.
    std::unique_ptr<CameraSettingsModel> model;
};

} // namespace

TEST_F(CameraSettings, WriteTheLastOfSeveralChanges) {
    open();
    eos.clearTrace();
    // The three choices follow each other without a return to the event loop. The trace below must
    // therefore hold a single write, 104 for ISO 1600, and neither of the values passed on the
    // way.
    for (const char *choice : {"ISO 400", "ISO 800", "ISO 1600"})
        model->choose(iso, indexOf(iso, choice));
    EXPECT_EQ(model->rows().first().value, "ISO 1600") << "shown at once";
    ASSERT_TRUE(waitFor([this] { return model->isIdle(); }));
    EXPECT_EQ(model->status(), "参数已应用并读回确认。");
    EXPECT_EQ(eos.trace().filter(QRegularExpression("^D10. = ")), (QStringList{"D103 = 104"}));

    // A list that is open already takes a choice while another setting is written.
    model->choose(iso, indexOf(iso, "ISO 400"));
    ASSERT_TRUE(waitFor([this] { return model->isBusy(); }));
    // ISO 400 is still being written here. The aperture must not get lost behind it, and the later
    // ISO must win: the camera ends with 56 for f/8.0 and 96 for ISO 800.
    model->choose(aperture, indexOf(aperture, "f/8.0"));
    model->choose(iso, indexOf(iso, "ISO 800"));
    ASSERT_TRUE(waitFor([this] { return model->isIdle(); }));
    EXPECT_EQ(eosHas(0xD101), 56U);
    EXPECT_EQ(eosHas(0xD103), 96U);

    eos.turnDial(0xD105, 0); // to P
    model->reload();
    ASSERT_TRUE(waitFor([this] { return model->isIdle(); }));
    // On P the camera accepts the write and keeps its own aperture, so only reading it back shows
    // that nothing has changed. The row has to return from f/11 to f/8.0.
    model->choose(aperture, indexOf(aperture, "f/11"));
    ASSERT_TRUE(waitFor([this] { return model->isIdle(); }));
    EXPECT_TRUE(model->status().startsWith("参数未能确认应用：")) << model->status().toStdString();
    EXPECT_EQ(model->rows()[2].value, "f/8.0") << "what the camera really has";
}

TEST_F(CameraSettings, EndInOrderWhenThePanelCloses) {
    open();
    // A colour temperature takes two writes: white balance 9 first, then the Kelvin. The model is
    // destroyed between them, and the second must still arrive, or the camera would be left in the
    // new mode with an old temperature.
    model->chooseKelvin(3200);
    ASSERT_TRUE(waitFor([this] { return eosHas(0xD109) == 9; })); // the first of two changes
    model.reset();
    EXPECT_TRUE(waitFor([this] { return eosHas(0xD10A) == 3200; }));
    EXPECT_GT(async::wait(hub.capture(eosId)).size(), 1000) << "the next guest's photo";
}

TEST_F(CameraSettings, StopWhenTheCableIsPulled) {
    open();
    model->choose(iso, 3);
    // The cable goes while the choice is still under way. The model must drop it and become idle,
    // not wait for an answer that cannot come.
    usb.unplug(eos);
    ASSERT_TRUE(waitFor([this] { return !model->isConnected(); }));
    EXPECT_EQ(model->status(), "相机已断开，本次调节已停止。请关闭后重新连接。");
    EXPECT_TRUE(model->isIdle());
}

TEST_F(CameraSettings, CalibrateForADarkHall) {
    eos.setLight({.stops = -1.5, .kelvin = 3200});
    open();
    // Both are checked at the very end: the driver must report the late test shot, and the hub
    // must not pass it on, or it would appear as a guest's photo.
    QSignalSpy late(&hub, &CameraHub::photoCameLate), rescued(&drivers.tethered(), &CameraDriver::photoCameLate);
    SceneCalibration &calibration = *model->calibration();
    model->calibrate();
    ASSERT_EQ(calibration.stage(), Stage::Options);
    calibration.shoot();
    ASSERT_TRUE(comesTo(Stage::Region)) << model->status().toStdString();
    EXPECT_GT(calibration.regions().size(), 1);
    calibration.keepRegions();
    ASSERT_TRUE(comesTo(Stage::Advice)) << model->status().toStdString();
    EXPECT_TRUE(calibration.headline().startsWith("建议增加约")) << calibration.headline().toStdString();
    calibration.apply();
    ASSERT_TRUE(comesTo(Stage::Idle));
    EXPECT_TRUE(model->status().startsWith("已应用并读回确认：")) << model->status().toStdString();

    // Somebody turns a wheel while the next one is analysed.
    ASSERT_TRUE(waitFor([this] { return model->isIdle(); }));
    model->calibrate();
    calibration.shoot();
    ASSERT_TRUE(comesTo(Stage::Region));
    // The photo was taken with the old aperture, so advice reckoned from it no longer fits. The
    // calibration has to end by itself and leave the 0x40 set by hand alone.
    eos.turnDial(0xD101, 0x40);
    calibration.pick(0.5, 0.5);
    ASSERT_TRUE(comesTo(Stage::Idle));
    EXPECT_TRUE(model->status().contains("试拍期间相机曝光或白平衡已改变")) << model->status().toStdString();
    EXPECT_EQ(eosHas(0xD101), 0x40U);

    // A test shot that comes late belongs to nobody.
    ASSERT_TRUE(waitFor([this] { return model->isIdle(); }));
    eos.addFault({.step = 0x101B, .action = FakeEosFault::Answer, .value = 0x2002});
    model->calibrate();
    calibration.shoot();
    ASSERT_TRUE(comesTo(Stage::Idle));
    EXPECT_TRUE(model->status().startsWith("现场调试未完成：")) << model->status().toStdString();
    // The calibration has already ended with its failure by now; the photo turns up afterwards,
    // hence the wait.
    EXPECT_TRUE(waitFor([&] { return !rescued.isEmpty(); }));
    EXPECT_TRUE(late.isEmpty());
}
