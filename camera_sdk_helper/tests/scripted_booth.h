#pragma once

#include "camera_sdk_helper/edsdk_dispatch.h"
#include "camera_sdk_helper/shutterlink.h"
#include "platform/played_usb/played_usb_device.h"

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <optional>

// A Canon camera on a USB bus of this program's own, the scripted SDK in the place of the maker's, and no pauses.
struct ScriptedBooth {
    ScriptedBooth() {
        setenv("QINGLAN_EDSDK_PATH", SCRIPTED_SDK, 1);
        edsdk_dispatch::pace = 0;
        void *const sdk = dlopen(SCRIPTED_SDK, RTLD_NOW); // stays, whatever the bridge does with it
        play = reinterpret_cast<void (*)(const char *)>(dlsym(sdk, "scripted_sdk_play"));
        items_described = reinterpret_cast<int (*)()>(dlsym(sdk, "scripted_sdk_items_described"));
    }

    std::optional<PlayedUsbCamera> camera = std::make_optional<PlayedUsbCamera>();
    void (*play)(const char *script);
    int (*items_described)();
};

// Its last bytes, which tell the shot.
inline std::string end_of(const CapturedImage &image) {
    return image.size < 10 ? "" : std::string(reinterpret_cast<char *>(image.data) + image.size - 10, 10);
}
