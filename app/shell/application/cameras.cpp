#include "shell/application/cameras.h"

#include "cameras/camera_test_model.h"
#include "cameras/core/camera_op_log.h"
#include "core/process_status.h"

using namespace std::chrono_literals;

static void logMemory() {
    const auto memory = readProcessMemory();
    if (!memory) return;
    const OpLogContext context{.driver = "proc", .command = "rss"};
    const double megabytes = double(memory->resident) / 1024 / 1024;
    writeOpLine(context, {}, "ok", {}, QStringLiteral("rss=%1MB").arg(megabytes, 0, 'f', 1));
}

CamerasRoom::CamerasRoom(Core &core, CaptureDevices &webcams, BeautyRoom &beauty)
    : config(core.paths.configurationFolder() + "/camera.cfg", core.writer), drivers(core.channels, webcams, registry),
      service(core.channels, registry, core.paths.dataFolder() + "/captures",
              [&beauty] { return beauty.session.isRunning(); }),
      hub(service, leases, config), bright(core.preferences),
      live(hub, core.previewDisplay, bright, core.channels.views) {
    service.setLiveRetouch(beauty.liveRetouch());
    QObject::connect(&drivers.tethered(), &IccPtpDriver::photoRescued, &core.notices, [&core](const QString &path) {
        core.notices.show("相机补传了一张照片，已保存到 " + path, NoticeService::Info, 10s);
    });
    core.startup.add(StartupStep::CameraDrivers, [this] {
        drivers.start();
        registry.add(mock);
        service.initialise();
        async::detach(&bright, bright.load(), [](const Problem &) {}); // never fails
        return discarded(config.load());
    });
    QObject::connect(&memoryLog, &QTimer::timeout, logMemory);
    core.startup.add(StartupStep::MemoryLog, [this] {
        logMemory();
        memoryLog.start(30s);
    });
    core.routes.setPage("/capture", "Cameras/CameraTestPage",
                        [this](PageHandle &) { return std::make_unique<CameraTestModel>(live); });
}
