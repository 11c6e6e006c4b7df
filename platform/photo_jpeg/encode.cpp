/*
 * Writes JPEGs on all cores and turns existing ones. encode() compresses horizontal stripes as
 * separate JPEGs, then joins their picture data behind a single header, with restart markers in
 * between. This works because a decoder starts afresh at such a marker, just as each stripe's
 * compressor did, and because equal options give all stripes the same tables. turned() decodes and
 * encodes anew, while turned_lossless() rearranges the coded blocks and gives nothing where that
 * fails.
 */
#include "platform/photo_jpeg/jpeg_markers.h"
#include "platform/worker_pool/worker_pool.h"

#include <turbojpeg.h>

#include <algorithm>

namespace photo_jpeg {
namespace {

using Handle = std::unique_ptr<void, decltype(&tjDestroy)>;

// A JPEG in memory of the library.
struct Encoded {
    std::unique_ptr<uint8_t, decltype(&tjFree)> bytes{nullptr, tjFree};
    size_t size = 0;
    ByteView view() const { return {bytes.get(), size}; }
};

int turbo_format(PixelFormat format) {
    // X in place of A: the fourth byte is skipped, as JPEG has no transparency.
    return format == PixelFormat::bgra   ? TJPF_BGRX
           : format == PixelFormat::rgba ? TJPF_RGBX
           : format == PixelFormat::rgb  ? TJPF_RGB
                                         : TJPF_GRAY;
}

Encoded encode_rows(const PixelView &picture, int begin, int end, const EncodeOptions &options) {
    const Handle handle(tjInitCompress(), tjDestroy);
    if (!handle) throw std::bad_alloc();
    const int colour = picture.format == PixelFormat::grey ? TJSAMP_GRAY
                       : options.full_colour               ? TJSAMP_444
                                                           : TJSAMP_420;
    // Null makes the library allocate the memory, which must go back through tjFree.
    unsigned char *bytes = nullptr;
    unsigned long size = 0;
    const int failed = tjCompress2(handle.get(), picture.pixels + size_t(begin) * picture.stride, picture.width,
                                   int(picture.stride), end - begin, turbo_format(picture.format), &bytes, &size,
                                   colour, std::clamp(options.quality, 1, 100), TJFLAG_ACCURATEDCT);
    Encoded result;
    // Takes ownership before the check, so the memory is freed when the error is thrown.
    result.bytes.reset(bytes);
    result.size = size;
    if (failed) throw Error(tjGetErrorStr2(handle.get()));
    return result;
}

// The header of the first stripe, changed to announce the whole height and the distance between restart markers.
void append_header(Bytes &jpeg, ByteView first, int height, int blocks_a_stripe, const Metadata &metadata) {
    jpeg.insert(jpeg.end(), {0xFF, 0xD8});
    bool metadata_written = false;
    for (const Segment &segment : header_segments(first)) {
        if (!metadata_written && segment.marker != 0xE0) { // JFIF's own segment must come first
            append_metadata(jpeg, metadata);
            metadata_written = true;
        }
        // The interval has to be known before the picture's data starts. The 4 is the segment's
        // length, counting its own two bytes; the interval follows in two more, so it can't exceed
        // 65535.
        if (segment.marker == start_of_scan && blocks_a_stripe > 0) {
            jpeg.insert(jpeg.end(),
                        {0xFF, restart_interval, 0, 4, uint8_t(blocks_a_stripe >> 8), uint8_t(blocks_a_stripe)});
        }
        jpeg.insert(jpeg.end(), segment.whole.begin(), segment.whole.end());
        if (is_frame_header(segment.marker)) {
            // Looked up after the insertion, which may have moved the memory. The height follows
            // the byte for precision, high byte first: 4000 becomes 0F A0.
            uint8_t *const body = &jpeg[jpeg.size() - segment.body.size()];
            body[1] = uint8_t(height >> 8);
            body[2] = uint8_t(height);
        }
    }
}

// Without header and end marker.
ByteView scan_data(ByteView jpeg) {
    const Segment scan = header_segments(jpeg).back();
    const size_t start = scan.start + scan.whole.size();
    // The start of scan is the last header segment, and the 2 is the stripe's own end marker.
    return jpeg.subspan(start, jpeg.size() - start - 2);
}

} // namespace

// Every stripe of whole block rows gets a compressor of its own. Restart markers between them make one valid picture.
Bytes encode(const PixelView &picture, const EncodeOptions &options) {
    constexpr int largest = 65500, most_stripes = 16, smallest_stripe = 64 * 1024;
    if (picture.width < 1 || picture.height < 1 || picture.width > largest || picture.height > largest) {
        throw Error("a JPEG can't have this size");
    }
    // The side of the smallest unit a stripe can be cut into: with halved colours it covers 16
    // pixels, otherwise 8.
    const int block = picture.format == PixelFormat::grey || options.full_colour ? 8 : 16;
    const int blocks_a_row = (picture.width + block - 1) / block, block_rows = (picture.height + block - 1) / block;
    const int wanted =
        int(std::clamp<int64_t>(int64_t(picture.width) * picture.height / smallest_stripe, 1, most_stripes));
    // For 6000x4000 in halved colours there are 375 blocks a row and 250 rows, so 16 stripes of 16
    // rows and a restart interval of 6000. In very wide pictures the limit of the interval wins:
    // 8188 blocks a row allow only 8 rows a stripe, and there may then be more than 16 stripes.
    const int rows_a_stripe = std::min((block_rows + wanted - 1) / wanted, 65535 / blocks_a_row);
    const int stripes = (block_rows + rows_a_stripe - 1) / rows_a_stripe;

    std::vector<Encoded> parts(static_cast<size_t>(stripes));
    parallel_parts(stripes, [&](int stripe, int) {
        const int begin = stripe * rows_a_stripe * block;
        // Only the last stripe may end within a block row; a gap elsewhere would shift everything
        // below it.
        parts[size_t(stripe)] =
            encode_rows(picture, begin, std::min(begin + rows_a_stripe * block, picture.height), options);
    });

    size_t size = options.metadata.exif.size() + options.metadata.icc.size() + 8192;
    for (const Encoded &part : parts)
        size += part.size;
    Bytes jpeg;
    jpeg.reserve(size);
    append_header(jpeg, parts[0].view(), picture.height, stripes > 1 ? rows_a_stripe * blocks_a_row : 0,
                  options.metadata);
    for (int stripe = 0; stripe < stripes; ++stripe) {
        // The markers count from D0 to D7 and begin again, so stripes 1 and 9 both follow a D0.
        if (stripe > 0) jpeg.insert(jpeg.end(), {0xFF, uint8_t(0xD0 + (stripe - 1) % 8)});
        const ByteView data = scan_data(parts[size_t(stripe)].view());
        jpeg.insert(jpeg.end(), data.begin(), data.end());
    }
    jpeg.insert(jpeg.end(), {0xFF, 0xD9});
    return jpeg;
}

Bytes turned(ByteView jpeg, Turn turn, int quality) {
    // The colours stay as they are, because the metadata goes along and its profile still has to
    // fit them.
    Bytes result =
        encode(decode(jpeg, {.turn = turn, .to_srgb = false}), {.quality = quality, .metadata = read_metadata(jpeg)});
    // The pixels are turned now; with the old tag, viewers would turn them a second time.
    mark_upright(result);
    return result;
}

std::optional<Bytes> turned_lossless(ByteView jpeg, Turn turn) {
    // Indexed by the turn's number; entries 1 to 8 follow the Exif orientations, so 6 is a quarter
    // turn clockwise. by_tag has to be replaced by the tag's turn before the lookup.
    constexpr int operations[] = {TJXOP_NONE,      TJXOP_NONE,  TJXOP_HFLIP,      TJXOP_ROT180, TJXOP_VFLIP,
                                  TJXOP_TRANSPOSE, TJXOP_ROT90, TJXOP_TRANSVERSE, TJXOP_ROT270};
    const Handle handle(tjInitTransform(), tjDestroy);
    if (!handle) throw std::bad_alloc();
    if (turn == Turn::by_tag) turn = read_info(jpeg).turn;
    tjtransform transform{};
    transform.op = operations[int(turn)];
    // Makes the library fail rather than leave a strip unturned where a side that must move isn't
    // a whole number of blocks. At 16 pixels a block, a width of 1000 can't be mirrored.
    transform.options = TJXOPT_PERFECT;
    Encoded result;
    unsigned char *bytes = nullptr;
    unsigned long size = 0;
    const int failed = tjTransform(handle.get(), jpeg.data(), jpeg.size(), 1, &bytes, &size, &transform, 0);
    result.bytes.reset(bytes);
    // Empty for any failure, damaged input included, not just for an unsuitable size.
    if (failed || !bytes) return {};
    Bytes turned(bytes, bytes + size);
    mark_upright(turned);
    return turned;
}

} // namespace photo_jpeg
