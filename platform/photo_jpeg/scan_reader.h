#pragma once

#include "platform/photo_jpeg/jpeg_scan.h"

#include <bit>
#include <cstring>

// Reading the codes of a scan from any bit on. Its zeros after FF are taken out, and spare bytes follow its end.
namespace photo_jpeg {

constexpr size_t spare_bytes = 256; // a damaged block can be longer than 200 bytes; only its start is checked

// The next 57 bits or more, at the top.
inline uint64_t read_bits(const uint8_t *scan, uint64_t bit) {
    uint64_t word;
    std::memcpy(&word, scan + bit / 8, 8);
    if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
    return word << (bit & 7);
}

inline ScanLayout::Code look_up(const ScanLayout::Table &table, uint64_t bits) {
    const ScanLayout::Code code = table.quick[bits >> (64 - ScanLayout::Table::short_bits)];
    return code.length ? code : table.all[bits >> 48];
}

// The signed value that follows a DC code.
inline int dc_value(uint64_t bits, const ScanLayout::Code &code) {
    if (code.value == 0) return 0;
    const int value = int(bits << (code.length - code.value) >> (64 - code.value));
    return value >> (code.value - 1) ? value : value - (1 << code.value) + 1;
}

// Moves past the AC codes of one block. False where no code begins.
inline bool skip_ac(const ScanLayout::Table &table, const uint8_t *scan, uint64_t &bit) {
    uint64_t bits = read_bits(scan, bit);
    int used = 0;
    for (int coefficient = 1; coefficient < 64;) {
        // A run may end the block, but must not reach into the next one.
        ScanLayout::Code code{};
        if (coefficient <= 64 - ScanLayout::Table::longest_run)
            code = table.runs[bits << used >> (64 - ScanLayout::Table::run_bits)];
        if (code.length == 0) code = look_up(table, bits << used);
        if (code.length == 0) return false;
        used += code.length;
        coefficient += code.value;
        if (used > 31) { // the next code may take 26
            bit += uint64_t(used);
            bits = read_bits(scan, bit);
            used = 0;
        }
    }
    bit += uint64_t(used);
    return true;
}

} // namespace photo_jpeg
