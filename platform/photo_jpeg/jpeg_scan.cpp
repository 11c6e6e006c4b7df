/*
 * Reads the header of a sequential Huffman-coded JPEG into what is needed to step through its
 * scan: the order of blocks in an MCU and tables that give a code's length at one look. The
 * segments are handled in file order, and the scan's header comes last because read_scan() needs
 * the frame's components and the tables. Blocks point into tables that the layout owns, so they
 * hold as long as the layout lives. On the way a short header for the pieces is collected, in
 * which header_for() later sets the height.
 */
#include "platform/photo_jpeg/jpeg_scan.h"

#include <algorithm>

namespace photo_jpeg {

std::unique_ptr<const ScanLayout> ScanLayout::read(ByteView jpeg) {
    auto layout = std::make_unique<ScanLayout>();
    layout->header = {0xFF, 0xD8};
    for (const Segment &segment : header_segments(jpeg)) {
        const bool application = segment.marker >= 0xE0 && segment.marker <= 0xEF;
        const bool tells_color = segment.marker == 0xE0 || segment.marker == 0xEE; // JFIF, Adobe
        if ((application && !tells_color) || segment.marker == 0xFE) continue;
        if (is_frame_header(segment.marker)) {
            // Frame types from C2 on, progressive ones among them, code their scans differently
            // from what the tables here describe.
            if (segment.marker > 0xC1 || !layout->read_frame(segment.body)) return {};
            // Must be taken before the segment is appended: the height stands behind marker,
            // length and precision, which are 2 + 2 + 1 bytes.
            layout->height_position_ = layout->header.size() + 5;
        } else if (segment.marker == 0xC4) {
            if (!layout->read_tables(segment.body)) return {};
        } else if (segment.marker == restart_interval) {
            if (segment.body.size() < 2) return {};
            layout->interval = read_big16(segment.body.data());
        }
        layout->header.insert(layout->header.end(), segment.whole.begin(), segment.whole.end());
        if (segment.marker != start_of_scan) continue;
        if (!layout->read_scan(segment.body)) return {};
        layout->scan_start = segment.start + segment.whole.size();
        return layout;
    }
    return {};
}

Bytes ScanLayout::header_for(int height) const {
    Bytes result = header;
    // High byte first: a height of 1000 becomes 03 E8.
    result[height_position_] = uint8_t(height >> 8);
    result[height_position_ + 1] = uint8_t(height);
    return result;
}

bool ScanLayout::read_frame(ByteView body) {
    // Refuses a second frame too, since its components would be added to those of the first.
    if (body.size() < 6 || body[0] != 8 || !components_.empty()) return false;
    height_ = read_big16(&body[1]);
    width_ = read_big16(&body[3]);
    const size_t count = body[5];
    if ((count != 1 && count != 3) || body.size() < 6 + 3 * count) return false;
    for (size_t i = 0; i < count; ++i) {
        const uint8_t *entry = &body[6 + 3 * i];
        components_.push_back({entry[0], entry[1] >> 4, entry[1] & 15});
        const Component &component = components_.back();
        if (component.across < 1 || component.across > 4 || component.down < 1 || component.down > 4) return false;
    }
    return width_ > 0 && height_ > 0;
}

bool ScanLayout::read_tables(ByteView body) {
    // A segment may hold several tables in a row. Each has a byte for class and slot, 16 counts of
    // codes by length, and then the symbols.
    while (body.size() >= 17) {
        const bool is_ac = body[0] >> 4 == 1;
        const size_t slot = body[0] & 15;
        if (body[0] >> 4 > 1 || slot > 3) return false;
        auto table = std::make_unique<Table>();
        table->all.resize(1 << 16);
        size_t symbol = 17;
        unsigned code = 0;
        // The codes aren't stored but follow from the counts: each is the one before plus 1, with
        // a zero appended when the length grows.
        for (int length = 1; length <= 16; ++length, code <<= 1) {
            for (int i = 0; i < body[size_t(length)]; ++i, ++symbol, ++code) {
                // Stops when symbols are missing or when the counts ask for more codes than the
                // length allows, which would fill beyond the end of the table.
                if (symbol >= body.size() || code >= 1u << length) return false;
                const int value = body[symbol], bits = value & 15;
                if (!is_ac && value > 11) return false;
                // After the code come the value's bits. The end of block advances past all 64 coefficients.
                const int advance = value == 0 ? 64 : (value >> 4) + 1;
                // An AC symbol of 0x23 with a code of 4 bits gives a length of 4 + 3 = 7 and an
                // advance of 3, two zeros and the coefficient itself.
                const Code entry{uint8_t(length + bits), uint8_t(is_ac ? advance : bits)};
                // Fills all patterns that begin with the code: 101 takes the 8192 entries from
                // 40960 on, and in `quick` the 256 from 1280 on.
                std::fill_n(table->all.begin() + (code << (16 - length)), 1 << (16 - length), entry);
                if (length <= Table::short_bits) {
                    const int free_bits = Table::short_bits - length;
                    std::fill_n(table->quick.begin() + (code << free_bits), 1 << free_bits, entry);
                }
                if (is_ac) continue;
                table->dc_code[size_t(bits)] = uint16_t(code);
                table->dc_length[size_t(bits)] = uint8_t(length);
            }
        }
        // Needs `all` complete, as it looks up code after code there.
        if (is_ac) find_runs(*table);
        (is_ac ? ac_ : dc_)[slot] = std::move(table);
        // By now `symbol` is the size of this table, 29 bytes with 12 symbols.
        body = body.subspan(symbol);
    }
    return body.empty();
}

void ScanLayout::find_runs(Table &table) {
    for (size_t bits = 0; bits < table.runs.size(); ++bits) {
        Code &run = table.runs[bits];
        // The end of a block counts 64 and so ends the run. Otherwise the bits behind it, which
        // belong to the next block's DC code, would be read with the AC table.
        while (run.value < Table::longest_run) {
            // Shifts out the codes already taken and fills up with zeros from below. A code found
            // with the help of such zeros is too long for `run_bits` and is dropped by the next
            // check. Codes of 5, 4 and 6 bits thus give a run of 9 bits.
            const Code next = table.all[uint16_t(bits << (16 - Table::run_bits + run.length))];
            if (next.length == 0 || run.length + next.length > Table::run_bits) break;
            run.length = uint8_t(run.length + next.length);
            run.value = uint8_t(run.value + next.value);
        }
    }
}

bool ScanLayout::read_scan(ByteView body) {
    const size_t count = components_.size();
    if (count == 0 || body.size() != 4 + 2 * count || body[0] != count) return false;
    // Demands all coefficients from 0 to 63 at full precision in this one scan.
    if (body[1 + 2 * count] != 0 || body[2 + 2 * count] != 63 || body[3 + 2 * count] != 0) return false;
    int across = 1, down = 1;
    for (size_t i = 0; i < count; ++i) {
        Component component = components_[i];
        const size_t dc = body[2 + 2 * i] >> 4, ac = body[2 + 2 * i] & 15;
        if (component.id != body[1 + 2 * i] || dc > 3 || ac > 3 || !dc_[dc] || !ac_[ac]) return false;
        if (count == 1) component.across = component.down = 1; // alone, each block is an MCU
        for (int block = 0; block < component.across * component.down; ++block) {
            blocks.push_back({uint8_t(i), dc_[dc].get(), ac_[ac].get(), block == 0});
        }
        across = std::max(across, component.across);
        down = std::max(down, component.down);
    }
    for (const Component &component : components_) {
        const bool shares = count > 1 && component.down < down;
        shares_color_rows |= shares;
        // With brightness at 2x2 and colour at 1x1, only the first flag is set. Colour at 2x1
        // would set both, as it has full width but half the height.
        shares_when_scaled |= shares && component.across == across;
    }
    mcu_height = 8 * down;
    // Rounds up, since an MCU that is partly outside the picture is coded in full: 4001 pixels at
    // 16 an MCU make 251.
    mcus_a_row = (width_ + 8 * across - 1) / (8 * across);
    mcu_rows = (height_ + mcu_height - 1) / mcu_height;
    return true;
}

} // namespace photo_jpeg
