#pragma once

#include "platform/fake_eos_camera/fake_eos_bus.h"
#include "runner/eos/ic_ptp_frame_stream_handler.h"
#include "runner/eos/ic_ptp_live_view.h"

struct Channels;

// A scripted camera in place of those on the cable, for people who asked for it at the program's start.
struct EosSimulation {
    QString photoFolder; // the guests who step in front of it; empty: numbered pictures
    QString script;      // what goes wrong with the first one, see fake_eos_script.h
    int cameras = 1;
    FakeEosLight light = {};
    FakeEosPictures::Film film = {};

    // BOOTH_CAMERA_PHOTOS names a folder, BOOTH_CAMERA_SCRIPT a file, BOOTH_CAMERA_COUNT how many cameras there are,
    // BOOTH_CAMERA_LIGHT the light, such as -2,3200 for stops and kelvin. Throws when one of them can't be read.
    static EosSimulation fromEnvironment();
};

// The tethered EOS cameras and their stream of frames and events, as the runner's program makes them.
class EosCameras {
public:
    EosCameras(Channels &channels, const QString &dataFolder, const std::optional<EosSimulation> &simulation);

    ICPtpLiveView &driver() { return driver_; }

private:
    std::unique_ptr<FakeEosBus> simulated_;
    ICPtpLiveView driver_;
    ICPtpFrameStreamHandler stream_;
};
