#include "platform/played_usb/played_usb_device.h"

#include <csignal>
#include <cstdio>
#include <dlfcn.h>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

TEST(Claimshim, TakesCamerasForLibrariesThatAreLoadedLater) {
    PlayedUsbCamera camera;
    ASSERT_TRUE(dlopen(SHIM, RTLD_NOW | RTLD_GLOBAL)) << dlerror();
    void *const sdk = dlopen(SDK, RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(sdk) << dlerror();
    const auto take_camera = reinterpret_cast<int (*)()>(dlsym(sdk, "take_camera"));
    const auto said_while_taking = [&](int expected) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(take_camera(), expected);
        return testing::internal::GetCapturedStderr();
    };
    EXPECT_EQ(said_while_taking(0), "[interpose] claim_interface(0) SUCCESS on attempt 1\n");

    // It names who has the camera, and leaves him alone.
    FILE *const other = popen("exec 9< \"$UMOCKDEV_DIR\"/dev/bus/usb/001/002; echo $$; exec sleep 60", "r");
    int pid = 0;
    ASSERT_EQ(std::fscanf(other, "%d", &pid), 1);
    for (std::string name; name != "sleep"; usleep(1000)) // until the shell has become it
        std::ifstream("/proc/" + std::to_string(pid) + "/comm") >> name;
    camera.set(&PlayedUsbCamera::heldByAnother);
    const std::string said = said_while_taking(-3);
    EXPECT_EQ(said, "[interpose] claim_interface(0) FAILED after 50 attempts, held by sleep (pid " +
                        std::to_string(pid) + ")\n");
    EXPECT_EQ(kill(pid, SIGTERM), 0);
    pclose(other);
}
