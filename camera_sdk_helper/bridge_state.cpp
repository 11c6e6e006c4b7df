#include "camera_sdk_helper/bridge_state.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <mutex>

namespace {

std::mutex error_mutex;

struct Announced {
    std::mutex mutex;
    struct Item : AnnouncedItem {
        EdsRef camera;
    };
    std::vector<Item> items;
};
// As the bridge's own state, it stays when the process ends: the SDK's thread may still be at work.
Announced &announced() {
    static Announced *const only = new Announced;
    return *only;
}
std::string &last_error() {
    static std::string *const only = new std::string;
    return *only;
}

} // namespace

Bridge &bridge() {
    static Bridge *const only = new Bridge;
    return *only;
}

void say(const char *format, ...) {
    va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
}

void set_error(const std::string &text) {
    const std::lock_guard lock(error_mutex);
    last_error() = text;
}

const char *bridge_get_last_error() {
    thread_local std::string text;
    const std::lock_guard lock(error_mutex);
    text = last_error();
    return text.c_str();
}

std::string eds_err_msg(uint32_t code) {
    char text[40];
    std::snprintf(text, sizeof text, "EDSDK error 0x%08X", code);
    return text;
}

void ReleaseObject::operator()(EdsObject *object) const { sdk().EdsRelease(object); }

SessionState &Bridge::open_session(int32_t index) {
    if (!initialized) throw not_initialized;
    if (index < 0 || size_t(index) >= sessions.size() || !sessions[size_t(index)].session_open) throw no_session;
    return sessions[size_t(index)];
}

uint32_t SessionState::heard(uint32_t code) {
    if (code == eds::session_handle_invalid && !std::exchange(handle_invalidated, true))
        say("[EVF] ⚠️ 检测到 SessionHandleInvalid(0x81)，已标记此会话勿 CloseSession\n");
    return code;
}

uint32_t SessionState::set(uint32_t property, const void *data, uint32_t size) {
    return heard(sdk().EdsSetPropertyData(camera.get(), property, 0, size, data));
}

uint32_t SessionState::get(uint32_t property, void *data, uint32_t size) {
    return heard(sdk().EdsGetPropertyData(camera.get(), property, 0, size, data));
}

uint32_t SessionState::command(uint32_t command, int32_t parameter) {
    return heard(sdk().EdsSendCommand(camera.get(), command, parameter));
}

void SessionState::announce_capacity() {
    if (sdk().EdsSetCapacity) heard(sdk().EdsSetCapacity(camera.get(), {0x0FFFFFFF, 4096, 1}));
}

uint32_t SessionState::stop_live_view() {
    live_view_active = false;
    return sdk().EdsStopLiveView ? heard(sdk().EdsStopLiveView(camera.get())) : set(eds::evf_mode, 0);
}

void SessionState::release_button() {
    if (!std::exchange(prefocused, false)) return;
    for (int attempt = 0; attempt < 3; ++attempt) {
        if (command(eds::press_shutter_button, eds::released) != eds::device_busy) return;
        edsdk_dispatch::pause(100ms);
    }
}

void SessionState::close() {
    if (session_open && canon_device_present()) {
        release_button();
        if (live_view_active) stop_live_view();
        if (handle_invalidated)
            say("[EDSDK_DBG] 会话句柄已失效(0x81) → 跳过 EdsCloseSession\n");
        else if (const uint32_t code = sdk().EdsCloseSession(camera.get()))
            say("[EDSDK_DBG] EdsCloseSession = 0x%X\n", code);
    }
    forget_announced(camera.get());
    session_open = configured = live_view_active = prefocused = handle_invalidated = photo_missing = false;
    evf_image.reset();
    stream.reset();
    card = {};
}

AnnouncedItem next_announced(EdsRef camera) {
    const std::lock_guard lock(announced().mutex);
    auto &items = announced().items;
    const auto item = std::ranges::find(items, camera, &Announced::Item::camera);
    if (item == items.end()) return {};
    AnnouncedItem found = std::move(*item);
    items.erase(item);
    return found;
}

void drop(AnnouncedItem item) {
    const bool waits = item.event == eds::transfer_requested || item.event == eds::transfer_requested_dt;
    if (waits && sdk().EdsDownloadCancel) sdk().EdsDownloadCancel(item.item.get());
}

void forget_announced(EdsRef camera) {
    while (AnnouncedItem item = next_announced(camera))
        drop(std::move(item));
}

uint32_t eds_object_event_callback(uint32_t event, void *item, void *camera) {
    const bool is_photo = event == eds::item_created || event == eds::transfer_requested ||
                          event == eds::transfer_requested_dt || event == eds::item_created_otherwise;
    say("[OBJ-CB] 📸 ObjectEvent evt=0x%X inRef=%p%s\n", event, item,
        is_photo ? "" : " ⚠️ 非拍照事件 → 跳过");
    if (!is_photo || !item || !sdk().EdsRetain) return 0;
    const EdsRef photo = static_cast<EdsRef>(item);
    sdk().EdsRetain(photo);
    const std::lock_guard lock(announced().mutex);
    announced().items.push_back({{event, Reference(photo)}, static_cast<EdsRef>(camera)});
    return 0;
}

uint32_t eds_property_event_callback(uint32_t event, uint32_t property, uint32_t parameter, void *) {
    if (property >= 0x500 && property <= 0x5FF)
        say("[EVF-CB] 🎯 PropertyEvent: evt=%u prop=0x%X param=%u (EVF 属性组！)\n", event, property, parameter);
    return 0;
}

uint32_t eds_state_event_callback(uint32_t event, uint32_t parameter, void *) {
    if (event >= 0x400 && event <= 0x4FF)
        say("[EVF-CB] ℹ️ StateEvent: evt=0x%X (相机状态组) param=%u\n", event, parameter);
    return 0;
}

Buffer bytes_of(const Reference &stream) {
    void *data = nullptr;
    uint64_t length = 0;
    Buffer buffer;
    if (sdk().EdsGetPointer(stream.get(), &data) != 0 || sdk().EdsGetLength(stream.get(), &length) != 0) return buffer;
    if (!data || length == 0 || length > INT32_MAX) return buffer;
    buffer.data.reset(static_cast<uint8_t *>(std::malloc(length)));
    if (!buffer.data) throw std::bad_alloc();
    std::memcpy(buffer.data.get(), data, length);
    buffer.size = int32_t(length);
    return buffer;
}
