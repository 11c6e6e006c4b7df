#include "camera_sdk_helper/bridge_state.h"
#include "platform/usb_bus/usb_bus.h"

#include <mutex>
#include <unistd.h>

// The bus is searched only when the camera that was seen last isn't there: that costs a frame nothing.
bool canon_device_present() {
    static std::mutex mutex;
    static std::string *const seen = new std::string;
    const std::lock_guard lock(mutex);
    if (!seen->empty() && access(seen->c_str(), F_OK) == 0) return true;
    seen->clear();
    try {
        for (const UsbDevice &device : UsbBus().devices())
            if (device.vendorId == 0x04A9 && !isPrinter(device)) {
                *seen = device.path;
                say("[usb] ✅ Canon USB 设备: VID=0x%04X PID=0x%04X\n", device.vendorId, device.productId);
                return true;
            }
        return false;
    } catch (const std::exception &problem) {
        say("[usb] %s\n", problem.what());
        return true; // the SDK may know more
    }
}
