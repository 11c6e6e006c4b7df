/*
 * Reads photos into pixels in memory, writes them as JPEG and changes their size. The first byte
 * sends a file to libpng or to photo_jpeg; a JPEG gets its final size while it is decoded, whereas
 * a PNG is decoded whole and then goes through `resize_to_fit`. That one works out both sides and
 * hands over to `resize_image`, which picks between averaging and `enlarged`. Both ways of
 * decoding ask `fits` before they allocate the pixels.
 */
#include "platform/image_codec/image_codec.h"

#include "platform/worker_pool/worker_pool.h"

#include <png.h>

#include <algorithm>
#include <cmath>

namespace {

using photo_jpeg::ByteView;

constexpr int largest_side = 32768;
constexpr int64_t most_stored_pixels = 100'000'000, most_pixels = 64'000'000;

// The sides are tested first, so the product stays at or below 32768 * 32768 and cannot overflow.
bool fits(int64_t width, int64_t height, int64_t pixels) {
    return width >= 1 && height >= 1 && width <= largest_side && height <= largest_side && width * height <= pixels;
}

photo_jpeg::PixelView view(const ImageBuffer &image) {
    return {image.bytes.data(), image.width, image.height, size_t(image.stride()), photo_jpeg::PixelFormat::bgra};
}

std::optional<ImageBuffer> decode_png(ByteView file, int max_side) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return {};
    // Frees libpng's state on each way out below; after a finished read there is nothing left to
    // free.
    const std::unique_ptr<png_image, decltype(&png_image_free)> cleaning(&png, png_image_free);
    if (!fits(png.width, png.height, most_pixels)) return {};
    png.format = PNG_FORMAT_BGRA;
    ImageBuffer image(int(png.width), int(png.height));
    if (!png_image_finish_read(&png, nullptr, image.bytes.data(), image.stride(), nullptr)) return {};
    for (size_t i = 0; i < image.bytes.size(); i += 4) { // on black, as photos have no transparency
        const int alpha = image.bytes[i + 3];
        if (alpha == 255) continue;
        for (size_t c = i; c < i + 3; ++c)
            image.bytes[c] = uint8_t(image.bytes[c] * alpha / 255);
    }
    if (max_side <= 0 || std::max(image.width, image.height) <= max_side) return image;
    return resize_to_fit(image, max_side);
}

ImageBuffer enlarged(const ImageBuffer &image, int width, int height) {
    ImageBuffer result(width, height);
    struct Place {
        int low, high;
        float part;
    };
    // Maps the centre of each new pixel back into the old row or column. From 2 to 4 pixels the
    // places are -0.25, 0.25, 0.75 and 1.25; clamping makes the outer two 0 and 1, so nothing
    // beyond the edge is read. A place of 0.25 takes three quarters of pixel 0 and one quarter of
    // pixel 1.
    const auto places = [](int from, int to) {
        std::vector<Place> places;
        for (int i = 0; i < to; ++i) {
            const float at = std::clamp(float(from) / float(to) * (float(i) + 0.5f) - 0.5f, 0.f, float(from - 1));
            places.push_back({int(at), std::min(int(at) + 1, from - 1), at - std::floor(at)});
        }
        return places;
    };
    const std::vector<Place> columns = places(image.width, width), rows = places(image.height, height);
    // The tables are only read, and a band writes just its own rows from `begin` up to `end`, so
    // it needs no lock.
    parallel_rows(0, height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            const Place &row = rows[size_t(y)];
            const uint8_t *const upper = image.row(row.low), *const lower = image.row(row.high);
            uint8_t *out = result.row(y);
            for (const Place &column : columns) {
                for (int c = 0; c < 4; ++c) {
                    const int low = column.low * 4 + c, high = column.high * 4 + c;
                    const float above = float(upper[low]) * (1 - column.part) + float(upper[high]) * column.part;
                    const float below = float(lower[low]) * (1 - column.part) + float(lower[high]) * column.part;
                    *out++ = uint8_t(above * (1 - row.part) + below * row.part);
                }
            }
        }
    });
    return result;
}

} // namespace

std::optional<ImageBuffer> decode_image(ByteView file, int max_side, photo_jpeg::Turn turn) {
    if (!file.empty() && file[0] == 0x89) return decode_png(file, max_side);
    try {
        const photo_jpeg::Info info = photo_jpeg::read_info(file);
        const photo_jpeg::DecodeOptions options{.max_side = std::max(max_side, 0), .turn = turn};
        const photo_jpeg::Size size = photo_jpeg::decoded_size(info, options);
        // A photo of 12000 x 8000 passes here with 96 million pixels, but the next check lets it
        // through only if `max_side` brings it down to 64 million.
        if (!fits(info.stored.width, info.stored.height, most_stored_pixels)) return {};
        if (!fits(size.width, size.height, most_pixels)) return {};
        ImageBuffer image(size.width, size.height);
        photo_jpeg::decode_into(file, options, image.bytes.data(), size_t(image.stride()));
        return image;
    } catch (const photo_jpeg::Error &) {
        return {};
    }
}

photo_jpeg::Bytes encode_jpeg(const ImageBuffer &image, int quality) {
    try {
        return photo_jpeg::encode(view(image), {.quality = quality});
    } catch (const photo_jpeg::Error &) {
        return {};
    }
}

ImageBuffer resize_image(const ImageBuffer &image, int width, int height) {
    if (image.empty() || width < 1 || height < 1) return {};
    if (width == image.width && height == image.height) return image;
    // One growing side is enough: the other may shrink here, and is then blended from two
    // neighbours instead of averaged.
    if (width > image.width || height > image.height) return enlarged(image, width, height);
    ImageBuffer result(width, height);
    photo_jpeg::shrink(view(image), {width, height}, result.bytes.data(), size_t(result.stride()));
    return result;
}

// 4000 x 3000 with a side of 1000 gives the scale 0.25 and so 1000 x 750. Fractions are cut off:
// 4000 x 3 would get a height of 0 and come back empty.
ImageBuffer resize_to_fit(const ImageBuffer &image, int side) {
    const float scale = float(side) / float(std::max(image.width, image.height));
    return resize_image(image, int(float(image.width) * scale), int(scale * float(image.height)));
}
