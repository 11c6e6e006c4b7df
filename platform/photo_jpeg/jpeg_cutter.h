#pragma once

#include "platform/photo_jpeg/row_finder.h"

namespace photo_jpeg {

// Cuts a camera's photo, which is one long chain of codes, into JPEGs of some MCU rows each, so that all cores can
// decode it. Finding the rows needs only the codes' lengths: threads begin anywhere in the scan, and fall into step
// with the true codes after a while by themselves.
class JpegCutter {
public:
    // Nothing for photos that must be decoded in one go, damaged ones among them.
    static std::unique_ptr<const JpegCutter> read(ByteView jpeg);

    int rows() const { return layout_->mcu_rows; }
    int row_height() const { return layout_->mcu_height; }
    bool smooths_across_rows(int divisor) const {
        return divisor == 1 ? layout_->shares_color_rows : layout_->shares_when_scaled;
    }

    // `height` in pixels of the photo. Empty when the code table can't express the piece's first colours.
    KeptVector<uint8_t> piece(int first_row, int last_row, int height) const;

private:
    std::unique_ptr<const ScanLayout> layout_;
    KeptVector<uint8_t> scan_;
    McuRows mcu_rows_;
};

} // namespace photo_jpeg
