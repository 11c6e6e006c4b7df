#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// The containers in which PTP commands, data, responses and events travel over USB: a 12-byte header (length, type,
// code, transaction id) and the content, all little-endian.

using PtpBytes = std::vector<uint8_t>;
using PtpView = std::span<const uint8_t>;

// Both want the value to lie wholly inside the bytes.
uint16_t ptpRead16(PtpView bytes, size_t offset);
uint32_t ptpRead32(PtpView bytes, size_t offset);
void ptpAppend16(PtpBytes &bytes, uint16_t value);
void ptpAppend32(PtpBytes &bytes, uint32_t value);

struct PtpContainer {
    enum Type : uint16_t { Command = 1, Data = 2, Response = 3, Event = 4 };
    static constexpr size_t headerSize = 12;

    uint32_t length = 0;
    uint16_t type = 0;
    uint16_t code = 0;
    uint32_t transactionId = 0;

    // Of fewer than 12 bytes: their number as the length, and zeros.
    static PtpContainer parse(PtpView bytes);
};

PtpBytes ptpCommand(uint16_t operation, uint32_t transactionId, std::span<const uint32_t> parameters = {});
PtpBytes ptpDataHeader(uint16_t operation, uint32_t transactionId, size_t contentSize);

// The 32-bit parameters behind the header of a command, response or event. On a network that has another size.
std::vector<uint32_t> ptpParameters(PtpView packet, size_t headerSize = PtpContainer::headerSize);

namespace PtpCode {
constexpr uint16_t Ok = 0x2001;
constexpr uint16_t GeneralError = 0x2002;
constexpr uint16_t SessionNotOpen = 0x2003;
constexpr uint16_t OperationNotSupported = 0x2005;
constexpr uint16_t DeviceBusy = 0x2019;
constexpr uint16_t SessionAlreadyOpen = 0x201E;
} // namespace PtpCode
