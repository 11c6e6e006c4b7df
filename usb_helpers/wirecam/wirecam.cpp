#include "usb_helpers/wirecam/wirecam.h"

#include "platform/ptp_usb/ptp_data.h"
#include "platform/ptp_usb/ptp_usb_pipe.h"
#include "platform/usb_bus/usb_bus.h"

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <libusb.h>
#include <mutex>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr uint16_t canon = 0x04A9;
constexpr uint16_t open_session = 0x1002, close_session = 0x1003, get_storages = 0x1004, initiate_capture = 0x100E;
constexpr uint16_t write_property = 0x9110, set_remote_mode = 0x9114, set_event_mode = 0x9115, press_shutter = 0x9128,
                   release_shutter = 0x9129, get_live_frame = 0x9153;
constexpr uint16_t live_output = 0xD1B0, live_mode = 0xD1B1;

struct Failure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct Camera {
    std::unique_ptr<PtpUsbPipe> pipe;
    PtpSessionRule rule;
};

// A step, on standard error.
[[gnu::format(printf, 1, 2)]] void say(const char *format, ...) {
    std::va_list values;
    va_start(values, format);
    std::vfprintf(stderr, (std::string("[wirecam] ") + format + "\n").c_str(), values);
    va_end(values);
}

std::recursive_mutex mutex;
bool is_ready = false;
std::array<Camera, 4> cameras;
std::string last_error;

template <class Work>
int32_t guarded(const Work &work) {
    const std::lock_guard lock(mutex);
    try {
        return work();
    } catch (const std::exception &problem) {
        last_error = problem.what();
        say("❌ %s", problem.what());
    }
    return -1;
}

Camera &camera_of(int32_t handle) {
    if (handle < 0 || size_t(handle) >= cameras.size() || !cameras[size_t(handle)].pipe)
        throw Failure("没有打开的相机: " + std::to_string(handle));
    return cameras[size_t(handle)];
}

std::vector<UsbDevice> attached_cameras() {
    std::vector<UsbDevice> devices = UsbBus().devices();
    std::erase_if(devices, [](const UsbDevice &device) { return device.vendorId != canon || !isPtpCamera(device); });
    return devices;
}

template <class... Values>
std::string printed(const char *format, Values... values) {
    char text[100];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

// Of a transfer that has moved too little, or nothing.
std::string error_name(int moved) { return libusb_error_name(moved < 0 ? moved : int(LIBUSB_ERROR_TIMEOUT)); }

char *copy_of(const std::string &text) {
    char *const copy = static_cast<char *>(std::malloc(text.size() + 1));
    if (copy) std::memcpy(copy, text.c_str(), text.size() + 1);
    return copy;
}

// Every exchange is read to its response, so that the next one gets an answer of its own.
PtpAnswer transact(Camera &camera, uint16_t operation, const std::vector<uint32_t> &parameters = {},
                   const PtpBytes &data = {}) {
    const uint32_t id = camera.rule.nextTransaction();
    const auto deadline = std::chrono::steady_clock::now() + 10s;
    const auto is_patient = [deadline] { return std::chrono::steady_clock::now() < deadline; };
    const auto answer = ptpTransact(*camera.pipe, operation, id, parameters, data, 200ms, is_patient);
    if (answer.completed) return answer;
    camera.pipe->cancelTransaction(id);
    throw Failure("相机没有响应");
}

void require(const PtpAnswer &answer, const std::string &step) {
    if (answer.code != PtpCode::Ok) throw Failure(step + printed(" 失败 (0x%04x)", answer.code));
}

void set_property(Camera &camera, uint16_t property, uint32_t value) {
    PtpBytes block;
    for (const uint32_t word : {uint32_t(12), uint32_t(property), value})
        ptpAppend32(block, word);
    const auto answer = transact(camera, write_property, {}, block);
    say("SetProp(0x%04x) code=0x%04x (%s)", property, answer.code, answer.code == PtpCode::Ok ? "OK" : "FAIL");
    require(answer, "设置参数");
}

void take_remote_control(Camera &camera) {
    require(transact(camera, set_remote_mode, {1}), "遥控模式");
    require(transact(camera, set_event_mode, {1}), "事件模式");
}

void press_like_a_finger(Camera &camera) {
    constexpr uint32_t whole_way = 3, without_focus = 1;
    take_remote_control(camera);
    const auto pressed = transact(camera, press_shutter, {whole_way, without_focus});
    transact(camera, release_shutter, {whole_way});
    require(pressed, "释放快门");
}

// What the program sends, as it stands.
int32_t exchange(int32_t handle, bool on_control_pipe, const uint8_t *out, int32_t out_size, uint8_t *in,
                 int32_t capacity, int32_t *in_size) {
    PtpUsbPipe &pipe = *camera_of(handle).pipe;
    const PtpView bytes(out, size_t(std::max(out_size, 0)));
    const char *const way = on_control_pipe ? "ctrl" : "bulk";
    const int sent = on_control_pipe ? pipe.request(bytes, 3s) : pipe.write(bytes, 3s);
    say("📤 %s OUT len=%d actual=%d", way, out_size, sent);
    if (sent != int(bytes.size())) throw Failure(std::string(way) + " OUT: " + error_name(sent));
    const int count = pipe.read({in, size_t(std::max(capacity, 0))}, on_control_pipe ? 5s : 10s);
    say("📥 bulk IN cap=%d actual=%d", capacity, count);
    if (count < 0) throw Failure((on_control_pipe ? "bulk IN after ctrl: " : "bulk IN: ") + error_name(count));
    if (in_size) *in_size = count;
    return 0;
}

} // namespace

int32_t bridge_usb_init() {
    return guarded([] {
        if (!is_ready) UsbBus(); // throws when there is none
        if (!is_ready) say("✅ 初始化成功");
        is_ready = true;
        return 0;
    });
}

void bridge_usb_shutdown() {
    const std::lock_guard lock(mutex);
    cameras = {};
    is_ready = false;
}

int32_t bridge_usb_list_cameras(char **json, int32_t *count) {
    return guarded([&] {
        *json = nullptr;
        *count = 0;
        std::string list;
        for (const UsbDevice &device : attached_cameras()) {
            list += std::string(list.empty() ? "" : ",") + "{\"vid\":" + std::to_string(device.vendorId) +
                    ",\"pid\":" + std::to_string(device.productId) + ",\"model\":\"Canon EOS\",\"version\":\"\"}";
            ++*count;
        }
        *json = copy_of('[' + list + ']');
        return *json ? 0 : -1;
    });
}

int32_t bridge_usb_open(uint16_t vendor_id, uint16_t product_id) {
    return guarded([&] {
        const auto free = std::ranges::find_if(cameras, [](const Camera &camera) { return !camera.pipe; });
        if (free == cameras.end()) throw Failure("handle 池满");
        std::string problem = printed("没找到 vid=0x%04x pid=0x%04x 的设备", vendor_id, product_id);
        for (const UsbDevice &device : attached_cameras()) {
            if (device.vendorId != vendor_id || device.productId != product_id) continue;
            try {
                free->pipe = std::make_unique<PtpUsbPipe>(device.busNumber, device.deviceAddress);
                free->rule = free->pipe->sessionRule();
                const auto handle = int32_t(free - cameras.begin());
                say("✅ open handle=%d vid=0x%04x pid=0x%04x", handle, vendor_id, product_id);
                return handle;
            } catch (const std::runtime_error &taken) { // of two equal ones, the other may be free
                problem = taken.what();
            }
        }
        throw Failure(problem);
    });
}

void bridge_usb_close(int32_t handle) {
    const std::lock_guard lock(mutex);
    if (handle >= 0 && size_t(handle) < cameras.size()) cameras[size_t(handle)] = {};
}

int32_t bridge_usb_send_ptp(int32_t handle, const uint8_t *out, int32_t out_size, uint8_t *in, int32_t capacity,
                            int32_t *in_size) {
    return guarded([&] { return exchange(handle, false, out, out_size, in, capacity, in_size); });
}

int32_t bridge_usb_send_ptp_ctrl(int32_t handle, const uint8_t *out, int32_t out_size, uint8_t *in, int32_t capacity,
                                 int32_t *in_size) {
    return guarded([&] { return exchange(handle, true, out, out_size, in, capacity, in_size); });
}

char *bridge_usb_get_last_error() {
    const std::lock_guard lock(mutex);
    return copy_of(last_error.empty() ? "(none)" : last_error);
}

void bridge_usb_free(void *memory) { std::free(memory); }

// A question that a camera answers only within a session. One that a program has left open is gone on with.
int32_t bridge_usb_ptp_probe(int32_t handle) {
    return guarded([&] {
        Camera &camera = camera_of(handle);
        bool is_open = false;
        try {
            is_open = transact(camera, get_storages).code != PtpCode::SessionNotOpen;
        } catch (const Failure &silence) {
            say("PTP probe failed: %s", silence.what());
        }
        if (!is_open)
            camera.rule.leave();
        else if (!camera.rule.isOpen())
            camera.rule.takeOver();
        say(is_open ? "✅ PTP probe OK (fast path), skip OpenSession" : "PTP probe: need OpenSession");
        return is_open ? 0 : 1;
    });
}

int32_t bridge_usb_open_session(int32_t handle, uint32_t session) {
    return guarded([&] {
        Camera &camera = camera_of(handle);
        const auto opened = transact(camera, open_session, {session});
        if (!camera.rule.opens(opened.code)) require(opened, "OpenSession");
        return 0;
    });
}

int32_t bridge_usb_close_session(int32_t handle) {
    return guarded([&] {
        Camera &camera = camera_of(handle);
        if (camera.rule.mayBeClosed()) transact(camera, close_session);
        camera.rule.leave();
        return 0;
    });
}

int32_t bridge_usb_take_picture(int32_t handle, uint32_t parameter) {
    return guarded([&] {
        Camera &camera = camera_of(handle);
        if (transact(camera, initiate_capture, {parameter}).code != PtpCode::Ok) press_like_a_finger(camera);
        return 0;
    });
}

int32_t bridge_usb_start_liveview(int32_t handle) {
    return guarded([&] {
        Camera &camera = camera_of(handle);
        constexpr uint32_t computer = 2;
        say("=== StartLiveView ===");
        take_remote_control(camera);
        set_property(camera, live_mode, 1);
        set_property(camera, live_output, computer);
        say("✅ LiveView started (Evf_Mode=1, OutputDevice=PC)");
        return 0;
    });
}

int32_t bridge_usb_stop_liveview(int32_t handle) {
    return guarded([&] {
        say("=== StopLiveView ===");
        set_property(camera_of(handle), live_output, 0);
        say("✅ LiveView stopped");
        return 0;
    });
}

int32_t bridge_usb_pull_evf_frame(int32_t handle, uint8_t *buffer, int32_t capacity) {
    return guarded([&] {
        Camera &camera = camera_of(handle);
        const auto deadline = std::chrono::steady_clock::now() + 2s;
        for (;;) {
            const auto answer = transact(camera, get_live_frame, {0x00100000});
            const PtpView jpeg = jpegIn(answer.data);
            if (answer.code == PtpCode::Ok && !jpeg.empty()) {
                if (jpeg.size() > size_t(std::max(capacity, 0))) throw Failure("缓冲区太小");
                std::ranges::copy(jpeg, buffer);
                return int32_t(jpeg.size());
            }
            if (std::chrono::steady_clock::now() > deadline) throw Failure("没有新的实时画面");
            std::this_thread::sleep_for(10ms); // the next one is on its way
        }
    });
}
