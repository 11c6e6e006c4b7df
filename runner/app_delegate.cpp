#include "app_delegate.h"

#include "platform/capture_devices/simulated_capture_devices.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/camera_method_bridge/webcam_methods.h"

#include <QCoreApplication>

using namespace std::chrono_literals;

static std::unique_ptr<CaptureDevices> captureDevices(bool simulate) {
    if (!simulate) return systemCaptureDevices();
    return std::make_unique<SimulatedCaptureDevices>(qEnvironmentVariable("BOOTH_CAMERA_PHOTOS"));
}

AppDelegate::AppDelegate(Channels &channels, const QString &dataFolder, bool simulate)
    : printing_(channels.printer), simulate_(simulate),
      eos_(channels, dataFolder, simulate ? std::optional(EosSimulation::fromEnvironment()) : std::nullopt),
      captureDevices_(captureDevices(simulate)), webcams_(channels, *captureDevices_, dataFolder),
      cameraMethods_(channels.cameraMethods) {
    addEosCameraMethods(cameraMethods_, eos_.driver());
    addWebcamMethods(cameraMethods_, webcams_.manager());
    if (simulate)
        simulated_ << "Canon EOS"
                   << "webcam";
}

void AppDelegate::tellWhatIsSimulated() const {
    if (!simulate_) return;
    const QString names = simulated_.isEmpty() ? "none, no device has a simulation yet" : simulated_.join(", ");
    qWarning().noquote() << "[runner] SIMULATED DEVICES:" << names;
}

void AppDelegate::terminate() {
    if (std::exchange(terminating_, true)) return;
    QTimer::singleShot(3s, qApp, &QCoreApplication::quit);
    async::detach(this, releaseDevices(),
                  [](const Problem &problem) { qWarning().noquote() << "[runner]" << problem.logged(); });
}

QCoro::Task<> AppDelegate::releaseDevices() {
    webcams_.manager().disconnectCamera();
    co_await eos_.driver().resetCameraBeforeExit();
    QCoreApplication::quit();
}
