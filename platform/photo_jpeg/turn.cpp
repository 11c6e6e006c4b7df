/*
 * Writes a mirrored or turned copy of a picture into another buffer. Rows of the result are shared
 * out among workers, and for each pixel there turn_tiles works out which source pixel belongs in
 * it, so no two workers write the same row. The two buffers must not overlap, as pixels are read
 * in a different order from the one they are written in.
 */
#include "platform/photo_jpeg/photo_jpeg.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <cstring>

namespace photo_jpeg {
namespace {

// Small tiles, so that neither reading nor writing jumps through all of memory.
constexpr int tile = 16;

template <int channels>
void turn_tiles(const PixelView &picture, Turn turn, int begin, int end, uint8_t *pixels, size_t stride) {
    // Relies on the order of Turn: values from transpose on exchange rows and columns.
    const bool swaps = turn >= Turn::transpose;
    const int width = swaps ? picture.height : picture.width;
    const int last_x = picture.width - 1, last_y = picture.height - 1;
    const bool from_right =
        turn == Turn::mirror || turn == Turn::half || turn == Turn::transverse || turn == Turn::left;
    const bool from_bottom =
        turn == Turn::half || turn == Turn::flip || turn == Turn::right || turn == Turn::transverse;
    for (int top = begin; top < end; top += tile) {
        for (int left = 0; left < width; left += tile) {
            for (int y = top; y < std::min(top + tile, end); ++y) {
                uint8_t *out = pixels + size_t(y) * stride + size_t(left) * channels;
                for (int x = left; x < std::min(left + tile, width); ++x, out += channels) {
                    // For a 3 by 2 picture with swaps and from_bottom set, the result is 2 wide
                    // and 3 high. Its pixel x = 1, y = 0 has old_x 0 and old_y 1, read from row 1
                    // - 1 = 0: the old upper left corner lands at the upper right.
                    const int old_x = swaps ? y : x, old_y = swaps ? x : y;
                    const uint8_t *from = picture.pixels +
                                          size_t(from_bottom ? last_y - old_y : old_y) * picture.stride +
                                          size_t(from_right ? last_x - old_x : old_x) * channels;
                    std::memcpy(out, from, channels);
                }
            }
        }
    }
}

// Calls work(std::integral_constant<int, channels>) with the format's number of bytes.
template <class Work>
void with_channels(PixelFormat format, Work work) {
    switch (bytes_per_pixel(format)) {
    case 1:
        return work(std::integral_constant<int, 1>());
    case 3:
        return work(std::integral_constant<int, 3>());
    default:
        return work(std::integral_constant<int, 4>());
    }
}

} // namespace

void turn_pixels(const PixelView &picture, Turn turn, uint8_t *pixels, size_t stride) {
    const int height = turn >= Turn::transpose ? picture.width : picture.height;
    parallel_rows(0, height, [&](int begin, int end) {
        with_channels(picture.format,
                      [&](auto channels) { turn_tiles<channels>(picture, turn, begin, end, pixels, stride); });
    });
}

} // namespace photo_jpeg
