/*
 * Decides by colour which pixels are skin and builds a coarse, soft-edged mask of them. The
 * constructor tests one pixel for each 4 by 4 block, then closes gaps and blurs the cells;
 * read_row interpolates them to one weight from 0 to 1 for each pixel of a row.
 */
#include "platform/plain_retouch/skin_mask.h"

#include "platform/plain_retouch/plain_retouch.h"
#include "platform/plain_retouch/soft_copy.h"

#include <algorithm>
#include <array>

bool is_skin(int red, int green, int blue) {
    if (red <= 59 || green <= 39 || blue <= 24 || green >= red || blue >= green || red - blue <= 14) return false;
    // Red and green are above zero after the checks above, so both divisions hold. Red 200, green
    // 150, blue 120 gives spread 0.4, ratio 1.33, luma 161.5, cb 104.6 and cr 155.4, which passes
    // as skin.
    const float r = float(red), g = float(green), b = float(blue);
    const float spread = (r - b) / r, ratio = r / g;
    if (spread < 0.18f || spread > 0.68f || ratio < 1.04f || ratio > 1.4f) return false;
    const float luma = 0.299f * r + 0.587f * g + 0.114f * b;
    const float cb = 128 - 0.168736f * r - 0.331264f * g + 0.5f * b,
                cr = 128 + 0.5f * r - 0.418688f * g - 0.081312f * b;
    return luma > 60 && cb >= 85 && cb <= 122 && cr >= 135 && cr <= 170;
}

SkinMask::SkinMask(const uint8_t *pixels, int width, int height, size_t stride)
    : width_(width), height_(height), columns_((width + 3) / 4), rows_((height + 3) / 4),
      cells_(size_t(columns_) * size_t(rows_)) {
    for (int y = 0; y < rows_; ++y) {
        for (int x = 0; x < columns_; ++x) {
            const uint8_t *const pixel = pixels + size_t(4 * y) * stride + size_t(4 * x) * 4;
            cells_[size_t(y * columns_ + x)] = is_skin(pixel[2], pixel[1], pixel[0]) ? 255 : 0;
        }
    }
    const auto grow = [](uint8_t cell, const auto &block) {
        return cell == 0 && std::ranges::count(block, 255) > 0 ? uint8_t(255) : cell;
    };
    const auto shrink = [](uint8_t cell, const auto &block) {
        return cell == 255 && std::ranges::count(block, 0) > 0 ? uint8_t(0) : cell;
    };
    const auto soften = [](uint8_t, const auto &block) {
        int sum = 0;
        for (const int cell : block)
            sum += cell;
        return uint8_t((sum + 4) / 9);
    };
    // Growing twice and shrinking once closes small holes and leaves the skin wider by about a
    // cell. Softening comes last, since grow and shrink look for exactly 0 and 255.
    change_inner_cells(grow);
    change_inner_cells(grow);
    change_inner_cells(shrink);
    change_inner_cells(soften);
    change_inner_cells(soften);
}

template <class Rule>
void SkinMask::change_inner_cells(Rule rule) {
    // The rule reads this copy, so cells already changed don't affect their neighbours. The
    // outermost cells keep their sampled value.
    const KeptVector<uint8_t> before = cells_;
    for (int y = 1; y < rows_ - 1; ++y) {
        for (int x = 1; x < columns_ - 1; ++x) {
            std::array<uint8_t, 9> block;
            for (int i = 0; i < 9; ++i)
                block[size_t(i)] = before[size_t((y + i / 3 - 1) * columns_ + x + i % 3 - 1)];
            cells_[size_t(y * columns_ + x)] = rule(block[4], block);
        }
    }
}

void SkinMask::read_row(int y, float *row) const {
    const Between vertical(y, height_, rows_);
    const uint8_t *const low = &cells_[size_t(vertical.low * columns_)], *const high =
                                                                             &cells_[size_t(vertical.high * columns_)];
    // Maps the last pixel to the last cell: 9 pixels over 3 cells give a scale of 0.25, so x = 5
    // lies a quarter of the way from cell 1 to cell 2.
    const float scale = float(columns_ - 1) / float(std::max(width_ - 1, 1));
    for (int x = 0; x < width_; ++x) {
        const float place = float(x) * scale;
        const int left = std::min(int(place), columns_ - 1), right = std::min(left + 1, columns_ - 1);
        const float part = place - float(left);
        const float above = float(low[left]) * (1 - part) + float(low[right]) * part;
        const float below = float(high[left]) * (1 - part) + float(high[right]) * part;
        row[x] = (above * (1 - vertical.part) + below * vertical.part) * (1 / 255.f);
    }
}
