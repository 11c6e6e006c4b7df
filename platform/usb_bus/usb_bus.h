#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct UsbDevice {
    std::string path; // the kernel's name of the device: the same as long as it is attached
    uint16_t vendorId = 0;
    uint16_t productId = 0;
    std::string name;   // as the device calls itself; may be empty
    std::string model;  // as the system's own table of devices has it; often empty
    std::string serial; // may be empty
    std::string port;   // where it is plugged in, such as "1-4.2"
    uint8_t busNumber = 0;
    uint8_t deviceAddress = 0;
    std::vector<uint8_t> interfaceClasses = {}; // what it is for: 6 is a camera, 7 a printer
    bool operator==(const UsbDevice &) const = default;
};

struct UsbChange {
    bool attached = false;
    UsbDevice device;
};

// The devices on this machine's USB bus, and what is plugged in and out. One thread at a time.
class UsbBus {
public:
    UsbBus(); // throws std::runtime_error when the system tells nothing about its devices
    ~UsbBus();

    // What is attached now. Changes since the last call of nextChange() still come there.
    std::vector<UsbDevice> devices() const;

    // Readable when a change waits.
    int fileDescriptor() const;

    // Nothing when no device came or went within the limit, or a signal arrived.
    std::optional<UsbChange> nextChange(std::chrono::milliseconds limit = {});

private:
    struct Udev;
    std::unique_ptr<Udev> udev_;
    std::map<std::string, UsbDevice> known_; // a device that left can't be asked any more
};

// Canon, Nikon, Fujifilm, Panasonic and Sony.
bool isCameraMaker(uint16_t vendorId);

// They also make photo printers. Told by the interfaces, without opening the device.
bool isPrinter(const UsbDevice &device);
bool isPtpCamera(const UsbDevice &device);
