#include "shell/application/cameras.h"

#include "cameras/camera_test_model.h"

CamerasRoom::CamerasRoom(Core &core, CaptureDevices &webcams, BeautyRoom &beauty)
    : config(core.paths.configurationFolder() + "/camera.cfg", core.writer), drivers(core.channels, webcams, registry),
      service(core.channels, registry, core.paths.dataFolder() + "/captures",
              [&beauty] { return beauty.session.isRunning(); }),
      hub(service, leases, config), bright(core.preferences),
      live(hub, core.previewDisplay, bright, core.channels.views) {
    service.setLiveRetouch(beauty.liveRetouch());
    core.startup.add(StartupStep::CameraDrivers, [this] {
        drivers.start();
        service.initialise();
        return discarded(config.load());
    });
    core.routes.setPage("/capture", "Cameras/CameraTestPage",
                        [this](const QVariantMap &) { return std::make_unique<CameraTestModel>(live); });
}
