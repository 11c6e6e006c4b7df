#include "app_delegate.h"

#include "platform/capture_devices/simulated_capture_devices.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/camera_method_bridge/webcam_methods.h"

#include <QCoreApplication>
#include <QFile>

using namespace std::chrono_literals;

static std::unique_ptr<CaptureDevices> captureDevices(bool simulate) {
    if (!simulate) return systemCaptureDevices();
    return std::make_unique<SimulatedCaptureDevices>(qEnvironmentVariable("BOOTH_CAMERA_PHOTOS"));
}

static std::optional<EosSimulation> eosSimulation(const std::optional<QStringList> &cameras) {
    if (!cameras) return {};
    EosSimulation simulation = EosSimulation::fromEnvironment();
    if (!cameras->contains("eos")) simulation.cameras = 0;
    return simulation;
}

// "sony-sdk" is a Sony with its maker's software: the application finds the scripted host of the build in the place of
// whatever the owner has.
static void playMakersHosts(const QStringList &cameras) {
    const QString hosts = QCoreApplication::applicationDirPath() + "/../simulated_hosts/";
    for (const QString maker : {"sony", "nikon", "fujifilm"})
        qputenv(("QINGLAN_" + maker.toUpper() + "_HOST_ROOT").toUtf8(),
                cameras.contains(maker + "-sdk") ? QFile::encodeName(hosts + maker) : "none");
}

AppDelegate::AppDelegate(Channels &channels, const QString &dataFolder,
                         const std::optional<QStringList> &simulatedCameras)
    : simulated_(simulatedCameras.value_or(QStringList())), printing_(channels.printer),
      eos_(channels, dataFolder, eosSimulation(simulatedCameras)),
      captureDevices_(captureDevices(simulatedCameras.has_value())), webcams_(channels, *captureDevices_, dataFolder),
      cameraMethods_(channels.cameraMethods) {
    addEosCameraMethods(cameraMethods_, eos_.driver());
    addWebcamMethods(cameraMethods_, webcams_.manager());
    if (!simulatedCameras) return;
    playMakersHosts(*simulatedCameras);
    simulated_ << "webcam";
}

void AppDelegate::tellWhatIsSimulated() const {
    if (!simulated_.isEmpty()) qWarning().noquote() << "[runner] SIMULATED DEVICES:" << simulated_.join(", ");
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
