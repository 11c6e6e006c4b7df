/*
 * Builds and takes apart the little-endian containers that PTP uses over USB. Commands and data
 * headers share one header builder on top of the append functions, and parsing rests on the read
 * functions, which check no bounds themselves.
 */
#include "platform/ptp_usb/ptp_container.h"

#include <algorithm>

// The lower byte comes first: 0x34 0x12 reads as 0x1234.
uint16_t ptpRead16(PtpView bytes, size_t offset) { return uint16_t(bytes[offset] | bytes[offset + 1] << 8); }

uint32_t ptpRead32(PtpView bytes, size_t offset) {
    return ptpRead16(bytes, offset) | uint32_t(ptpRead16(bytes, offset + 2)) << 16;
}

void ptpAppend16(PtpBytes &bytes, uint16_t value) {
    bytes.push_back(uint8_t(value));
    bytes.push_back(uint8_t(value >> 8));
}

void ptpAppend32(PtpBytes &bytes, uint32_t value) {
    ptpAppend16(bytes, uint16_t(value));
    ptpAppend16(bytes, uint16_t(value >> 16));
}

PtpContainer PtpContainer::parse(PtpView bytes) {
    if (bytes.size() < headerSize) return {.length = uint32_t(bytes.size())};
    return {ptpRead32(bytes, 0), ptpRead16(bytes, 4), ptpRead16(bytes, 6), ptpRead32(bytes, 8)};
}

static PtpBytes header(uint16_t type, uint16_t code, uint32_t transactionId, size_t contentSize) {
    PtpBytes bytes;
    // The length counts the header too: a command with two parameters announces 12 + 8 = 20 bytes.
    ptpAppend32(bytes, uint32_t(PtpContainer::headerSize + contentSize));
    ptpAppend16(bytes, type);
    ptpAppend16(bytes, code);
    ptpAppend32(bytes, transactionId);
    return bytes;
}

PtpBytes ptpCommand(uint16_t operation, uint32_t transactionId, std::span<const uint32_t> parameters) {
    PtpBytes bytes = header(PtpContainer::Command, operation, transactionId, parameters.size() * 4);
    for (const uint32_t parameter : parameters)
        ptpAppend32(bytes, parameter);
    return bytes;
}

PtpBytes ptpDataHeader(uint16_t operation, uint32_t transactionId, size_t contentSize) {
    // Announces the length of content that the caller must append itself.
    return header(PtpContainer::Data, operation, transactionId, contentSize);
}

std::vector<uint32_t> ptpParameters(PtpView packet, size_t headerSize) {
    std::vector<uint32_t> parameters;
    // A remainder of fewer than four bytes is dropped: 22 bytes with a 12-byte header give the
    // parameters at 12 and 16. Adding to the offset, not subtracting from the size, keeps packets
    // shorter than the header from wrapping around.
    for (size_t offset = headerSize; offset + 4 <= packet.size(); offset += 4)
        parameters.push_back(ptpRead32(packet, offset));
    return parameters;
}
