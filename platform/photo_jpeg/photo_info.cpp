/*
 * Answers questions about a photo from its header alone and sets its orientation tag to upright.
 * Everything starts from header_segments(), so no pixel is decoded. decoded_size() combines a
 * result of read_info() with the caller's options, read_metadata() changes a copy of the EXIF, and
 * mark_upright() changes the photo's own bytes.
 */
#include "platform/photo_jpeg/jpeg_markers.h"

#include <algorithm>
#include <cmath>

namespace photo_jpeg {
namespace {

// Relies on the order of Turn: the values from `transpose` on are those that swap the sides.
Size turned_size(Size size, Turn turn) { return turn >= Turn::transpose ? Size{size.height, size.width} : size; }

} // namespace

Size fitted(Size size, int max_side) {
    const int longer = std::max(size.width, size.height);
    if (max_side <= 0 || longer <= max_side) return size;
    const double scale = double(max_side) / longer;
    // Without the lower bound, 10000 x 3 fitted to 100 would get a height of 0.
    return {std::max(1, int(std::lround(size.width * scale))), std::max(1, int(std::lround(size.height * scale)))};
}

Size Info::upright() const { return turned_size(stored, turn); }

Info read_info(ByteView jpeg) {
    Info info;
    for (const Segment &segment : header_segments(jpeg)) {
        if (is_exif(segment)) {
            if (const auto tag = find_orientation(segment.body)) info.turn = Turn(tag->value);
        } else if (is_frame_header(segment.marker) && segment.body.size() >= 6) {
            // The frame header names the height before the width.
            info.stored = {read_big16(&segment.body[3]), read_big16(&segment.body[1])};
            info.components = segment.body[5];
            info.progressive = segment.marker == 0xC2;
        }
    }
    // Bytes that are no JPEG give no segments, so they end here too.
    if (info.stored.width == 0 || info.stored.height == 0) throw Error("not a JPEG photo, or its header is damaged");
    return info;
}

Size decoded_size(const Info &info, const DecodeOptions &options) {
    return turned_size(fitted(info.stored, options.max_side), options.turn == Turn::by_tag ? info.turn : options.turn);
}

Metadata read_metadata(ByteView jpeg) {
    const std::vector<Segment> segments = header_segments(jpeg);
    Metadata metadata{{}, collect_icc(segments)};
    const auto exif = std::ranges::find_if(segments, is_exif);
    if (exif == segments.end()) return metadata;
    metadata.exif.assign(exif->body.begin(), exif->body.end());
    if (const auto tag = find_orientation(metadata.exif)) {
        // Writes the number 1 in the EXIF's own byte order: 01 00 for little-endian, 00 01
        // otherwise.
        metadata.exif[tag->position] = tag->little_endian;
        metadata.exif[tag->position + 1] = !tag->little_endian;
    }
    return metadata;
}

void mark_upright(std::span<uint8_t> jpeg) {
    for (const Segment &segment : header_segments(jpeg)) {
        if (!is_exif(segment)) continue;
        // Skips marker and length, so that positions count from "Exif" as the find functions
        // expect.
        const std::span<uint8_t> exif = jpeg.subspan(segment.start + 4, segment.body.size());
        // A link of 0 means that no further directory follows. The small picture's bytes stay, and
        // the file keeps its size.
        if (const auto link = find_thumbnail_link(exif)) std::ranges::fill(exif.subspan(*link, 4), uint8_t(0));
        const auto tag = find_orientation(exif);
        if (!tag) continue;
        exif[tag->position] = tag->little_endian;
        exif[tag->position + 1] = !tag->little_endian;
    }
}

} // namespace photo_jpeg
