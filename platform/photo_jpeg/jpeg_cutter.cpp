#include "platform/photo_jpeg/jpeg_cutter.h"

#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace photo_jpeg {
namespace {

constexpr size_t spare_bytes = 256; // a damaged block can be longer than 200 bytes; only its start is checked
constexpr int parts = 24;

using Dc = std::array<int16_t, 3>; // sums wrap around, so differences stay exact whatever they began from

// The next 57 bits or more, at the top.
uint64_t read_bits(const uint8_t *scan, uint64_t bit) {
    uint64_t word;
    std::memcpy(&word, scan + bit / 8, 8);
    if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
    return word << (bit & 7);
}

ScanLayout::Code look_up(const ScanLayout::Table &table, uint64_t bits) {
    const ScanLayout::Code code = table.quick[bits >> (64 - ScanLayout::Table::short_bits)];
    return code.length ? code : table.all[bits >> 48];
}

// The signed value that follows a DC code.
int dc_value(uint64_t bits, const ScanLayout::Code &code) {
    if (code.value == 0) return 0;
    const int value = int(bits << (code.length - code.value) >> (64 - code.value));
    return value >> (code.value - 1) ? value : value - (1 << code.value) + 1;
}

// Moves past the AC codes of one block. False where no code begins.
bool skip_ac(const ScanLayout::Table &table, const uint8_t *scan, uint64_t &bit) {
    uint64_t bits = read_bits(scan, bit);
    int used = 0;
    for (int coefficient = 1; coefficient < 64;) {
        const ScanLayout::Code code = look_up(table, bits << used);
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

// Walks from MCU to MCU.
struct Walker {
    const ScanLayout &layout;
    const uint8_t *scan;
    uint64_t end;
    uint64_t bit = 0;
    Dc dc{};

    bool next() {
        for (const ScanLayout::Block &block : layout.blocks) {
            if (bit >= end) return false;
            const uint64_t bits = read_bits(scan, bit);
            const ScanLayout::Code code = look_up(*block.dc, bits);
            if (code.length == 0) return false;
            dc[block.component] = int16_t(dc[block.component] + dc_value(bits, code));
            bit += code.length;
            if (!skip_ac(*block.ac, scan, bit)) return false;
        }
        return bit <= end;
    }
};

struct Mcu {
    uint32_t bit; // photos have less than 2^32 bits, see read()
    Dc dc;
};

// The MCUs that one thread saw, from its place in the scan on.
struct Part {
    KeptVector<Mcu> mcus;
    KeptVector<Mcu> beyond; // the same, past the beginning of the next part, until both agree
    size_t agreed = 0;      // from where on this part is true
    Dc dc_of_agreed{};      // as the part before counts
    Walker walker;
};

void append_bytes(KeptVector<uint8_t> &to, ByteView from) { to.insert(to.end(), from.begin(), from.end()); }

// A stretch of the scan without the zeros that stand after each FF.
struct Stretch {
    KeptVector<uint8_t> bytes;
    bool ended = false; // a marker follows
};

Stretch unstuffed(ByteView data, size_t begin, size_t end) {
    Stretch stretch;
    stretch.bytes.reserve(end - begin);
    size_t at = begin;
    if (at > 0 && data[at - 1] == 0xFF) ++at; // what this byte means is known to the stretch before
    while (at < end) {
        const auto *const found = static_cast<const uint8_t *>(std::memchr(&data[at], 0xFF, end - at));
        const size_t next = found ? size_t(found - data.data()) + 1 : end;
        stretch.ended = found && (next == data.size() || data[next] != 0);
        append_bytes(stretch.bytes, data.subspan(at, next - at - stretch.ended));
        if (stretch.ended) break;
        at = next + (found != nullptr);
    }
    return stretch;
}

// All stretches up to the end of the scan, and some spare bytes.
KeptVector<uint8_t> unstuffed(ByteView data) {
    std::vector<Stretch> stretches(parts);
    parallel_parts(parts, [&](int i, int) {
        stretches[size_t(i)] = unstuffed(data, data.size() * size_t(i) / parts, data.size() * size_t(i + 1) / parts);
    });
    std::vector<size_t> starts{0};
    for (const Stretch &stretch : stretches) {
        starts.push_back(starts.back() + stretch.bytes.size());
        if (stretch.ended) break;
    }
    KeptVector<uint8_t> scan(starts.back() + spare_bytes);
    parallel_parts(int(starts.size()) - 1, [&](int i, int) {
        const KeptVector<uint8_t> &bytes = stretches[size_t(i)].bytes;
        std::copy(bytes.begin(), bytes.end(), scan.begin() + ptrdiff_t(starts[size_t(i)]));
    });
    std::fill(scan.end() - spare_bytes, scan.end(), uint8_t(0));
    return scan;
}

// Writes codes of any length and stuffs a zero after each FF. There must be room for twice as much.
class BitWriter {
public:
    explicit BitWriter(uint8_t *to) : to_(to) {}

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

} // namespace

std::unique_ptr<const JpegCutter> JpegCutter::read(ByteView jpeg) {
    auto cutter = std::make_unique<JpegCutter>();
    cutter->layout_ = ScanLayout::read(jpeg);
    if (!cutter->layout_ || cutter->layout_->interval != 0 || jpeg.size() >= 1u << 29) return {};
    cutter->scan_ = unstuffed(jpeg.subspan(cutter->layout_->scan_start));
    cutter->bits_ = uint64_t(cutter->scan_.size() - spare_bytes) * 8;
    if (!cutter->find_rows()) return {};
    return cutter;
}

bool JpegCutter::find_rows() {
    std::vector<Part> found;
    for (int i = 0; i < parts; ++i)
        found.push_back({{}, {}, 0, {}, Walker{*layout_, scan_.data(), bits_}});
    const auto begin_of = [&](int i) { return bits_ * uint64_t(i) / parts; };
    parallel_parts(parts, [&](int i, int) {
        Part &part = found[size_t(i)];
        Walker &walker = part.walker;
        walker.bit = begin_of(i);
        part.mcus.reserve(size_t(layout_->mcus_a_row) * size_t(layout_->mcu_rows) / parts * 5 / 4 + 64);
        while (walker.bit < begin_of(i + 1)) {
            const Mcu here{uint32_t(walker.bit), walker.dc};
            if (walker.next()) {
                part.mcus.push_back(here);
                continue;
            }
            walker.bit = here.bit;
            const bool at_end = here.bit + 8 > bits_; // only the bits that fill the last byte are left
            if (at_end || i == 0) return;
            part.mcus.clear(); // it had not yet fallen into step
            ++walker.bit;
        }
    });
    parallel_parts(parts - 1, [&](int i, int) {
        Part &part = found[size_t(i)], &next = found[size_t(i) + 1];
        Walker &walker = part.walker;
        for (size_t at = 0; at < next.mcus.size();) {
            if (next.mcus[at].bit < walker.bit) {
                ++at;
            } else if (next.mcus[at].bit == walker.bit) {
                next.agreed = at;
                next.dc_of_agreed = walker.dc;
                return;
            } else {
                part.beyond.push_back({uint32_t(walker.bit), walker.dc});
                if (!walker.next()) break;
            }
        }
        next.agreed = next.mcus.size(); // never
    });

    // Walk through all true MCUs and pick the first of each row.
    const size_t wanted = size_t(layout_->mcu_rows), a_row = size_t(layout_->mcus_a_row);
    size_t passed = 0;
    Dc base{};
    const auto pick = [&](const KeptVector<Mcu> &mcus, size_t first) {
        const size_t count = mcus.size() - first;
        while (row_starts_.size() < wanted && row_starts_.size() * a_row < passed + count) {
            const Mcu &mcu = mcus[first + row_starts_.size() * a_row - passed];
            RowStart start{mcu.bit, mcu.dc};
            for (size_t c = 0; c < 3; ++c)
                start.dc[c] = int16_t(start.dc[c] + base[c]);
            row_starts_.push_back(start);
        }
        passed += count;
    };
    for (const Part &part : found) {
        if (part.agreed >= part.mcus.size()) return false;
        for (size_t c = 0; c < 3; ++c) {
            base[c] = int16_t(base[c] + part.dc_of_agreed[c] - part.mcus[part.agreed].dc[c]);
        }
        pick(part.mcus, part.agreed);
        pick(part.beyond, 0);
    }
    bits_ = found.back().walker.bit;
    return passed >= wanted * a_row;
}

KeptVector<uint8_t> JpegCutter::piece(int first_row, int last_row, int height) const {
    const Bytes header = layout_->header_for(height);
    const RowStart &start = row_starts_[size_t(first_row)];
    const uint64_t end = last_row < rows() ? row_starts_[size_t(last_row)].bit : bits_;
    KeptVector<uint8_t> jpeg(header.size() + size_t(end - start.bit) / 4 + 1024);
    BitWriter writer(std::copy(header.begin(), header.end(), jpeg.data()));

    // The first block of each component builds on nothing here, so its colour is written out in full.
    uint64_t bit = start.bit;
    for (const ScanLayout::Block &block : layout_->blocks) {
        const uint64_t block_start = bit, bits = read_bits(scan_.data(), bit);
        const ScanLayout::Code code = look_up(*block.dc, bits);
        bit += code.length;
        if (block.first) {
            const int value = start.dc[block.component] + dc_value(bits, code);
            const int length = std::bit_width(unsigned(std::abs(value)));
            if (length > 11 || block.dc->dc_length[size_t(length)] == 0) return {};
            writer.write(block.dc->dc_code[size_t(length)], block.dc->dc_length[size_t(length)]);
            if (length > 0) writer.write(unsigned(value < 0 ? value + (1 << length) - 1 : value), length);
        } else {
            writer.copy(scan_.data(), block_start, bit);
        }
        const uint64_t ac_start = bit;
        if (!skip_ac(*block.ac, scan_.data(), bit)) return {};
        writer.copy(scan_.data(), ac_start, bit);
    }
    writer.copy(scan_.data(), bit, std::max(bit, end));
    jpeg.resize(size_t(writer.finish() - jpeg.data()));
    return jpeg;
}

} // namespace photo_jpeg
