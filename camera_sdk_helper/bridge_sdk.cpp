#include "camera_sdk_helper/bridge_listing.h"

#include <stdexcept>

namespace {

void initialise() {
    try {
        sdk().load();
    } catch (const std::runtime_error &problem) {
        throw Failure{1, problem.what()};
    }
    if (const uint32_t code = sdk().EdsInitializeSDK())
        throw Failure{-1, "EdsInitializeSDK 失败: " + eds_err_msg(code)};
    say("[EDSDK_DBG] EdsInitializeSDK OK on worker thread\n");
    bridge().initialized = true;
    try {
        list_cameras();
    } catch (const Failure &failure) {
        say("[EDSDK_DBG] GetCameraList on worker thread returned %d (non-fatal)\n", failure.status);
    }
}

void forget_sessions() {
    for (SessionState &session : bridge().sessions)
        session.close();
    bridge().sessions.clear();
}

} // namespace

void soft_reset() {
    say("[EDSDK_DBG] bridge_edsdk_reinit: 软重置\n");
    bridge().cool_down = {};
    edsdk_dispatch::pause(120ms);
    forget_sessions();
}

int32_t bridge_edsdk_init() {
    const auto refuse_second = [] {
        if (bridge().initialized) throw Failure{2, "EDSDK 已初始化"};
    };
    return guarded([&] {
        refuse_second(); // at once, whatever the SDK does now
        on_sdk_thread(2s, {-2, "bridge_edsdk_init: 获取 SDK 锁超时（2000ms），其它 EDSDK 调用卡住"}, [=] {
            refuse_second();
            initialise();
        });
    });
}

// When the SDK is busy, it is shut down as soon as it can be.
void bridge_edsdk_shutdown() {
    edsdk_dispatch::call_surely(
        [] {
            if (!bridge().initialized.exchange(false)) return;
            forget_sessions();
            sdk().EdsTerminateSDK();
            sdk().unload();
        },
        {3s, std::min(edsdk_dispatch::longest_run, edsdk_dispatch::milliseconds(10s))});
}

int32_t bridge_edsdk_reinit() {
    return guarded([] {
        on_sdk_thread(4s, {-2, "bridge_edsdk_reinit: 获取 SDK 锁超时（4s）"}, [] {
            if (bridge().initialized)
                soft_reset();
            else
                initialise();
        });
    });
}
