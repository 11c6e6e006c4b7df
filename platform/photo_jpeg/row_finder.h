#pragma once

#include "platform/photo_jpeg/scan_reader.h"

namespace photo_jpeg {

// What the first block of each component builds on. Sums may wrap around: their differences stay exact.
using Dc = std::array<int16_t, 3>;

// Where an MCU begins. Photos have less than 2^32 bits.
struct McuStart {
    uint32_t bit;
    Dc dc;
};

struct McuRows {
    std::vector<McuStart> starts; // fewer than the photo's rows when it is damaged
    uint64_t end = 0;             // of the last one, in bits
};

// Only the codes' lengths are needed for this: threads begin anywhere in the scan, and fall into step with the true
// codes after a while by themselves.
McuRows find_mcu_rows(const ScanLayout &layout, const uint8_t *scan, uint64_t bits);

} // namespace photo_jpeg
