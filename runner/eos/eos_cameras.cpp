/*
 * Builds the driver for tethered EOS cameras and the stream between it and the application. The
 * constructor decides once where cameras come from: a given simulation becomes a bus of fake ones,
 * and without it the driver browses USB. The settings of a simulation can be read from the
 * environment.
 */
#include "runner/eos/eos_cameras.h"

#include "base/files.h"
#include "platform/channel/channels.h"
#include "platform/ptp_cameras/usb_ptp_camera_browser.h"

#include <QFileInfo>

EosSimulation EosSimulation::fromEnvironment() {
    EosSimulation simulation{.photoFolder = qEnvironmentVariable("BOOTH_CAMERA_PHOTOS"), .script = {}};
    // Unset keeps the default of one camera; 0 gives a bus with none.
    if (qEnvironmentVariableIsSet("BOOTH_CAMERA_COUNT"))
        simulation.cameras = qEnvironmentVariableIntValue("BOOTH_CAMERA_COUNT");
    if (const QString light = qEnvironmentVariable("BOOTH_CAMERA_LIGHT"); !light.isEmpty())
        simulation.light = readFakeEosLight(light);
    const QString script = qEnvironmentVariable("BOOTH_CAMERA_SCRIPT");
    if (script.isEmpty()) return simulation;
    if (!QFileInfo(script).isReadable()) throw std::runtime_error("can't read " + script.toStdString());
    simulation.script = QString::fromUtf8(readFile(script));
    return simulation;
}

static std::unique_ptr<FakeEosBus> simulate(const std::optional<EosSimulation> &simulation) {
    // Null is what later makes the driver look for cameras on USB.
    if (!simulation) return nullptr;
    auto bus = std::make_unique<FakeEosBus>();
    // Camera 1 counts its photos from 1, camera 2 from 2 * 1000 - 999 = 1001, so their numbers
    // stay apart for the first thousand. Only camera 1 follows the script.
    for (int number = 1; number <= simulation->cameras; ++number)
        bus->add({.name = QString("Canon EOS R%1 模拟").arg(number * 100),
                  .uuid = QString("SIMULATED-%1").arg(number),
                  .photoFolder = simulation->photoFolder,
                  .firstNumber = number * 1000 - 999,
                  .faults = number == 1 ? readFakeEosScript(simulation->script) : QList<FakeEosFault>(),
                  .light = simulation->light,
                  .film = simulation->film});
    return bus;
}

EosCameras::EosCameras(Channels &channels, const QString &dataFolder, const std::optional<EosSimulation> &simulation)
    : simulated_(simulate(simulation)),
      driver_({.makeBrowser = [this]() -> std::unique_ptr<PtpCameraBrowser> {
                   // simulated_ is declared before driver_, so it is already set whenever the
                   // driver calls this, and it outlives the driver.
                   if (simulated_) return simulated_->makeBrowser();
                   return std::make_unique<UsbPtpCameraBrowser>();
               },
               .dataFolder = dataFolder,
               .keepFrameSamples = qEnvironmentVariableIsSet("BOOTH_CAMERA_DIAGNOSTICS")}),
      stream_(driver_, channels.liveFrames) {
    if (simulated_) ICCameraLog::console("📷 [ICPtp] 使用模拟相机");
}
