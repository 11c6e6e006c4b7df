#pragma once

#include "camera_control/camera_settings_model.h"
#include "cameras/tests/booth_cameras.h"
#include "platform/app_paths/app_paths.h"
#include "testing/wait.h"

// The booth's cameras with all that sets them, in the Chinese of the originals.
struct ControlBooth : BoothCameras {
    using BoothCameras::BoothCameras;
    ~ControlBooth() { async::finishAll(std::chrono::seconds(30)); }

    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    FilterService filters{{}, folder.filePath("filters")};
    BeautySettings beauty{preferences, filters};
    DeviceCenter center{hub, config};
    const CameraControl control{center, live, beauty, locale};

    // Ready to be set: listed, and the texts are there.
    bool start() {
        async::wait(locale.load());
        if (const QString language = qEnvironmentVariable("PAGE_LANGUAGE"); !language.isEmpty()) // for the pictures
            async::wait(locale.choose(language));
        return waitFor([this] { return findCamera(service.devices(), eosId); });
    }
    quint32 eosHas(quint16 code) {
        return eos.inspect([code](const FakeEosBody &body) { return body.property(code); });
    }
};
