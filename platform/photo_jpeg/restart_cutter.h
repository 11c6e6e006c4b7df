#pragma once

#include "platform/photo_jpeg/jpeg_scan.h"

namespace photo_jpeg {

// Cuts photos at their restart markers, which those written by encode() have.
class RestartCutter {
public:
    // Nothing where markers stand inside a row, colours are smoothed across them, or some are missing.
    static std::unique_ptr<const RestartCutter> read(ByteView jpeg);

    int pieces() const { return int(stretches_.size()); }
    int piece_height() const { return layout_->interval / layout_->mcus_a_row * layout_->mcu_height; }
    Bytes piece(int i, int height) const;

private:
    std::unique_ptr<const ScanLayout> layout_;
    std::vector<ByteView> stretches_; // of the scan, between the markers
};

} // namespace photo_jpeg
