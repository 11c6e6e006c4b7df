#include "platform/ptp_usb/ptp_interface.h"

#include <algorithm>
#include <array>

static PtpUsbEndpoints endpointsOf(const UsbInterface &interface) {
    PtpUsbEndpoints found{.interfaceNumber = interface.number};
    for (const auto &[address, attributes] : interface.endpoints) {
        const bool in = address & 0x80;
        const int kind = attributes & 3;
        uint8_t *place = kind == 2         ? (in ? &found.bulkIn : &found.bulkOut)
                         : kind == 3 && in ? &found.interruptIn
                                           : nullptr;
        if (place && !*place) *place = address;
    }
    return found;
}

std::optional<PtpUsbEndpoints> selectPtpInterface(const std::vector<UsbInterface> &interfaces, uint16_t vendorId) {
    constexpr uint8_t stillImage = 6, ownClass = 255;
    constexpr std::array<uint16_t, 6> makers{0x04A9, 0x04B0, 0x04CB, 0x04DA, 0x054C, 0x25FB};

    const auto image = std::ranges::find(interfaces, stillImage, &UsbInterface::interfaceClass);
    if (image != interfaces.end()) return endpointsOf(*image);
    if (interfaces.empty() || std::ranges::find(makers, vendorId) == makers.end()) return {};
    if (interfaces.front().interfaceClass != ownClass) return {}; // these makers sell printers, too
    return endpointsOf(interfaces.front());
}
