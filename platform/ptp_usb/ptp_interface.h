#pragma once

#include <cstdint>
#include <optional>
#include <vector>

// The first alternate setting of one USB interface, as far as the choice needs it.
struct UsbInterface {
    struct Endpoint {
        uint8_t address = 0;
        uint8_t attributes = 0;
    };
    uint8_t number = 0;
    uint8_t interfaceClass = 0;
    std::vector<Endpoint> endpoints;
};

// Endpoint addresses are 0 where the interface has none.
struct PtpUsbEndpoints {
    uint8_t interfaceNumber = 0;
    uint8_t bulkOut = 0;
    uint8_t bulkIn = 0;
    uint8_t interruptIn = 0;
    bool isStillImage = false; // else its maker's own class, which scanners have as well
    bool operator==(const PtpUsbEndpoints &) const = default;
};

// The still-image interface, or the first interface of a known camera maker that declares it as its own class.
std::optional<PtpUsbEndpoints> selectPtpInterface(const std::vector<UsbInterface> &interfaces, uint16_t vendorId);
