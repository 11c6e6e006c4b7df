/*
 * Chooses the USB interface over which to speak PTP and collects its endpoints. A still-image
 * interface wins wherever it stands and whoever made it; the maker list is consulted only when
 * there is none.
 */
#include "platform/ptp_usb/ptp_interface.h"

#include <algorithm>
#include <array>

static constexpr uint8_t stillImage = 6, printer = 7, ownClass = 255;

static PtpUsbEndpoints endpointsOf(const UsbInterface &interface) {
    PtpUsbEndpoints found{.interfaceNumber = interface.number, .isStillImage = interface.interfaceClass == stillImage};
    for (const auto &[address, attributes] : interface.endpoints) {
        // The top bit of the address gives the direction and the low two bits of the attributes
        // the kind: 0x81 with attributes 2 becomes bulkIn.
        const bool in = address & 0x80;
        const int kind = attributes & 3;
        uint8_t *place = kind == 2         ? (in ? &found.bulkIn : &found.bulkOut)
                         : kind == 3 && in ? &found.interruptIn
                                           : nullptr;
        // The first endpoint of a kind is kept and later ones are ignored.
        if (place && !*place) *place = address;
    }
    return found;
}

std::optional<PtpUsbEndpoints> selectPtpInterface(const std::vector<UsbInterface> &interfaces, uint16_t vendorId) {
    constexpr std::array<uint16_t, 6> makers{0x04A9, 0x04B0, 0x04CB, 0x04DA, 0x054C, 0x25FB};

    const auto image = std::ranges::find(interfaces, stillImage, &UsbInterface::interfaceClass);
    if (image != interfaces.end()) return endpointsOf(*image);
    // The test for an empty list must come before front() below.
    if (interfaces.empty() || std::ranges::find(makers, vendorId) == makers.end()) return {};
    // These makers sell printers, too, and some of them scan over the first interface.
    if (interfaces.front().interfaceClass != ownClass) return {};
    if (std::ranges::find(interfaces, printer, &UsbInterface::interfaceClass) != interfaces.end()) return {};
    return endpointsOf(interfaces.front());
}
