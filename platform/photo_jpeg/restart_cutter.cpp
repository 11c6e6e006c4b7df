/*
 * Splits a JPEG scan at its restart markers into stretches that decode independently, as each
 * marker resets the DC sums and byte alignment. read() checks the layout and collects the
 * stretches; piece() puts a header before one of them and an end marker behind it. The stretches
 * are views, so the bytes given to read() must outlive the cutter.
 */
#include "platform/photo_jpeg/restart_cutter.h"

#include <cstring>

namespace photo_jpeg {

std::unique_ptr<const RestartCutter> RestartCutter::read(ByteView jpeg) {
    auto cutter = std::make_unique<RestartCutter>();
    cutter->layout_ = ScanLayout::read(jpeg);
    if (!cutter->layout_) return {};
    const ScanLayout &layout = *cutter->layout_;
    if (layout.interval == 0 || layout.interval % layout.mcus_a_row != 0 || layout.shares_color_rows) return {};

    size_t start = layout.scan_start;
    for (size_t at = start; at + 1 < jpeg.size(); at += 2) {
        const void *const found = std::memchr(&jpeg[at], 0xFF, jpeg.size() - 1 - at);
        if (!found) break;
        at = size_t(static_cast<const uint8_t *>(found) - jpeg.data());
        const uint8_t marker = jpeg[at + 1];
        if (marker == 0) continue; // an ordinary FF
        cutter->stretches_.push_back(jpeg.subspan(start, at - start));
        start = at + 2;
        // The markers run from D0 to D7 and start over: behind the ninth stretch, (9 - 1) % 8 asks
        // for D0 again.
        if (marker != 0xD0 + (cutter->stretches_.size() - 1) % 8) break; // the end, or damage
    }
    // Rounded up for a shorter last piece: 25 MCU rows at 2 a piece make 13.
    const int rows = layout.interval / layout.mcus_a_row, expected = (layout.mcu_rows + rows - 1) / rows;
    if (cutter->pieces() != expected) return {};
    return cutter;
}

Bytes RestartCutter::piece(int i, int height) const {
    Bytes jpeg = layout_->header_for(height);
    const ByteView data = stretches_[size_t(i)];
    jpeg.reserve(jpeg.size() + data.size() + 2);
    jpeg.insert(jpeg.end(), data.begin(), data.end());
    jpeg.insert(jpeg.end(), {0xFF, 0xD9});
    return jpeg;
}

} // namespace photo_jpeg
