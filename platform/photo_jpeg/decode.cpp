/*
 * Decodes JPEGs into a caller's buffer, shrunk, turned and converted to sRGB as asked. decode()
 * makes the buffer and calls decode_into(), which leaves the pixels to read_fitted(). That tries
 * the fastest way first: bands on all cores, then pieces between restart markers, then the whole
 * photo at once. The parallel ways report failure by returning false, and the next way overwrites
 * what they left in the buffer. read_pixels() does the decoding for all of them and decides which
 * complaints of the library are harmless.
 */
#include "platform/photo_jpeg/jpeg_cutter.h"
#include "platform/photo_jpeg/restart_cutter.h"
#include "platform/photo_jpeg/shrinker.h"
#include "platform/worker_pool/worker_pool.h"

#include <turbojpeg.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <ranges>
#include <string_view>

namespace photo_jpeg {
namespace {

using Handle = std::unique_ptr<void, decltype(&tjDestroy)>;

constexpr int turbo_format(PixelFormat format) {
    return format == PixelFormat::bgra   ? TJPF_BGRA
           : format == PixelFormat::rgba ? TJPF_RGBA
           : format == PixelFormat::rgb  ? TJPF_RGB
                                         : TJPF_GRAY;
}

// The photo as it should have been written: nothing but segments in front of the picture, and an end marker.
Bytes mended(ByteView jpeg) {
    Bytes copy{0xFF, 0xD8};
    copy.reserve(jpeg.size() + 4);
    size_t picture = 2;
    // Copying segment by segment drops the stray bytes between them. From the last segment's end
    // on, everything is taken over unchanged.
    for (const Segment &segment : header_segments(jpeg)) {
        copy.insert(copy.end(), segment.whole.begin(), segment.whole.end());
        picture = segment.start + segment.whole.size();
    }
    copy.insert(copy.end(), jpeg.begin() + ptrdiff_t(picture), jpeg.end());
    copy.insert(copy.end(), {0xFF, 0xD9});
    return copy;
}

bool has_end(ByteView jpeg) {
    const std::vector<Segment> segments = header_segments(jpeg);
    // Starts at the last header segment, because a thumbnail in the metadata can have an end
    // marker of its own. In the picture's data an FF byte is followed by 00 or a restart marker,
    // so FF D9 can't turn up by chance.
    const size_t picture = segments.empty() ? 0 : segments.back().start;
    static constexpr uint8_t end[] = {0xFF, 0xD9};
    return !std::ranges::search(jpeg.subspan(picture), end).empty();
}

// Throws an Error unless the picture is complete; the buffer may then be partly filled. The size
// must be one the decoder can scale to, as scaled() gives it.
void read_pixels(ByteView jpeg, int format, Size size, uint8_t *pixels, size_t stride) {
    const Handle handle(tjInitDecompress(), tjDestroy);
    if (!handle) throw std::bad_alloc();
    const auto read = [&](ByteView bytes) {
        // The library also reports failure for mere warnings, although it has filled in the
        // pixels.
        return tjDecompress2(handle.get(), bytes.data(), bytes.size(), pixels, size.width, int(stride), size.height,
                             format, TJFLAG_LIMITSCANS) == 0;
    };
    const auto complains_of = [&](std::string_view what) {
        return std::string_view(tjGetErrorStr2(handle.get())).find(what) != std::string_view::npos;
    };
    if (read(jpeg)) return;
    // The decoder tells its first complaint only. Cameras leave odd bytes between the segments, or forget the end
    // marker, and neither does harm; but behind such a complaint a missing half could hide. So it reads once more
    // without them.
    if ((complains_of("Premature end of JPEG file") || complains_of("extraneous bytes")) && read(mended(jpeg))) return;
    // Webcams leave odd bytes between the parts of the picture itself as well.
    const bool complete =
        tjGetErrorCode(handle.get()) == TJERR_WARNING && complains_of("extraneous bytes") && has_end(jpeg);
    // The questions above concern the latest attempt: the mended one if it was made, otherwise the
    // first. Other warnings, such as damaged data, count as failure.
    if (!complete) throw Error(tjGetErrorStr2(handle.get()));
}

// Photos for print shops: four inks. Programs by Adobe store them inverted.
void read_inks(ByteView jpeg, PixelFormat format, Size size, uint8_t *pixels, size_t stride) {
    const std::vector<Segment> segments = header_segments(jpeg);
    const bool inverted = std::ranges::any_of(segments, [](const Segment &segment) {
        return segment.marker == 0xEE && segment.body.size() >= 5 &&
               std::equal(segment.body.begin(), segment.body.begin() + 5, "Adobe");
    });
    const size_t width = size_t(size.width);
    KeptVector<uint8_t> inks(width * 4 * size_t(size.height));
    read_pixels(jpeg, TJPF_CMYK, size, inks.data(), width * 4);
    // Afterwards 255 means no ink in both cases: inverted files hold that already, and in the
    // others 255 ^ value is 255 - value.
    const int flip = inverted ? 0 : 255;
    for (size_t y = 0; y < size_t(size.height); ++y) {
        const uint8_t *from = &inks[y * width * 4];
        uint8_t *to = pixels + y * stride;
        for (size_t x = 0; x < width; ++x, from += 4, to += bytes_per_pixel(format)) {
            const int light = from[3] ^ flip;
            // Black dims each colour. With cyan 51 and black 55, not inverted, red is 204 * 200 /
            // 255 = 160.
            const int red = (from[0] ^ flip) * light / 255, green = (from[1] ^ flip) * light / 255,
                      blue = (from[2] ^ flip) * light / 255;
            if (format == PixelFormat::grey) {
                to[0] = uint8_t((299 * red + 587 * green + 114 * blue) / 1000);
                continue;
            }
            to[0] = uint8_t(format == PixelFormat::bgra ? blue : red);
            to[1] = uint8_t(green);
            to[2] = uint8_t(format == PixelFormat::bgra ? red : blue);
            if (format != PixelFormat::rgb) to[3] = 255;
        }
    }
}

Size scaled(Size size, int divisor) {
    // Rounds up as the decoder does: 4001 halved is 2001.
    return {(size.width + divisor - 1) / divisor, (size.height + divisor - 1) / divisor};
}

// The decoder itself halves up to three times; what then remains is less than another half.
int best_divisor(Size stored, Size wanted) {
    int divisor = 1;
    while (divisor < 8) {
        const Size half = scaled(stored, 2 * divisor);
        if (half.width < wanted.width || half.height < wanted.height) break;
        divisor *= 2;
    }
    return divisor;
}

// Decodes a large photo on all cores, band by band, and shrinks each band at once. False when that isn't possible.
bool read_in_bands(ByteView jpeg, const Info &info, PixelFormat format, Size wanted, uint8_t *pixels, size_t stride) {
    constexpr int64_t smallest = 1'000'000;
    constexpr int most_bands = 16;
    if (parallel_width() == 1) return false; // cutting takes longer than it saves
    // Four inks need read_inks(), which works on the whole photo.
    if (info.components == 4 || int64_t(info.stored.width) * info.stored.height < smallest) return false;
    const std::unique_ptr<const JpegCutter> cutter = JpegCutter::read(jpeg);
    if (!cutter) return false;

    // A coded row is a multiple of 8 lines high and the divisor at most 8, so this division leaves
    // no remainder.
    const int divisor = best_divisor(info.stored, wanted), row_height = cutter->row_height() / divisor;
    const Size read = scaled(info.stored, divisor);
    const Shrinker shrinker(read, wanted);
    // Both divisions round up. 250 coded rows make 16 bands of 16, the last one shorter; 17 rows
    // make 9 bands of 2.
    const int rows_a_band = (cutter->rows() + most_bands - 1) / most_bands;
    const int bands = (cutter->rows() + rows_a_band - 1) / rows_a_band;
    const auto first_made = [&](int band) { // a band makes the new rows that begin in it
        const int top = band * rows_a_band * row_height;
        const auto rows = std::views::iota(0, wanted.height);
        // A binary search, which relies on first_needed() not falling as y grows. One band's end
        // is the next one's beginning, so each new row is made exactly once and the threads write
        // to separate rows without a lock.
        return int(std::ranges::partition_point(rows, [&](int y) { return shrinker.first_needed(y) < top; }) -
                   rows.begin());
    };
    std::atomic<bool> complete = true;
    parallel_parts(bands, [&](int band, int) {
        const int begin = first_made(band), end = first_made(band + 1);
        // A band may have no new row beginning in it when the photo shrinks a lot. After a failure
        // the remaining bands needn't start, as the result is thrown away.
        if (begin == end || !complete) return;
        const int context = cutter->smooths_across_rows(divisor); // a row more: colours come out as in one go
        const int first = std::max(0, band * rows_a_band - context);
        // The band's last new rows may draw on lines beyond its own end, so it decodes as far as
        // they reach, rounded up to whole coded rows.
        const int last =
            std::min(cutter->rows(), (shrinker.end_needed(end - 1) + row_height - 1) / row_height + context);
        // In lines of the stored photo. The last coded row may stick out below the picture: 68
        // rows of 16 make 1088 lines where the photo has 1080.
        const int height = std::min(last * cutter->row_height(), info.stored.height) - first * cutter->row_height();
        const KeptVector<uint8_t> piece = cutter->piece(first, last, height);
        Picture picture{read.width, (height + divisor - 1) / divisor, format, {}};
        picture.pixels.resize(picture.stride() * size_t(picture.height));
        try {
            if (piece.empty()) throw Error("no code for the first colours");
            read_pixels(piece, turbo_format(format), {picture.width, picture.height}, picture.pixels.data(),
                        picture.stride());
        } catch (const Error &) {
            // Exceptions end here; the flag makes the function return false, and the caller
            // decodes the photo in another way.
            complete = false;
            return;
        }
        if (read != wanted) return shrinker.make_rows(picture, first * row_height, begin, end, pixels, stride);
        // Nothing to shrink: the band's own rows are copied, leaving out those decoded only as
        // context.
        for (int y = begin; y < end; ++y) {
            std::memcpy(pixels + size_t(y) * stride, &picture.pixels[size_t(y - first * row_height) * picture.stride()],
                        picture.stride());
        }
    });
    return complete;
}

// Decodes a large photo that encode() wrote on all cores. False when that isn't possible.
bool read_by_markers(ByteView jpeg, const Info &info, int format, int divisor, uint8_t *pixels, size_t stride) {
    const std::unique_ptr<const RestartCutter> cutter = RestartCutter::read(jpeg);
    // A single piece would gain nothing over decoding the whole.
    if (!cutter || cutter->pieces() < 2) return false;
    std::atomic<bool> complete = true;
    parallel_parts(cutter->pieces(), [&](int i, int) {
        const int top = i * cutter->piece_height(), height = std::min(cutter->piece_height(), info.stored.height - top);
        try {
            read_pixels(cutter->piece(i, height), format, scaled({info.stored.width, height}, divisor),
                        pixels + size_t(top / divisor) * stride, stride);
        } catch (const Error &) {
            complete = false;
        }
    });
    return complete;
}

Picture empty_picture(Size size, PixelFormat format) {
    Picture picture{size.width, size.height, format, {}};
    picture.pixels.resize(picture.stride() * size_t(size.height));
    return picture;
}

void read_fitted(ByteView jpeg, const Info &info, PixelFormat format, Size wanted, uint8_t *pixels, size_t stride) {
    if (read_in_bands(jpeg, info, format, wanted, pixels, stride)) return;
    const int divisor = best_divisor(info.stored, wanted);
    const Size read = scaled(info.stored, divisor);
    const auto read_to = [&](uint8_t *to, size_t bytes_a_row) {
        if (info.components == 4) return read_inks(jpeg, format, read, to, bytes_a_row);
        if (read_by_markers(jpeg, info, turbo_format(format), divisor, to, bytes_a_row)) return;
        read_pixels(jpeg, turbo_format(format), read, to, bytes_a_row);
    };
    // Without a rest to shrink, the decoder writes to the caller's memory and the picture in
    // between is saved.
    if (read == wanted) return read_to(pixels, stride);
    Picture picture = empty_picture(read, format);
    read_to(picture.pixels.data(), picture.stride());
    shrink(picture, wanted, pixels, stride);
}

void refuse_large(const Info &info, const DecodeOptions &options) {
    // Measures the stored photo, not the wanted size. In 64 bits, since the product of two sides
    // can exceed an int.
    if (int64_t(info.stored.width) * info.stored.height > options.max_pixels) throw Error("the photo is too large");
}

} // namespace

// The buffer must have room for decoded_size() with this stride, which is the size after turning.
void decode_into(ByteView jpeg, const DecodeOptions &options, uint8_t *pixels, size_t stride) {
    const Info info = read_info(jpeg);
    refuse_large(info, options);
    const Size wanted = fitted(info.stored, options.max_side);
    const Turn turn = options.turn == Turn::by_tag ? info.turn : options.turn;
    if (turn == Turn::none) {
        read_fitted(jpeg, info, options.format, wanted, pixels, stride);
    } else {
        // Turning moves pixels to other rows, so it needs a second picture to read from.
        Picture picture = empty_picture(wanted, options.format);
        read_fitted(jpeg, info, options.format, wanted, picture.pixels.data(), picture.stride());
        turn_pixels(picture, turn, pixels, stride);
    }
    // Comes last and works in the caller's buffer, hence the size after turning.
    if (options.to_srgb)
        to_srgb(colour_profile(header_segments(jpeg)), pixels, decoded_size(info, options), stride, options.format);
}

Picture decode(ByteView jpeg, const DecodeOptions &options) {
    const Info info = read_info(jpeg);
    refuse_large(info, options); // before taking memory
    Picture picture = empty_picture(decoded_size(info, options), options.format);
    decode_into(jpeg, options, picture.pixels.data(), picture.stride());
    return picture;
}

} // namespace photo_jpeg
