#include "camera_sdk_helper/bridge_state.h"
#include "platform/usb_bus/usb_bus.h"

#include <fstream>
#include <mutex>

// Whatever is plugged into the same port later has the same path, but another address.
static bool is_still_there(const UsbDevice &device) {
    int address = 0;
    std::ifstream(device.path + "/devnum") >> address;
    return address != 0 && address == device.deviceAddress;
}

// The bus is searched only when the camera that was seen last isn't there: that costs a frame nothing.
bool canon_device_present() {
    static std::mutex mutex;
    static UsbDevice *const seen = new UsbDevice;
    const std::lock_guard lock(mutex);
    if (is_still_there(*seen)) return true;
    try {
        for (const UsbDevice &device : UsbBus().devices())
            if (device.vendorId == 0x04A9 && !isPrinter(device)) {
                *seen = device;
                say("[usb] ✅ Canon USB 设备: VID=0x%04X PID=0x%04X\n", device.vendorId, device.productId);
                return true;
            }
        return false;
    } catch (const std::exception &problem) {
        say("[usb] %s\n", problem.what());
        return true; // the SDK may know more
    }
}
