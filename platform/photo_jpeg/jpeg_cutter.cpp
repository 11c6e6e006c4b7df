/*
 * Prepares a photo's scan once and then writes any range of its MCU rows as a JPEG of its own.
 * read() goes in a fixed order: the layout tells where the scan begins, unstuffed() makes it a
 * plain bit string on several threads, and find_mcu_rows() needs both to note each row's first bit
 * and colours. piece() changes no member. It rewrites the first MCU and copies the remaining bits
 * as they are.
 */
#include "platform/photo_jpeg/jpeg_cutter.h"

#include "platform/photo_jpeg/scan_writer.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>

namespace photo_jpeg {
namespace {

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
    // An FF just before `begin` was already judged by the earlier stretch, which looks one byte
    // past its own end. Without this step a zero that falls on the border would stay in the scan.
    if (at > 0 && data[at - 1] == 0xFF) ++at; // what this byte means is known to the stretch before
    while (at < end) {
        const auto *const found = static_cast<const uint8_t *>(std::memchr(&data[at], 0xFF, end - at));
        const size_t next = found ? size_t(found - data.data()) + 1 : end;
        stretch.ended = found && (next == data.size() || data[next] != 0);
        // Takes the FF along unless a marker follows it. For 12 FF 00 34, `next` is 2, so 12 FF is
        // appended and `at` becomes 3, behind the zero.
        append_bytes(stretch.bytes, data.subspan(at, next - at - stretch.ended));
        if (stretch.ended) break;
        at = next + (found != nullptr);
    }
    return stretch;
}

// All stretches up to the end of the scan, and some spare bytes.
KeptVector<uint8_t> unstuffed(ByteView data) {
    constexpr int parts = 24;
    std::vector<Stretch> stretches(parts);
    parallel_parts(parts, [&](int i, int) {
        stretches[size_t(i)] = unstuffed(data, data.size() * size_t(i) / parts, data.size() * size_t(i + 1) / parts);
    });
    std::vector<size_t> starts{0};
    for (const Stretch &stretch : stretches) {
        starts.push_back(starts.back() + stretch.bytes.size());
        // Later stretches hold what stands behind the marker, so they are left out although they
        // were unstuffed too.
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

} // namespace

std::unique_ptr<const JpegCutter> JpegCutter::read(ByteView jpeg) {
    auto cutter = std::make_unique<JpegCutter>();
    cutter->layout_ = ScanLayout::read(jpeg);
    // Below 2^29 bytes, the count of bits stays below 2^32.
    if (!cutter->layout_ || cutter->layout_->interval != 0 || jpeg.size() >= 1u << 29) return {};
    cutter->scan_ = unstuffed(jpeg.subspan(cutter->layout_->scan_start));
    const uint64_t bits = uint64_t(cutter->scan_.size() - spare_bytes) * 8;
    cutter->mcu_rows_ = find_mcu_rows(*cutter->layout_, cutter->scan_.data(), bits);
    if (cutter->mcu_rows_.starts.empty()) return {};
    return cutter;
}

KeptVector<uint8_t> JpegCutter::piece(int first_row, int last_row, int height) const {
    const Bytes header = layout_->header_for(height);
    const McuStart &start = mcu_rows_.starts[size_t(first_row)];
    const uint64_t end = last_row < rows() ? mcu_rows_.starts[size_t(last_row)].bit : mcu_rows_.end;
    // A quarter byte per bit is twice the plain size, enough even if each byte were FF and needed
    // a zero behind it.
    KeptVector<uint8_t> jpeg(header.size() + size_t(end - start.bit) / 4 + 1024);
    ScanWriter writer(std::copy(header.begin(), header.end(), jpeg.data()));

    // The first block of each component builds on nothing here, so its colour is written out in full.
    uint64_t bit = start.bit;
    for (const ScanLayout::Block &block : layout_->blocks) {
        const uint64_t block_start = bit, bits = read_bits(scan_.data(), bit);
        const ScanLayout::Code code = look_up(*block.dc, bits);
        bit += code.length;
        if (block.first) {
            // A decoder starts each piece with a prediction of 0, so the difference must become
            // the whole value: 40 before and a difference of -3 give 37, written in 6 bits.
            // Negative values follow JPEG's rule: -5 has 3 bits and is written as -5 + 8 - 1 = 2.
            // Later blocks of the component build on this unchanged value, so their codes can be
            // copied.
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
    // From the second MCU on nothing changes. The maximum keeps the range from running backwards
    // when the first MCU reaches past `end`.
    writer.copy(scan_.data(), bit, std::max(bit, end));
    jpeg.resize(size_t(writer.finish() - jpeg.data()));
    return jpeg;
}

} // namespace photo_jpeg
