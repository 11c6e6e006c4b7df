#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What a USB device tells of itself. Every field has the value of an ordinary high-speed device.
struct UsbDescription {
    struct Endpoint {
        enum Kind : uint8_t { Bulk = 2, Interrupt = 3 };
        uint8_t address; // with 0x80: from the device to the computer
        Kind kind = Bulk;
        uint16_t packetSize = 512;
    };
    struct Interface {
        uint8_t deviceClass, subclass, protocol;
        std::vector<Endpoint> endpoints;
    };

    uint16_t vendor, product;
    std::string maker, model, serial; // empty: it has none
    std::vector<Interface> interfaces;

    std::vector<uint8_t> descriptors() const; // device and configuration, as a device sends them
    size_t packetSize(uint8_t endpoint) const;
    std::vector<uint8_t> text(uint8_t index) const; // a string descriptor; empty if there is none
};

// A camera's still-image interface: pictures in at 0x81, commands out at 0x02, events in at 0x83.
UsbDescription::Interface stillImageInterface();
