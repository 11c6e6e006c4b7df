/*
 * Builds the chain from camera drivers through the service and the hub to the live pictures, and
 * connects it with the beauty room, the notices and the installation guard. Beauty settings flow
 * in as retouching functions and a colour look; the beauty page in turn makes preview decoding
 * rest. Files from the cameras are saved by one shared function, and what goes wrong reaches the
 * operator as a notice.
 */
#include "shell/application/cameras.h"

#include "cameras/camera_test_model.h"
#include "cameras/core/camera_op_log.h"
#include "cameras/core/network_cameras.h"
#include "core/process_status.h"
#include "platform/photo_folder/photo_folder.h"

using namespace std::chrono_literals;

static void logMemory() {
    const auto memory = readProcessMemory();
    if (!memory) return;
    const OpLogContext context{.driver = "proc", .command = "rss"};
    // Two divisions by 1024 turn the count into megabytes: 314572800 is logged as rss=300.0MB.
    const double megabytes = double(memory->resident) / 1024 / 1024;
    writeOpLine(context, {}, "ok", {}, QStringLiteral("rss=%1MB").arg(megabytes, 0, 'f', 1));
}

CamerasRoom::CamerasRoom(Core &core, CaptureDevices &webcams, PtpPorts &usb, BeautyRoom &beauty)
    : config(core.paths.configurationFolder() + "/camera.cfg", core.writer),
      drivers(core.channels, webcams, usb, registry),
      service(registry, core.paths.dataFolder() + "/captures", [&beauty] { return beauty.session.isRunning(); }),
      hub(service, leases, config), bright(core.preferences), live(hub, core.previewDisplay, bright),
      recorder(core.channels.video, live) {
    hub.setBeforeShot([&core] { core.installGuard.refuseWork(); });
    core.installGuard.add([this] { return QString(service.isShooting() ? "update_busy_shooting" : ""); });
    service.setLiveRetouch(beauty.liveRetouch(core.previewDisplay));
    // The beauty page calls this with true when it opens and with false when its model is
    // destroyed, so each suspension is paired with a resumption.
    beauty.restCameras = [this](bool rest) {
        rest ? service.suspendPreviewDecoding() : service.resumePreviewDecoding();
    };
    const auto showLook = [this, &beauty] {
        const ColorMatrix &colors = beauty.follow.colors();
        live.setLook(QList<double>(colors.begin(), colors.end()));
    };
    QObject::connect(&beauty.follow, &PreviewFollow::colorsChanged, &live, showLook);
    // The signal tells of later changes alone, so the look in force now must be shown once by
    // hand.
    showLook();
    QObject::connect(&drivers, &PlatformCameraDrivers::packageRefused, &core.notices,
                     [&core](const QString &reason) { core.notices.problem(reason); });
    QObject::connect(&drivers.otherMakers(), &NativePtpDriver::obstacleFound, &core.notices,
                     [&core](const QString &text) { core.notices.warn("usb-camera", text); });
    // The text comes as a function, so that it is made on the notices' thread along with the
    // warning; invokeMethod queues the call when the camera runs on another thread.
    const auto warn = [&core](const std::function<QString()> &text) { // from the camera's thread
        QMetaObject::invokeMethod(&core.notices, [&core, text] { core.notices.warn("camera files", text()); });
    };
    const auto keepFile = [&core, warn, folder = photoFolder(core.paths.dataFolder())](const QString &name,
                                                                                       const QByteArray &file) {
        try {
            const QString path = savePhoto(folder, name, file);
            qInfo().noquote() << "[PtpCameraDriver] 📷 保存相机文件:" << path;
            // Drops the file name: "/data/photos/a.raw" gives the folder "/data/photos".
            const QVariantMap place{{"folder", path.section('/', 0, -2)}};
            // The file has been saved by now; the warning concerns where it lies.
            if (liesInMemory(path)) warn([&core, place] { return core.locale.text("raw_in_memory", place); });
        } catch (const Problem &problem) {
            qCritical().noquote() << "[PtpCameraDriver] ❌ 相机文件未保存:" << name << problem.logged();
            warn([text = problem.text()] { return text; });
        }
    };
    drivers.otherMakers().setKeepFile(keepFile);
    drivers.network().setKeepFile(keepFile);
    // Reads the configuration at each call, so a body chosen later is found without setting this
    // again.
    drivers.network().setChosenBody(
        [this](const QString &name) { return chosenBodyOnNetwork(config.current(), name); });
    // The step's task is the loading of the configuration. The brightness loads beside it, so the
    // end of this step doesn't mean that the brightness is there.
    core.startup.add(StartupStep::CameraDrivers, [this] {
        drivers.start();
        registry.add(mock);
        async::detach(&bright, bright.load(), [](const Problem &) {}); // never fails
        return discarded(config.load());
    });
    core.factoryReset.add([this] { return config.change([](CameraConfig &settings) { settings = {}; }); });
    core.factoryReset.add([this] { return bright.reset(); });
    QObject::connect(&memoryLog, &QTimer::timeout, logMemory);
    core.startup.add(StartupStep::MemoryLog, [this] {
        // The timer first fires after 30 seconds, so this call gives the log a value from the
        // start.
        logMemory();
        memoryLog.start(30s);
    });
    core.routes.setPage("/capture", {"Cameras/CameraTestPage", "page_camera_test"},
                        [this](PageHandle &) { return std::make_unique<CameraTestModel>(live); });
}
