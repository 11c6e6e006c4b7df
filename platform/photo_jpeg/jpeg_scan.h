#pragma once

#include "platform/photo_jpeg/jpeg_markers.h"

#include <array>
#include <memory>

namespace photo_jpeg {

// What lies in one minimum coded unit (MCU), the tile that a scan is made of, and how to tell the length of its codes.
class ScanLayout {
public:
    // Nothing for scans that can't be cut: progressive, of several parts, or strange.
    static std::unique_ptr<const ScanLayout> read(ByteView jpeg);

    struct Code {
        uint8_t length = 0; // with the value's bits; 0 where no code begins like this
        uint8_t value = 0;  // DC: number of value bits; AC: by how many coefficients it advances
    };
    struct Table {
        static constexpr int short_bits = 11;
        std::array<Code, 1 << short_bits> quick{}; // for most codes
        std::vector<Code> all;                     // for 16 bits
        static constexpr int run_bits = 13, longest_run = 16;
        std::array<Code, 1 << run_bits> runs{}; // AC: all whole codes in these bits, as if they were one
        std::array<uint16_t, 16> dc_code{};     // how each number of value bits is written
        std::array<uint8_t, 16> dc_length{};    // 0 where the table has no code for it
    };
    struct Block {
        uint8_t component;
        const Table *dc, *ac;
        bool first; // of its component in the MCU
    };
    std::vector<Block> blocks;
    int mcu_height = 8, mcus_a_row = 0, mcu_rows = 0;
    int interval = 0;                // MCUs between restart markers; 0 when there are none
    bool shares_color_rows = false;  // colour is smoothed across MCU rows
    bool shares_when_scaled = false; // and also when the decoder scales the photo down
    size_t scan_start = 0;
    Bytes header; // of a piece, without the height

    // The header for a piece of this height.
    Bytes header_for(int height) const;

private:
    bool read_tables(ByteView body);
    static void find_runs(Table &table);
    bool read_frame(ByteView body);
    bool read_scan(ByteView body);

    struct Component {
        int id, across, down;
    };
    std::vector<Component> components_;
    std::array<std::unique_ptr<Table>, 4> dc_, ac_;
    int width_ = 0, height_ = 0;
    size_t height_position_ = 0;
};

} // namespace photo_jpeg
