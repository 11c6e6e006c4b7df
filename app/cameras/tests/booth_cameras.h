/*
 * Wires the real camera stack to simulated hardware for tests. The runner's side serves the
 * channels from the fake bus, the drivers use the same channels from the booth's side, and
 * registry, service, hub and live view stand on top. Members are declared in the order they depend
 * on each other, and so are destroyed in the reverse one.
 */
#pragma once

#include "base/wait.h"
#include "cameras/live_cameras.h"
#include "cameras/platform_camera_drivers.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "platform/fake_eos_camera/fake_eos_bus.h"
#include "platform/scripted_cameras/scripted_ports.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/eos/ic_ptp_frame_stream_handler.h"
#include "runner/eos/ic_ptp_live_view.h"

#include <QTemporaryDir>

// All that the booth has for cameras, with a scripted EOS body on the cable and a simulated webcam. `usb` and `webcams`
// are what happens to them.
struct BoothCameras {
    // First, because the databases and captures below lie in it, and it must outlast their users.
    QTemporaryDir folder;
    FakeEosBus usb;
    // Refers to the body that the constructor adds to the bus.
    FakeEosCamera &eos;
    SimulatedCaptureDevices webcams;
    ScriptedPorts otherMakers;
    Channels channels;

    ICPtpLiveView runner{{.makeBrowser = [this] { return usb.makeBrowser(); }, .dataFolder = folder.path()}};
    ICPtpFrameStreamHandler stream{runner, channels.liveFrames};
    CameraMethodBridge bridge{channels.cameraMethods};

    PreferencesStore preferences{folder.filePath("preferences.db")};
    QueuedFileWriter writer;
    CameraConfigStore config{folder.filePath("camera.cfg"), writer};
    PreviewDisplaySettings display{preferences};
    BrightPreviewStore bright{preferences};
    CameraDriverRegistry registry;
    PlatformCameraDrivers drivers{channels, webcams, otherMakers, registry};
    HostLease leases;
    CameraService service{registry, folder.filePath("captures")};
    CameraHub hub{service, leases, config};
    LiveCameras live{hub, display, bright};

    const QString eosId = "iccptp:SIMULATED-1", webcamId = "webcam:simulated-webcam-1";

    explicit BoothCameras(FakeEosCamera::Setup body = {}) : eos(usb.add(std::move(body))) {
        // The methods must be on the bridge before start(), which sets the tethered driver
        // polling.
        addEosCameraMethods(bridge, runner);
        drivers.start();
    }
    ~BoothCameras() {
        // Runs while all members are still alive; work left over gets up to ten seconds to finish.
        async::wait(runner.resetCameraBeforeExit());
        async::finishAll(std::chrono::seconds(10));
    }
};
