#pragma once

#include "platform/photo_jpeg/photo_jpeg.h"

namespace photo_jpeg {

// One part of a JPEG's header: from the byte FF on, with its length field.
struct Segment {
    uint8_t marker = 0;
    size_t start = 0;
    ByteView whole, body; // `body` without marker and length
};

// All segments up to the first scan, whose header is the last one. Ends early where lengths don't fit.
std::vector<Segment> header_segments(ByteView jpeg);

constexpr uint8_t start_of_scan = 0xDA, restart_interval = 0xDD;
bool is_frame_header(uint8_t marker);

// Where the two bytes of the orientation tag lie, counted from the start of `exif` ("Exif\0\0" included).
struct OrientationTag {
    size_t position = 0;
    bool little_endian = false;
    int value = 1;
};
std::optional<OrientationTag> find_orientation(ByteView exif);

// Where the four bytes lie that lead to the directory of the camera's small picture, counted like the tag's position.
std::optional<size_t> find_thumbnail_link(ByteView exif);

// Cameras that are set to Adobe's colours write no profile, only this remark.
bool means_adobe_rgb(ByteView exif);

bool is_exif(const Segment &segment);
Bytes collect_icc(std::span<const Segment> segments);

// How the photo's colours are meant, as its ICC profile or its EXIF tells. Empty when neither does, which means sRGB.
Bytes colour_profile(std::span<const Segment> segments);

// As segments of a JPEG's header.
void append_metadata(Bytes &jpeg, const Metadata &metadata);

// What remains of a size when its longer side is at most `max_side`; 0 keeps it.
Size fitted(Size size, int max_side);

inline int read_big16(const uint8_t *at) { return at[0] << 8 | at[1]; }

} // namespace photo_jpeg
