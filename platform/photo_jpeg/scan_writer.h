#pragma once

#include "platform/photo_jpeg/scan_reader.h"

namespace photo_jpeg {

// Writes codes of any length and stuffs a zero after each FF. There must be room for twice as much.
class ScanWriter {
public:
    explicit ScanWriter(uint8_t *to) : to_(to) {}

    void write(uint32_t value, int length) {
        pending_ = pending_ << length | value;
        for (count_ += length; count_ >= 8; count_ -= 8)
            put(uint8_t(pending_ >> (count_ - 8)));
    }
    void copy(const uint8_t *scan, uint64_t from, uint64_t to) {
        for (; from < to && count_ != 0; ++from)
            write(uint32_t(read_bits(scan, from) >> 63), 1);
        for (; from + 56 <= to; from += 56) {
            const uint64_t bits = read_bits(scan, from) & ~uint64_t(0xFF), inverse = ~bits;
            const bool has_ff = (inverse - 0x0101010101010101) & ~inverse & 0x8080808080808080;
            if (has_ff) {
                for (int shift = 56; shift > 0; shift -= 8)
                    put(uint8_t(bits >> shift));
            } else {
                const uint64_t bytes = std::endian::native == std::endian::little ? __builtin_bswap64(bits) : bits;
                std::memcpy(to_, &bytes, 8);
                to_ += 7;
            }
        }
        for (; from < to; ++from)
            write(uint32_t(read_bits(scan, from) >> 63), 1);
    }
    // Fills the last byte, writes the end marker and returns the end.
    uint8_t *finish() {
        if (count_ > 0) write((1u << (8 - count_)) - 1, 8 - count_);
        *to_++ = 0xFF;
        *to_++ = 0xD9;
        return to_;
    }

private:
    void put(uint8_t byte) {
        *to_++ = byte;
        if (byte == 0xFF) *to_++ = 0;
    }

    uint8_t *to_;
    uint64_t pending_ = 0;
    int count_ = 0;
};

} // namespace photo_jpeg
