#include "platform/photo_jpeg/row_finder.h"

#include "platform/worker_pool/worker_pool.h"

namespace photo_jpeg {
namespace {

constexpr int parts = 24;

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

// The MCUs that one thread saw, from its place in the scan on.
struct Part {
    Walker walker;
    KeptVector<McuStart> mcus = {};
    KeptVector<McuStart> beyond = {}; // the same, past the beginning of the next part, until both agree
    size_t agreed = 0;                // from where on this part is true
    Dc dc_of_agreed{};                // as the part before counts
};

void walk(Part &part, uint64_t begin, uint64_t end, bool is_first) {
    Walker &walker = part.walker;
    for (walker.bit = begin; walker.bit < end;) {
        const McuStart here{uint32_t(walker.bit), walker.dc};
        if (walker.next()) {
            part.mcus.push_back(here);
            continue;
        }
        walker.bit = here.bit;
        const bool at_end = here.bit + 8 > walker.end; // only the bits that fill the last byte are left
        if (at_end || is_first) return;
        part.mcus.clear(); // it had not yet fallen into step
        ++walker.bit;
    }
}

// Goes on behind the part's end until the next one has seen the same MCU.
void join(Part &part, Part &next) {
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
}

// Passes all true MCUs and keeps the first of each row.
class RowPicker {
public:
    RowPicker(size_t rows, size_t mcus_a_row) : rows_(rows), mcus_a_row_(mcus_a_row) {}

    void pass(const KeptVector<McuStart> &mcus, size_t first, const Dc &base) {
        const size_t count = mcus.size() - first;
        for (; starts.size() < rows_ && starts.size() * mcus_a_row_ < passed + count;) {
            McuStart start = mcus[first + starts.size() * mcus_a_row_ - passed];
            for (size_t c = 0; c < 3; ++c)
                start.dc[c] = int16_t(start.dc[c] + base[c]);
            starts.push_back(start);
        }
        passed += count;
    }

    std::vector<McuStart> starts;
    size_t passed = 0;

private:
    size_t rows_, mcus_a_row_;
};

} // namespace

McuRows find_mcu_rows(const ScanLayout &layout, const uint8_t *scan, uint64_t bits) {
    std::vector<Part> found;
    for (int i = 0; i < parts; ++i)
        found.push_back({Walker{layout, scan, bits}});
    parallel_parts(parts, [&](int i, int) {
        walk(found[size_t(i)], bits * uint64_t(i) / parts, bits * uint64_t(i + 1) / parts, i == 0);
    });
    parallel_parts(parts - 1, [&](int i, int) { join(found[size_t(i)], found[size_t(i) + 1]); });

    RowPicker picker(size_t(layout.mcu_rows), size_t(layout.mcus_a_row));
    Dc base{}; // what the part's sums began from
    for (const Part &part : found) {
        if (part.agreed >= part.mcus.size()) return {};
        for (size_t c = 0; c < 3; ++c) {
            base[c] = int16_t(base[c] + part.dc_of_agreed[c] - part.mcus[part.agreed].dc[c]);
        }
        picker.pass(part.mcus, part.agreed, base);
        picker.pass(part.beyond, 0, base);
    }
    if (picker.passed < size_t(layout.mcu_rows) * size_t(layout.mcus_a_row)) return {};
    return {std::move(picker.starts), found.back().walker.bit};
}

} // namespace photo_jpeg
