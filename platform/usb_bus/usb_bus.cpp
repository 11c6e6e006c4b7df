/*
 * Lists USB devices through libudev and reports arrivals and departures from a udev monitor.
 * describe() turns a udev device into a plain UsbDevice for both. The constructor fills known_
 * with what is attached, and nextChange() keeps it up to date: it filters out repeated arrivals
 * and supplies the details of a device that has left. devices() reads the system afresh and leaves
 * known_ alone.
 */
#include "platform/usb_bus/usb_bus.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <libudev.h>
#include <poll.h>
#include <stdexcept>

// Either pointer may be null after this; the constructor of UsbBus checks the monitor, which is
// null whenever the context is.
struct UsbBus::Udev {
    udev *context = udev_new();
    udev_monitor *monitor = context ? udev_monitor_new_from_netlink(context, "udev") : nullptr;

    ~Udev() {
        if (monitor) udev_monitor_unref(monitor);
        if (context) udev_unref(context);
    }
};

namespace {

struct DeviceUnref {
    void operator()(udev_device *device) const { udev_device_unref(device); }
};
using Device = std::unique_ptr<udev_device, DeviceUnref>;

// udev gives null for an attribute that a device lacks, and a std::string must not be made from
// null. The copy also outlives the udev device that owns the characters.
std::string text(const char *value) { return value ? value : ""; }

unsigned number(const char *value, int base) { return value ? unsigned(std::strtoul(value, nullptr, base)) : 0; }

// From the descriptors that the system has read already: nobody opens the device for that.
std::vector<uint8_t> interfaceClassesOf(const std::string &path) {
    // If the file can't be read, there are no bytes and so no classes.
    std::ifstream file(path + "/descriptors", std::ios::binary);
    const std::vector<uint8_t> bytes{std::istreambuf_iterator(file), {}};
    std::vector<uint8_t> classes;
    // Each descriptor starts with its length and its type, so the length leads to the next one.
    // After a device descriptor of 18 bytes and a configuration of 9, the first interface may
    // start at 27, with its class at 32.
    for (size_t start = 0; start + 2 <= bytes.size();) {
        constexpr uint8_t interface = 4;
        const size_t length = bytes[start];
        // A length of 0 would keep the loop in place forever, and one past the end would read
        // beyond the bytes.
        if (length < 2 || start + length > bytes.size()) break;
        // An interface has one descriptor for each alternate setting; taking only setting 0 lists
        // it once.
        const bool isFirstSetting = length >= 9 && bytes[start + 1] == interface && bytes[start + 3] == 0;
        if (isFirstSetting) classes.push_back(bytes[start + 5]);
        start += length;
    }
    return classes;
}

UsbDevice describe(udev_device *device) {
    const auto attribute = [device](const char *name) { return udev_device_get_sysattr_value(device, name); };
    return {.path = text(udev_device_get_syspath(device)),
            .vendorId = uint16_t(number(attribute("idVendor"), 16)),
            .productId = uint16_t(number(attribute("idProduct"), 16)),
            .name = text(attribute("product")),
            .model = text(udev_device_get_property_value(device, "ID_MODEL_FROM_DATABASE")),
            .serial = text(attribute("serial")),
            .port = text(udev_device_get_sysname(device)),
            .busNumber = uint8_t(number(attribute("busnum"), 10)),
            .deviceAddress = uint8_t(number(attribute("devnum"), 10)),
            .interfaceClasses = interfaceClassesOf(text(udev_device_get_syspath(device)))};
}

} // namespace

UsbBus::UsbBus() : udev_(std::make_unique<Udev>()) {
    // Receiving starts before the list is made, so a device plugged in between is not missed. It
    // may then turn up in both, which nextChange() sorts out.
    if (!udev_->monitor || udev_monitor_filter_add_match_subsystem_devtype(udev_->monitor, "usb", "usb_device") < 0 ||
        udev_monitor_enable_receiving(udev_->monitor) < 0)
        throw std::runtime_error("can't watch the USB bus");
    for (UsbDevice &device : devices())
        known_.emplace(device.path, device);
}

UsbBus::~UsbBus() = default;

std::vector<UsbDevice> UsbBus::devices() const {
    std::vector<UsbDevice> found;
    udev_enumerate *enumeration = udev_enumerate_new(udev_->context);
    udev_enumerate_add_match_subsystem(enumeration, "usb");
    udev_enumerate_add_match_property(enumeration, "DEVTYPE", "usb_device");
    udev_enumerate_scan_devices(enumeration);
    udev_list_entry *entry = nullptr;
    udev_list_entry_foreach(entry, udev_enumerate_get_list_entry(enumeration)) {
        const Device device(udev_device_new_from_syspath(udev_->context, udev_list_entry_get_name(entry)));
        // A device may be unplugged between the scan and this look at it; then there is nothing to
        // describe.
        if (device) found.push_back(describe(device.get()));
    }
    udev_enumerate_unref(enumeration);
    return found;
}

int UsbBus::fileDescriptor() const { return udev_monitor_get_fd(udev_->monitor); }

std::optional<UsbChange> UsbBus::nextChange(std::chrono::milliseconds limit) {
    const auto deadline = std::chrono::steady_clock::now() + limit;
    for (;;) {
        // Rounded up: with 0.4 ms left, 0 would end the wait too early, so it becomes 1.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
        pollfd waiting{.fd = fileDescriptor(), .events = POLLIN, .revents = 0};
        // A negative time would make poll() wait without end. At 0 it still picks up what has
        // already arrived.
        if (poll(&waiting, 1, int(std::max<int64_t>(left.count(), 0))) <= 0) return {};

        const Device device(udev_monitor_receive_device(udev_->monitor));
        // Nothing usable came, so the wait goes on with the time that is left, as it does after
        // other actions.
        if (!device) continue;
        const std::string action = text(udev_device_get_action(device.get()));
        if (action == "add") {
            // It may have come while the list was made, and be known from there.
            const UsbDevice attached = describe(device.get());
            if (known_.emplace(attached.path, attached).second) return UsbChange{true, attached};
        }
        // Only a device in known_ is reported as gone; taking it out lets the same path count as
        // new later.
        if (action == "remove")
            if (const auto gone = known_.extract(text(udev_device_get_syspath(device.get()))))
                return UsbChange{false, gone.mapped()};
    }
}

bool isCameraMaker(uint16_t vendorId) {
    constexpr std::array<uint16_t, 5> makers{0x04A9, 0x04B0, 0x04CB, 0x04DA, 0x054C};
    return std::ranges::find(makers, vendorId) != makers.end();
}

static bool hasInterface(const UsbDevice &device, uint8_t kind) {
    return std::ranges::count(device.interfaceClasses, kind) > 0;
}

bool isPrinter(const UsbDevice &device) { return hasInterface(device, 7); }

// A device with both kinds of interface counts as a printer, never as a camera.
bool isPtpCamera(const UsbDevice &device) { return hasInterface(device, 6) && !isPrinter(device); }
