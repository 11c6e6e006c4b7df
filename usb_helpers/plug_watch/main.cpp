// Tells its parent, one JSON line at a time on standard output, whether a camera is connected by USB.
#include "platform/usb_bus/usb_bus.h"

#include <atomic>
#include <csignal>
#include <cstdio>
#include <exception>
#include <set>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

std::atomic<bool> running = true;

class CameraUsbPresence {
public:
    explicit CameraUsbPresence(const UsbBus &bus) {
        for (const UsbDevice &device : bus.devices())
            if (isCameraMaker(device.vendorId)) cameras_.insert(device.path);
        std::fprintf(stderr, "[plug_watch] 初始相机设备数: %zu\n", cameras_.size());
        std::printf("{\"event\":\"init\",\"present\":%s}\n", cameras_.empty() ? "false" : "true");
    }

    void apply(const UsbChange &change) {
        if (change.attached) {
            if (!isCameraMaker(change.device.vendorId) || !cameras_.insert(change.device.path).second) return;
            std::fprintf(stderr, "[plug_watch] 📥 相机插入 (count=%zu)\n", cameras_.size());
            if (cameras_.size() == 1) std::puts("{\"event\":\"attached\"}");
        } else if (cameras_.erase(change.device.path)) {
            std::fprintf(stderr, "[plug_watch] 相机移除 (count=%zu)\n", cameras_.size());
            if (cameras_.empty()) std::puts("{\"event\":\"detached\"}");
        }
    }

private:
    std::set<std::string> cameras_;
};

} // namespace

int main() try {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    for (const int signal : {SIGTERM, SIGINT})
        std::signal(signal, [](int) { running = false; });

    const pid_t parent = getppid();
    UsbBus bus;
    CameraUsbPresence cameras(bus);
    // A parent that ended leaves its children to another one.
    while (running && parent > 1 && getppid() == parent)
        if (const auto change = bus.nextChange(1s)) cameras.apply(*change);
    std::fprintf(stderr, "[plug_watch] 退出\n");
    return 0;
} catch (const std::exception &error) {
    std::fprintf(stderr, "[plug_watch] ❌ 无法监听 USB 总线: %s\n", error.what());
    return 1;
}
