/*
 * Shrinks and turns uncompressed pictures, with the rows of the result shared out among threads.
 * shrink() first works out for both axes which old pixels each new one covers, then adds up old
 * rows into a row of floats and averages that sideways. turn_pixels() goes through the result in
 * tiles and fetches each pixel from its old place. Both choose the number of channels once through
 * with_channels(), so that the inner loops have it as a constant.
 */
#include "platform/photo_jpeg/photo_jpeg.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace photo_jpeg {
namespace {

// For one axis: which old pixels a new one covers, and how much of each.
struct AreaTable {
    struct Span {
        int first, count;
        size_t weights; // index of the first weight
    };
    std::vector<Span> spans;
    std::vector<float> weights;

    // From 5 pixels to 2 the scale is 2.5: the first new pixel covers 0 to 2.5 with weights 1, 1
    // and 0.5, which become 0.4, 0.4 and 0.2. The second begins within old pixel 2 and takes its
    // other half.
    AreaTable(int old_length, int new_length) {
        const double scale = double(old_length) / new_length;
        for (int i = 0; i < new_length; ++i) {
            const double low = i * scale, high = (i + 1) * scale;
            const size_t start = weights.size();
            const int first = int(low);
            double sum = 0;
            // The limit matters where rounding puts `high` slightly above the old length, as the
            // next index would lie outside the picture.
            for (int old = first; old < std::min(old_length, int(std::ceil(high))); ++old) {
                const double weight = std::min(old + 1., high) - std::max(double(old), low);
                if (weight <= 0) break;
                weights.push_back(float(weight));
                sum += weight;
            }
            // Brings the sum to 1, so that an even area keeps its brightness.
            for (size_t w = start; w < weights.size(); ++w)
                weights[w] *= float(1 / sum);
            spans.push_back({first, int(weights.size() - start), start});
        }
    }
};

// `count` is in channel values, not pixels. The two rows must not overlap, as __restrict promises
// the compiler.
void add_row(const uint8_t *__restrict row, float weight, float *__restrict sums, int count) {
    for (int i = 0; i < count; ++i)
        sums[i] += weight * float(row[i]);
}

template <int channels>
void shrink_row(const float *sums, const AreaTable &columns, uint8_t *out) {
    for (const AreaTable::Span &span : columns.spans) {
        float value[channels] = {};
        // The sums hold one float per channel, so a pixel's index is multiplied by the channels.
        const float *from = sums + ptrdiff_t(span.first) * channels;
        for (int i = 0; i < span.count; ++i, from += channels) {
            const float weight = columns.weights[span.weights + size_t(i)];
            for (int c = 0; c < channels; ++c)
                value[c] += weight * from[c];
        }
        // Adding 0.5 before the cut rounds to the nearest value. The cap catches weights whose sum
        // is a trace above 1, since 256 would not fit into the byte.
        for (int c = 0; c < channels; ++c)
            *out++ = uint8_t(std::min(value[c] + 0.5f, 255.f));
    }
}

// Small tiles, so that neither reading nor writing jumps through all of memory.
constexpr int tile = 16;

// `begin` and `end` are rows of the result, not of the old picture.
template <int channels>
void turn_tiles(const PixelView &picture, Turn turn, int begin, int end, uint8_t *pixels, size_t stride) {
    const bool swaps = turn >= Turn::transpose;
    const int width = swaps ? picture.height : picture.width;
    const int last_x = picture.width - 1, last_y = picture.height - 1;
    // The two flags count from the far side of the old picture, after the axes were swapped. For
    // Turn::right the result's top left pixel comes from x = 0 and the last old row, the bottom
    // left corner.
    const bool from_right =
        turn == Turn::mirror || turn == Turn::half || turn == Turn::transverse || turn == Turn::left;
    const bool from_bottom =
        turn == Turn::half || turn == Turn::flip || turn == Turn::right || turn == Turn::transverse;
    for (int top = begin; top < end; top += tile) {
        for (int left = 0; left < width; left += tile) {
            for (int y = top; y < std::min(top + tile, end); ++y) {
                uint8_t *out = pixels + size_t(y) * stride + size_t(left) * channels;
                for (int x = left; x < std::min(left + tile, width); ++x, out += channels) {
                    // With swapped axes a row of the result runs down a column of the old picture.
                    // That's why tiles pay: plain rows would touch another distant row with each
                    // pixel.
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

void shrink(const PixelView &picture, Size size, uint8_t *pixels, size_t stride) {
    const AreaTable columns(picture.width, size.width), rows(picture.height, size.height);
    const int count = picture.width * bytes_per_pixel(picture.format);
    parallel_rows(0, size.height, [&](int begin, int end) {
        // One buffer for each range of rows, so threads share no sums.
        KeptVector<float> sums(static_cast<size_t>(count));
        for (int y = begin; y < end; ++y) {
            // add_row() adds to what is there, and the buffer still holds the sums of the row
            // before.
            std::fill(sums.begin(), sums.end(), 0.f);
            const AreaTable::Span &span = rows.spans[size_t(y)];
            // Going down first keeps the old picture's reads in whole rows, and the sideways step
            // then runs once for each new row.
            for (int i = 0; i < span.count; ++i) {
                add_row(picture.pixels + size_t(span.first + i) * picture.stride,
                        rows.weights[span.weights + size_t(i)], sums.data(), count);
            }
            with_channels(picture.format, [&](auto channels) {
                shrink_row<channels>(sums.data(), columns, pixels + size_t(y) * stride);
            });
        }
    });
}

void turn_pixels(const PixelView &picture, Turn turn, uint8_t *pixels, size_t stride) {
    // The height of the result, which is the old width after a quarter turn.
    const int height = turn >= Turn::transpose ? picture.width : picture.height;
    parallel_rows(0, height, [&](int begin, int end) {
        with_channels(picture.format,
                      [&](auto channels) { turn_tiles<channels>(picture, turn, begin, end, pixels, stride); });
    });
}

} // namespace photo_jpeg
