/*
 * Turns a description into the bytes a USB device would report: descriptors() builds the device
 * and configuration descriptors, and text() the strings to which they point. Numbers of two bytes
 * have the low byte first.
 */
#include "platform/played_usb/usb_description.h"

namespace {

using Bytes = std::vector<uint8_t>;

void append(Bytes &bytes, const Bytes &more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
uint8_t low(size_t value) { return uint8_t(value & 0xFF); }
uint8_t high(size_t value) { return uint8_t(value >> 8 & 0xFF); }

} // namespace

Bytes UsbDescription::descriptors() const {
    // Built first because the configuration in front of them states the total length: one
    // interface with two endpoints gives 9 + 9 + 2 * 7 = 32.
    Bytes settings;
    for (size_t number = 0; number < interfaces.size(); ++number) {
        const Interface &setting = interfaces[number];
        append(settings, {9, 4, uint8_t(number), 0, uint8_t(setting.endpoints.size()), setting.deviceClass,
                          setting.subclass, setting.protocol, 0});
        for (const Endpoint &endpoint : setting.endpoints)
            append(settings, {7, 5, endpoint.address, endpoint.kind, low(endpoint.packetSize),
                              high(endpoint.packetSize), uint8_t(endpoint.kind == Endpoint::Interrupt ? 10 : 0)});
    }
    Bytes all{18, 1, 0, 2, 0, 0, 0, 64, low(vendor), high(vendor), low(product), high(product), 0, 1, 1, 2, 3, 1};
    // Bytes 14 to 16 hold the string numbers 1 to 3, in the order that text() uses. An empty text
    // gets 0, which means that there is no string.
    for (const auto &[place, text] : {std::pair{14, &maker}, {15, &model}, {16, &serial}})
        if (text->empty()) all[size_t(place)] = 0;
    const size_t length = 9 + settings.size();
    append(all, {9, 2, low(length), high(length), uint8_t(interfaces.size()), 1, 0, 0xC0, 1});
    append(all, settings);
    return all;
}

size_t UsbDescription::packetSize(uint8_t endpoint) const {
    for (const Interface &setting : interfaces)
        for (const Endpoint &known : setting.endpoints)
            if (known.address == endpoint) return known.packetSize;
    // An endpoint that is not described still gets a size, so cutting bytes into packets moves
    // forward.
    return 512;
}

Bytes UsbDescription::text(uint8_t index) const {
    if (index == 0) return {4, 3, 0x09, 0x04}; // English
    const std::string *texts[] = {&maker, &model, &serial};
    if (index > std::size(texts) || texts[index - 1]->empty()) return {};
    // Two bytes of head and two for each letter: DS6A takes 10. Letters are widened with a zero
    // byte, which suits ASCII.
    Bytes bytes{uint8_t(2 + 2 * texts[index - 1]->size()), 3};
    for (const char letter : *texts[index - 1])
        append(bytes, {uint8_t(letter), 0});
    return bytes;
}

UsbDescription::Interface stillImageInterface() {
    // A picture endpoint, a command endpoint and one for events, whose packets hold 8 bytes: 20
    // bytes sent there become 8, 8 and 4.
    return {6, 1, 1, {{0x81}, {0x02}, {0x83, UsbDescription::Endpoint::Interrupt, 8}}};
}
