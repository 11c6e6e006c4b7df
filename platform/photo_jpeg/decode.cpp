#include "platform/photo_jpeg/jpeg_markers.h"

#include <turbojpeg.h>

#include <algorithm>
#include <cmath>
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

bool complains_of(void *handle, std::string_view what) {
    return std::string_view(tjGetErrorStr2(handle)).find(what) != std::string_view::npos;
}

void read_pixels(ByteView jpeg, int format, Size size, uint8_t *pixels, size_t stride) {
    const Handle handle(tjInitDecompress(), tjDestroy);
    if (!handle) throw std::bad_alloc();
    const auto read = [&](ByteView bytes) {
        return tjDecompress2(handle.get(), bytes.data(), bytes.size(), pixels, size.width, int(stride), size.height,
                             format, TJFLAG_LIMITSCANS) == 0;
    };
    if (read(jpeg)) return;
    if (complains_of(handle.get(), "Premature end of JPEG file")) { // whole all the same, if only the end marker lacks
        Bytes ended(jpeg.begin(), jpeg.end());
        ended.insert(ended.end(), {0xFF, 0xD9});
        if (read(ended)) return;
    }
    // Odd bytes between two markers do no harm, and cameras write them. Everything else means missing picture.
    const bool complete =
        tjGetErrorCode(handle.get()) == TJERR_WARNING && complains_of(handle.get(), "extraneous bytes");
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
    const int flip = inverted ? 0 : 255;
    for (size_t y = 0; y < size_t(size.height); ++y) {
        const uint8_t *from = &inks[y * width * 4];
        uint8_t *to = pixels + y * stride;
        for (size_t x = 0; x < width; ++x, from += 4, to += bytes_per_pixel(format)) {
            const int light = from[3] ^ flip;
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
    return {(size.width + divisor - 1) / divisor, (size.height + divisor - 1) / divisor};
}

Size fitted(Size size, int max_side) {
    const int longer = std::max(size.width, size.height);
    if (max_side <= 0 || longer <= max_side) return size;
    const double scale = double(max_side) / longer;
    return {std::max(1, int(std::lround(size.width * scale))), std::max(1, int(std::lround(size.height * scale)))};
}

void refuse_large(const Info &info, const DecodeOptions &options) {
    if (int64_t(info.stored.width) * info.stored.height > options.max_pixels) throw Error("the photo is too large");
}

Size turned_size(Size size, Turn turn) { return turn >= Turn::transpose ? Size{size.height, size.width} : size; }

} // namespace

Size Info::upright() const { return turned_size(stored, turn); }

Info read_info(ByteView jpeg) {
    Info info;
    for (const Segment &segment : header_segments(jpeg)) {
        if (is_exif(segment)) {
            if (const auto tag = find_orientation(segment.body)) info.turn = Turn(tag->value);
        } else if (is_frame_header(segment.marker) && segment.body.size() >= 6) {
            info.stored = {read_big16(&segment.body[3]), read_big16(&segment.body[1])};
            info.components = segment.body[5];
            info.progressive = segment.marker == 0xC2;
        }
    }
    if (info.stored.width == 0 || info.stored.height == 0) throw Error("not a JPEG photo, or its header is damaged");
    return info;
}

Size decoded_size(const Info &info, const DecodeOptions &options) {
    return turned_size(fitted(info.stored, options.max_side), options.turn == Turn::by_tag ? info.turn : options.turn);
}

void decode_into(ByteView jpeg, const DecodeOptions &options, uint8_t *pixels, size_t stride) {
    const Info info = read_info(jpeg);
    const Turn turn = options.turn == Turn::by_tag ? info.turn : options.turn;
    const Size wanted = fitted(info.stored, options.max_side);
    int divisor = 1;
    while (divisor < 8 && scaled(info.stored, 2 * divisor).width >= wanted.width &&
           scaled(info.stored, 2 * divisor).height >= wanted.height) {
        divisor *= 2;
    }
    const Size read = scaled(info.stored, divisor);
    refuse_large(info, options);

    const auto read_to = [&](uint8_t *to, size_t bytes_a_row) {
        if (info.components == 4) return read_inks(jpeg, options.format, read, to, bytes_a_row);
        read_pixels(jpeg, turbo_format(options.format), read, to, bytes_a_row);
    };
    if (read == wanted && turn == Turn::none) return read_to(pixels, stride);

    const auto empty_picture = [&](Size size) {
        Picture picture{size.width, size.height, options.format, {}};
        picture.pixels.resize(picture.stride() * size_t(size.height));
        return picture;
    };
    Picture picture = empty_picture(read);
    read_to(picture.pixels.data(), picture.stride());
    if (turn == Turn::none) return shrink(picture, wanted, pixels, stride);
    if (read != wanted) {
        Picture smaller = empty_picture(wanted);
        shrink(picture, wanted, smaller.pixels.data(), smaller.stride());
        picture = std::move(smaller);
    }
    turn_pixels(picture, turn, pixels, stride);
}

Picture decode(ByteView jpeg, const DecodeOptions &options) {
    const Info info = read_info(jpeg);
    const Size size = decoded_size(info, options);
    refuse_large(info, options); // before taking memory
    Picture picture{size.width, size.height, options.format, {}};
    picture.pixels.resize(picture.stride() * size_t(size.height));
    decode_into(jpeg, options, picture.pixels.data(), picture.stride());
    return picture;
}

Metadata read_metadata(ByteView jpeg) {
    const std::vector<Segment> segments = header_segments(jpeg);
    Metadata metadata{{}, collect_icc(segments)};
    const auto exif = std::ranges::find_if(segments, is_exif);
    if (exif == segments.end()) return metadata;
    metadata.exif.assign(exif->body.begin(), exif->body.end());
    if (const auto tag = find_orientation(metadata.exif)) {
        metadata.exif[tag->position] = tag->little_endian;
        metadata.exif[tag->position + 1] = !tag->little_endian;
    }
    return metadata;
}

void mark_upright(std::span<uint8_t> jpeg) {
    for (const Segment &segment : header_segments(jpeg)) {
        if (!is_exif(segment)) continue;
        const auto tag = find_orientation(segment.body);
        if (!tag) continue;
        const size_t at = segment.start + 4 + tag->position;
        jpeg[at] = tag->little_endian;
        jpeg[at + 1] = !tag->little_endian;
    }
}

} // namespace photo_jpeg
