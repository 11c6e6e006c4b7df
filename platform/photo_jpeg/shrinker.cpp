/*
 * Shrinks by area: a new pixel is the mean of the old ones it covers, each weighted by the covered
 * part. AreaTable works out the weights for one axis; make_rows() first mixes old rows into one
 * row of floats, then mixes its columns, so rounding happens once. Calls share just the constant
 * tables, so threads can make different rows at the same time.
 */
#include "platform/photo_jpeg/shrinker.h"

#include "platform/photo_jpeg/shrink_rows.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <cmath>

namespace photo_jpeg {

AreaTable::AreaTable(int old_length, int new_length) {
    const double scale = double(old_length) / new_length;
    // An uneven scale lets a window begin inside a pixel and touch one more: 5 to 2 gives 3 + 1 =
    // 4 taps.
    taps = std::min(old_length, int(std::ceil(scale)) + (old_length % new_length != 0));
    weights.resize(size_t(new_length) * size_t(taps));
    for (int i = 0; i < new_length; ++i) {
        const double low = i * scale, high = (i + 1) * scale;
        // Moved back at the end so that all taps stay inside; those outside the window get weight
        // 0. For 5 to 2, the second pixel starts at 1 with weights 0, 0.2, 0.4, 0.4.
        const int first = std::min(int(low), old_length - taps);
        float *const own = &weights[size_t(i) * size_t(taps)];
        for (int tap = 0; tap < taps; ++tap) {
            const int old = first + tap;
            own[tap] = float(std::max(0., std::min(old + 1., high) - std::max(double(old), low)) / scale);
        }
        firsts.push_back(first);
    }
}

void Shrinker::make_rows(const PixelView &band, int band_top, int begin, int end, uint8_t *pixels,
                         size_t stride) const {
    const int channels = bytes_per_pixel(band.format), count = band.width * channels;
    KeptVector<float> sums(static_cast<size_t>(count));
    std::vector<const uint8_t *> rows(static_cast<size_t>(rows_.taps));
    for (int y = begin; y < end; ++y) {
        for (int tap = 0; tap < rows_.taps; ++tap) {
            rows[size_t(tap)] = band.pixels + size_t(first_needed(y) + tap - band_top) * band.stride;
        }
        shrink_rows().mix_rows(rows.data(), &rows_.weights[size_t(y) * rows.size()], rows_.taps, sums.data(), count);
        shrink_rows().mix_columns(sums.data(), columns_.firsts.data(), columns_.weights.data(), columns_.taps, channels,
                                  pixels + size_t(y) * stride, int(columns_.firsts.size()));
    }
}

void shrink(const PixelView &picture, Size size, uint8_t *pixels, size_t stride) {
    const Shrinker shrinker({picture.width, picture.height}, size);
    parallel_rows(0, size.height,
                  [&](int begin, int end) { shrinker.make_rows(picture, 0, begin, end, pixels, stride); });
}

} // namespace photo_jpeg
