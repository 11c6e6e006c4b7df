#pragma once

#include "platform/ptp_usb/ptp_container.h"

#include <stdexcept>
#include <string>

// Reads the data sets of PTP, one value after another. A camera may say anything, so whatever lies behind the end
// throws.
class PtpDataReader {
public:
    struct TooShort : std::runtime_error {
        TooShort() : std::runtime_error("PTP data set is too short") {}
    };

    explicit PtpDataReader(PtpView bytes) : rest_(bytes) {}

    uint64_t readNumber(size_t size); // of up to 8 bytes
    uint8_t read8() { return uint8_t(readNumber(1)); }
    uint16_t read16() { return uint16_t(readNumber(2)); }
    uint32_t read32() { return uint32_t(readNumber(4)); }
    std::vector<uint32_t> readList(size_t valueSize); // a 32-bit count and that many values
    std::string readText();                           // what isn't ASCII becomes a question mark
    PtpView readBytes(size_t size);
    size_t left() const { return rest_.size(); }

private:
    PtpView rest_;
};

// An event as the camera told it, on whatever road.
struct PtpEvent {
    uint16_t code = 0;
    std::vector<uint32_t> parameters = {};

    static PtpEvent parse(PtpView container);
    uint32_t parameter(size_t index) const { return index < parameters.size() ? parameters[index] : 0; }
    bool operator==(const PtpEvent &) const = default;
};

// The numbers with which PTP tells a value's type.
namespace PtpType {
constexpr uint16_t Uint8 = 2, Uint16 = 4, Uint32 = 6;
size_t size(uint16_t type); // 4 for what is no number
PtpBytes encode(uint16_t type, int64_t value);
} // namespace PtpType

// What a camera tells of one of its settings.
struct PtpPropDesc {
    uint16_t dataType = 0;
    bool isWritable = false;
    uint64_t current = 0;
    std::vector<uint64_t> values = {}; // to choose from, in the camera's order; empty: it names none

    // Throws when not even the type is told. Of a list that was cut short, what came before the cut.
    static PtpPropDesc parse(PtpView bytes);
    bool operator==(const PtpPropDesc &) const = default;
};

// What a camera tells of one of its files before it gives it. Of a data set that was cut short, what came before.
struct PtpObjectInfo {
    static constexpr uint16_t folder = 0x3001;

    uint16_t format = 0;
    uint32_t size = 0; // 0 or all bits: it doesn't know
    std::string fileName = {};

    static PtpObjectInfo parse(PtpView bytes);
    bool isJpeg() const;
};

// From its first byte on. Makers put headers of their own before a JPEG. Empty: there is none near the start.
PtpView jpegIn(PtpView bytes);
