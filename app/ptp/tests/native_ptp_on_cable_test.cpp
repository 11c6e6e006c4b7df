/*
 * Runs the native PTP driver over a played USB bus that carries one scripted Nikon and two
 * printers, and checks that the driver lists, wakes and shoots with the camera alone. The fixture
 * builds the devices first, then the ports and then the driver, while each test starts the driver
 * itself once the devices are in the state it wants. A camera appears some time after start(), so
 * lists are polled with waitFor before anything else is asked.
 */
#include "platform/scripted_cameras/tests/camera_on_usb.h" // before Qt, whose keywords are names in GLib

#include "base/wait.h"
#include "ptp/native_ptp_driver.h"
#include "testing/wait.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

class NativePtpOnCable : public testing::Test {
protected:
    // Runs before the members are destroyed, so work still in flight ends while the driver, the
    // ports and the devices exist.
    ~NativePtpOnCable() override { async::finishAll(30s); }

    bool isListed(const QString &name) {
        for (const CameraDescriptor &camera : async::wait(driver_->listDevices()))
            if (camera.name == name) return true;
        return false;
    }
    // front() needs a list that isn't empty, so a test waits for isListed() before it calls this.
    QString only() { return async::wait(driver_->listDevices()).front().id; }
    // Success becomes an empty string and a Problem its text, so waitFor can poll the outcome and
    // EXPECT_EQ can show it.
    QString problemOfConnecting() {
        try {
            async::wait(driver_->connectCamera(only()));
            return {};
        } catch (const Problem &problem) {
            return problem.text();
        }
    }

    // The makers of cameras build the printers beside them, too.
    PlayedUsbDevice printer_{
        {.vendor = 0x054C, .product = 0x0877, .model = "UP-DR200", .interfaces = {{7, 1, 2, {{0x01}, {0x82}}}}}};
    // Class 255 is the vendor-specific one, so unlike class 7 of the printer above it doesn't tell
    // that this is a printer.
    PlayedUsbDevice dyeSub_{
        {.vendor = 0x04CB, .product = 0x0001, .model = "ASK-300", .interfaces = {{255, 0, 0, {{0x01}, {0x82}}}}}};
    std::shared_ptr<ScriptedCamera> nikon_ = makeScriptedCamera("nikon", {.pace = 0.1});
    CameraOnUsb onUsb_{nikon_};
    std::unique_ptr<UsbPtpPorts> ports_ = std::make_unique<UsbPtpPorts>();
    // Declared after ports_, to which it is given a reference, so it is destroyed first.
    std::unique_ptr<NativePtpDriver> driver_ = std::make_unique<NativePtpDriver>(
        *ports_, [](QString) -> QCoro::Task<std::optional<bool>> { co_return false; });
};

} // namespace

TEST_F(NativePtpOnCable, ShootsAndLeavesPrintersAlone) {
    driver_->start();
    ASSERT_TRUE(waitFor([this] { return isListed("Nikon Z 6"); }));
    EXPECT_EQ(async::wait(driver_->listDevices()).size(), 1u);
    const QByteArray photo = async::wait(driver_->capture(only(), {}));
    EXPECT_TRUE(photo == nikon_->latestPhoto());
    EXPECT_EQ(printer_.trace() + dyeSub_.trace(), "");
    // Work has to end before the driver goes, and the driver has to go before the claims are
    // counted: only then must everything have been given back.
    async::finishAll(30s);
    driver_.reset();
    EXPECT_EQ(onUsb_.claims(), 0);
    EXPECT_TRUE(nikon_->isFree());
}

TEST_F(NativePtpOnCable, SaysThatAnotherProgramHasTheCameraAndTakesItWhenItIsFree) {
    // Set before start(), so the driver's first look already meets a held device.
    onUsb_.set(&PlayedUsbDevice::heldByAnother);
    driver_->start();
    ASSERT_TRUE(waitFor([this] { return isListed("Camera"); })) << "by its USB name";
    EXPECT_EQ(problemOfConnecting(), "相机正被其他程序占用");
    onUsb_.set(&PlayedUsbDevice::heldByAnother, false);
    // The driver isn't started anew: connecting is simply tried until the freed device can be
    // taken.
    EXPECT_TRUE(waitFor([this] { return problemOfConnecting().isEmpty(); }));
}

TEST_F(NativePtpOnCable, WakesACameraThatSaysNothing) {
    onUsb_.set(&PlayedUsbDevice::busy);
    driver_->start();
    ASSERT_TRUE(waitFor([this] { return isListed("Nikon Z 6"); }));
    const std::string trace = onUsb_.trace();
    // The name in the list shows that the camera answered in the end, and the trace that a reset
    // was among the steps before it.
    EXPECT_NE(trace.find("reset"), std::string::npos) << trace;
    EXPECT_EQ(printer_.trace() + dyeSub_.trace(), "");
}
