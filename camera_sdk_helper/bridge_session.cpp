#include "camera_sdk_helper/bridge_listing.h"

#include <algorithm>

namespace {

const char *mode_name(uint32_t mode) {
    static constexpr const char *names[] = {
        "P",       "Tv",       "Av",        "M",        "Bulb",    "Auto",           "Unknown",   "Unknown",
        "Unknown", "Unknown",  "Unknown",   "Unknown",  "Unknown", "Unknown",        "Unknown",   "Unknown",
        "A-DEP",   "Portrait", "Landscape", "Close-Up", "Sports",  "Night Portrait", "Flash Off", "C(Fn)"};
    return mode < std::size(names) ? names[mode] : "Unknown";
}

// A reference that the SDK no longer accepts is found anew: the same camera, not just any.
Reference found_anew(const SessionState &session) {
    Reference list;
    uint32_t count = 0;
    if (make(list, sdk().EdsGetCameraList) != 0 || sdk().EdsGetChildCount(list.get(), &count) != 0) return {};
    for (uint32_t index = 0; index < count; ++index) {
        Reference camera;
        if (make(camera, sdk().EdsGetChildAtIndex, list.get(), int32_t(index)) != 0) continue;
        const bool has_serial = !session.serial.empty();
        const std::string &wanted = has_serial ? session.serial : session.port;
        const std::string told = text_property(camera.get(), has_serial ? eds::serial_text : eds::port_text);
        if (wanted.empty() ? count == 1 : told == wanted) return camera;
    }
    return {};
}

uint32_t open_patiently(SessionState &session) {
    for (int attempt = 0;; ++attempt) {
        const uint32_t code = sdk().EdsOpenSession(session.camera.get());
        say("[DBG] EdsOpenSession 返回 0x%X attempt=%d\n", code, attempt);
        if (code == 0 || attempt == 2) return code;
        if (code == eds::device_busy) {
            edsdk_dispatch::pause(350ms);
        } else if (code == eds::communication_error) { // another program may be letting go of the camera
            edsdk_dispatch::pause(600ms);
        } else if (code == eds::invalid_parameter) {
            Reference camera = found_anew(session);
            if (!camera || camera == session.camera) return code;
            session.camera = std::move(camera);
        } else {
            return code;
        }
    }
}

void ask_for_events(SessionState &session) {
    const EdsRef camera = session.camera.get();
    const auto handler = [](uint32_t event, EdsRef item, void *context) {
        return eds_object_event_callback(event, item, context);
    };
    for (const uint32_t event : {eds::any_object_event, eds::transfer_requested, eds::item_created}) {
        const uint32_t code = session.heard(sdk().EdsSetObjectEventHandler(camera, event, handler, camera));
        say("[EVF-OPEN] SetObjectEventHandler(0x%X) = 0x%X\n", event, code);
    }
    constexpr uint32_t any = eds::any_property_event;
    if (const auto listen = sdk().EdsSetPropertyEventHandler)
        session.heard(listen(camera, any, eds_property_event_callback, nullptr));
    if (const auto listen = sdk().EdsSetCameraStateEventHandler)
        session.heard(listen(camera, any, eds_state_event_callback, nullptr));
}

void configure(SessionState &session, uint32_t save_to) {
    say("[DBG] bridge_configure_capture: SaveTo=%u set result=0x%X\n", save_to, session.set(eds::save_to, save_to));
    session.announce_capacity();
    edsdk_dispatch::pause(150ms);
    int32_t value = 0;
    session.get(eds::available_shots, &value, sizeof value); // wakes the counter
    edsdk_dispatch::pause(80ms);
    if (sdk().EdsSendStatusCommand) {
        session.heard(sdk().EdsSendStatusCommand(session.camera.get(), 1, 0));
        edsdk_dispatch::pause(150ms);
    }
    session.command(eds::extend_shut_down_timer, 1);

    uint32_t mode = 0;
    const uint32_t code = session.get(eds::ae_mode, &mode, sizeof mode);
    say("[DBG] [POST-CC] AEMode → err=0x%X val=%u %s\n", code, mode, mode_name(mode));
    static constexpr std::pair<const char *, uint32_t> shown[] = {
        {"Av", 0x405}, {"Tv", 0x406}, {"ISO", 0x402}, {"WB", 0x106}, {"FlashComp", 0x408}};
    for (const auto &[name, property] : shown) {
        value = 0;
        const uint32_t result = session.get(property, &value, sizeof value);
        say("[DBG] [POST-CC] %s(0x%X) → err=0x%X val=%d\n", name, property, result, value);
    }
    session.configured = true;
}

// A full card takes seconds, for which the first shot would have to wait. Others have their turn in between.
void list_card(EdsRef camera, int turns) {
    edsdk_dispatch::post([=] {
        const auto session = std::ranges::find_if(
            bridge().sessions, [=](const SessionState &one) { return one.camera.get() == camera && one.session_open; });
        if (session == bridge().sessions.end()) return;
        if (!session->card.learn(camera, 50ms) && turns > 1) list_card(camera, turns - 1);
    });
}

} // namespace

int32_t bridge_open_session(int32_t index) {
    return guarded([=] {
        if (!bridge().initialized) throw not_initialized;
        if (!canon_device_present()) throw Failure{4, "USB 无 Canon 设备（预检跳过 open_session）"};
        on_sdk_thread(2500ms, {-2, "bridge_open_session: 获取 SDK 锁超时（2500ms）"}, [=] {
            if (!bridge().initialized) throw not_initialized;
            auto &sessions = bridge().sessions;
            if (index < 0 || size_t(index) >= sessions.size() || !sessions[size_t(index)].camera)
                throw Failure{2, "相机索引无效"};
            SessionState &session = sessions[size_t(index)];
            session.close();
            if (const uint32_t code = open_patiently(session))
                throw Failure{-1, "EdsOpenSession 失败: " + eds_err_msg(code)};
            session.session_open = true;
            ask_for_events(session);
        });
    });
}

int32_t bridge_configure_capture(int32_t index, int32_t save_to) {
    return guarded([=] {
        if (!bridge().initialized) throw not_initialized;
        if (!canon_device_present()) throw Failure{4, "USB 无 Canon 设备（预检跳过 configure_capture）"};
        on_sdk_thread(2500ms, {-2, "bridge_configure_capture: 获取 SDK 锁超时（2500ms）"}, [=] {
            SessionState &session = bridge().open_session(index);
            if (session.configured) return;
            configure(session, save_to == 2 ? eds::to_computer : eds::to_both);
            list_card(session.camera.get(), 1000);
        });
    });
}

void bridge_close_session(int32_t index) {
    try {
        on_sdk_thread(3s, {-2, "获取 SDK 锁超时（3s），跳过 CloseSession"},
                      [=] { bridge().open_session(index).close(); });
    } catch (const Failure &failure) {
        say("[EVF] bridge_close_session: %s\n", failure.text.c_str());
    }
}
