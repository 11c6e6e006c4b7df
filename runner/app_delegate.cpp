/*
 * Builds the machine's device services, real or scripted, and releases the devices at the end.
 * Whether simulatedCameras has a value decides between the two; the names in it decide which
 * scripted cameras appear. One PlayedVideo, if there is one, feeds the simulated webcams, EOS
 * cameras and microphones, whose callbacks share its ownership. terminate() starts the release and
 * a timer, and whichever is done first quits the application.
 */
#include "app_delegate.h"

#include "platform/capture_devices/simulated_capture_devices.h"
#include "platform/microphone/simulated_microphones.h"
#include "platform/scripted_cameras/scripted_ports.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/camera_method_bridge/webcam_methods.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>

using namespace std::chrono_literals;

static std::shared_ptr<const PlayedVideo> playedVideo(bool simulate) {
    const QString file = qEnvironmentVariable("BOOTH_CAMERA_VIDEO");
    // Null for real devices and when the variable is unset or empty.
    return simulate && !file.isEmpty() ? std::make_shared<PlayedVideo>(file) : nullptr;
}

static std::unique_ptr<CaptureDevices> captureDevices(bool simulate, const std::shared_ptr<const PlayedVideo> &video) {
    if (!simulate) return systemCaptureDevices();
    SimulatedCaptureDevices::Scene scene;
    if (video) scene = [video](auto time) { return video->picture(time); };
    return std::make_unique<SimulatedCaptureDevices>(qEnvironmentVariable("BOOTH_CAMERA_PHOTOS"), scene);
}

static std::unique_ptr<Microphones> microphones(bool simulate, const std::shared_ptr<const PlayedVideo> &video) {
    if (!simulate) return systemMicrophones();
    if (!video) return std::make_unique<SimulatedMicrophones>();
    return std::make_unique<SimulatedMicrophones>(
        [video](auto begin, size_t samples) { return video->sound(begin, samples); });
}

static std::optional<EosSimulation> eosSimulation(const std::optional<QStringList> &cameras,
                                                  const std::shared_ptr<const PlayedVideo> &video) {
    if (!cameras) return {};
    EosSimulation simulation = EosSimulation::fromEnvironment();
    // A list without "eos" still gives a simulation, one with 0 cameras; an empty optional is
    // returned only when no list was given.
    if (!cameras->contains("eos")) simulation.cameras = 0;
    if (video) simulation.film = [video](auto time) { return video->picture(time); };
    return simulation;
}

// "sony-sdk" is a Sony with its maker's software: the application finds the scripted host of the build in the place of
// whatever the owner has.
static void playMakersHosts(const QStringList &cameras) {
    const QString hosts = QCoreApplication::applicationDirPath() + "/../simulated_hosts/";
    // Each variable is written in both cases, so a value inherited from the environment doesn't
    // stay: it becomes the scripted host's folder when the list has the maker's name with "-sdk",
    // else "none".
    for (const QString maker : {"sony", "nikon", "fujifilm"})
        qputenv(("QINGLAN_" + maker.toUpper() + "_HOST_ROOT").toUtf8(),
                cameras.contains(maker + "-sdk") ? QFile::encodeName(hosts + maker) : "none");
}

// Cameras on a network are programs of their own, which the script starts that starts the booth.
static std::unique_ptr<PtpPorts> portsFor(const std::optional<QStringList> &names) {
    if (!names) return std::make_unique<UsbPtpPorts>();
    auto ports = std::make_unique<ScriptedPorts>();
    // Names without a scripted camera are passed over, so the list can hold names meant for the
    // other helpers.
    for (const QString &name : *names)
        if (const auto camera =
                makeScriptedCamera(name.toStdString(), {.photoFolder = qEnvironmentVariable("BOOTH_CAMERA_PHOTOS")}))
            ports->add(camera);
    return ports;
}

// Members are built in the header's order: the video before the devices that play it, the devices
// before the services that refer to them. They go in reverse, so cameraMethods_ takes its handler
// off the channel before the cameras it calls are gone.
AppDelegate::AppDelegate(Channels &channels, const QString &dataFolder,
                         const std::optional<QStringList> &simulatedCameras)
    : simulated_(simulatedCameras.value_or(QStringList())), playedVideo_(playedVideo(simulatedCameras.has_value())),
      printing_(channels.printer), eos_(channels, dataFolder, eosSimulation(simulatedCameras, playedVideo_)),
      usbCameras_(portsFor(simulatedCameras)),
      captureDevices_(captureDevices(simulatedCameras.has_value(), playedVideo_)),
      webcams_(channels, *captureDevices_, dataFolder),
      microphones_(microphones(simulatedCameras.has_value(), playedVideo_)),
      videos_(channels.video, *microphones_, dataFolder), cameraMethods_(channels.cameraMethods) {
    addEosCameraMethods(cameraMethods_, eos_.driver());
    addWebcamMethods(cameraMethods_, webcams_.manager());
    if (!simulatedCameras) return;
    playMakersHosts(*simulatedCameras);
    // Capture devices are scripted whenever a list is given, even an empty one, so the log names
    // them in any case.
    simulated_ << "webcam";
}

void AppDelegate::tellWhatIsSimulated() const {
    if (!simulated_.isEmpty()) qWarning().noquote() << "[runner] SIMULATED DEVICES:" << simulated_.join(", ");
}

void AppDelegate::terminate() {
    if (std::exchange(terminating_, true)) return;
    // Ends the program even if the release hangs or throws; on a throw the quit() in
    // releaseDevices() isn't reached.
    QTimer::singleShot(3s, qApp, &QCoreApplication::quit);
    async::detach(this, releaseDevices(),
                  [](const Problem &problem) { qWarning().noquote() << "[runner]" << problem.logged(); });
}

QCoro::Task<> AppDelegate::releaseDevices() {
    webcams_.manager().disconnectCamera();
    co_await eos_.driver().resetCameraBeforeExit();
    QCoreApplication::quit();
}
