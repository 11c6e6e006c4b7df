/*
 * Splits a JPEG's header into segments, reads single entries of the EXIF and gathers or writes the
 * colour profile. header_segments() comes first: its segments are views into the caller's bytes,
 * which must outlive them, and collect_icc() works on that list. The EXIF functions take a
 * segment's body and go through ExifReader, which answers positions beyond the end with 0 or
 * nothing, so that damaged directories end the search.
 */
#include "platform/photo_jpeg/jpeg_markers.h"

#include <algorithm>
#include <cstring>

namespace photo_jpeg {
namespace {

constexpr uint8_t app1 = 0xE1, app2 = 0xE2;
constexpr char exif_name[6] = {'E', 'x', 'i', 'f', 0, 0};
constexpr char icc_name[12] = "ICC_PROFILE";
// The name takes 12 bytes with its closing zero, then come the part's number and the count of
// parts. A length field has 16 bits and counts its own two bytes, which leaves 65533 for the body.
constexpr size_t icc_header = sizeof icc_name + 2, largest_body = 65533;

bool starts_with(ByteView bytes, std::span<const char> name) {
    return bytes.size() >= name.size() && std::memcmp(bytes.data(), name.data(), name.size()) == 0;
}

// Finds entries in the directories of a photo's EXIF. Positions count from its start, "Exif\0\0" included.
class ExifReader {
public:
    explicit ExifReader(ByteView exif) : exif_(exif), little_(exif.size() > tiff && exif[tiff] == 'I') {}

    bool is_little() const { return little_; }
    // The bytes 01 02 give 513 in little-endian order and 258 in big-endian order.
    size_t number(size_t at, size_t bytes) const { // 0 beyond the end
        size_t value = 0;
        for (size_t i = 0; i < bytes && at + bytes <= exif_.size(); ++i)
            value |= size_t(exif_[at + i]) << 8 * (little_ ? i : bytes - 1 - i);
        return value;
    }
    // Pointers in EXIF count from the byte order mark, 6 bytes behind the start of `exif_`: a
    // pointer of 8 means position 14.
    size_t directory_at(size_t pointer) const { return tiff + number(pointer, 4); }
    // Asks for "II" or "MM" and then the number 42. The directory's own position isn't checked
    // here, since number() and find() cope with one beyond the end.
    std::optional<size_t> first_directory() const {
        if (exif_.size() < tiff + 8 || exif_[tiff] != exif_[tiff + 1]) return {};
        if ((!little_ && exif_[tiff] != 'M') || number(tiff + 2, 2) != 42) return {};
        return directory_at(tiff + 4);
    }
    // An entry has 12 bytes: tag, type, count, and the value or where it lies.
    std::optional<size_t> find(std::optional<size_t> directory, size_t tag) const {
        // A missing directory counts as one without entries, so lookups can be chained without
        // checks between them.
        const size_t entries = directory ? number(*directory, 2) : 0;
        for (size_t i = 0; i < entries; ++i) {
            const size_t entry = *directory + 2 + 12 * i;
            // Whoever gets an entry may therefore touch all of its 12 bytes, and callers rely on
            // this when they read or overwrite the value at +8.
            if (entry + 12 > exif_.size()) break;
            if (number(entry, 2) == tag) return entry;
        }
        return {};
    }

private:
    static constexpr size_t tiff = sizeof exif_name;
    ByteView exif_;
    bool little_;
};

void append_segment(Bytes &jpeg, uint8_t marker, ByteView head, ByteView body) {
    // Counts itself but not the marker. Callers keep head and body within `largest_body`, or the
    // length would not fit into its two bytes.
    const size_t length = head.size() + body.size() + 2;
    for (const size_t byte : {size_t(0xFF), size_t(marker), length >> 8, length & 0xFF})
        jpeg.push_back(uint8_t(byte));
    jpeg.insert(jpeg.end(), head.begin(), head.end());
    jpeg.insert(jpeg.end(), body.begin(), body.end());
}

} // namespace

bool is_frame_header(uint8_t marker) {
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

std::vector<Segment> header_segments(ByteView jpeg) {
    std::vector<Segment> segments;
    if (jpeg.size() < 4 || jpeg[0] != 0xFF || jpeg[1] != 0xD8) return segments;
    for (size_t at = 2; at + 4 <= jpeg.size();) {
        const uint8_t marker = jpeg[at + 1];
        // Moving on by a single byte finds the next marker after any number of stray ones.
        if (jpeg[at] != 0xFF || marker == 0xFF) { // fill bytes, and the garbage that some webcams leave
            ++at;
            continue;
        }
        if (marker <= 0x01 || (marker >= 0xD0 && marker <= 0xD8)) { // stand alone
            at += 2;
            continue;
        }
        const size_t length = size_t(read_big16(&jpeg[at + 2]));
        // The loop's condition guarantees that the subtraction can't wrap. A length of 16 means a
        // body of 14 bytes and 18 bytes in `whole`.
        if (marker == 0xD9 || length < 2 || length > jpeg.size() - at - 2) break;
        segments.push_back({marker, at, jpeg.subspan(at, length + 2), jpeg.subspan(at + 4, length - 2)});
        if (marker == start_of_scan) break;
        at += length + 2;
    }
    return segments;
}

bool is_exif(const Segment &segment) { return segment.marker == app1 && starts_with(segment.body, exif_name); }

std::optional<OrientationTag> find_orientation(ByteView exif) {
    const ExifReader reader(exif);
    const std::optional<size_t> entry = reader.find(reader.first_directory(), 0x0112);
    // Type 3 with a count of 1 is a single 16-bit number, which lies in the entry itself and not
    // elsewhere.
    if (!entry || reader.number(*entry + 2, 2) != 3 || reader.number(*entry + 4, 4) != 1) return {};
    const int value = int(reader.number(*entry + 8, 2));
    // A value outside 1 to 8 is reported as 1, yet its position is still given, so that it can be
    // overwritten.
    return OrientationTag{*entry + 8, reader.is_little(), value >= 1 && value <= 8 ? value : 1};
}

std::optional<size_t> find_thumbnail_link(ByteView exif) {
    const ExifReader reader(exif);
    const std::optional<size_t> directory = reader.first_directory();
    // The link follows the last entry: a directory at 14 with 10 entries has it at 14 + 2 + 120 =
    // 136. Without a directory the position is the end, which fails the test below.
    const size_t link = directory ? *directory + 2 + 12 * reader.number(*directory, 2) : exif.size();
    return link + 4 <= exif.size() ? std::optional(link) : std::nullopt;
}

bool means_adobe_rgb(ByteView exif) {
    const ExifReader reader(exif);
    std::optional<size_t> directory = reader.first_directory();
    for (const size_t pointer : {0x8769, 0xA005}) { // to what the camera tells, and there to the rules it follows
        const std::optional<size_t> entry = reader.find(directory, pointer);
        directory = entry ? std::optional(reader.directory_at(*entry + 8)) : std::nullopt;
    }
    const std::optional<size_t> rule = reader.find(directory, 1);
    // Three letters and a zero fit into the value's four bytes, so the text stands in the entry
    // itself.
    return rule && std::memcmp(&exif[*rule + 8], "R03", 3) == 0;
}

// Puts the parts in place by their numbers, which count from 1, so their order in the file doesn't
// matter. When a number comes twice, the later part wins.
Bytes collect_icc(std::span<const Segment> segments) {
    std::vector<ByteView> parts;
    size_t expected = 0;
    for (const Segment &segment : segments) {
        if (segment.marker != app2 || segment.body.size() < icc_header || !starts_with(segment.body, icc_name))
            continue;
        const size_t number = segment.body[icc_header - 2];
        expected = segment.body[icc_header - 1];
        if (number == 0 || number > expected) return {};
        parts.resize(std::max(parts.size(), number));
        parts[number - 1] = segment.body.subspan(icc_header);
    }
    Bytes profile;
    for (const ByteView part : parts) {
        // A number that never came has left an empty view here. Missing parts at the end show in
        // the comparison with `expected` instead.
        if (part.empty()) return {};
        profile.insert(profile.end(), part.begin(), part.end());
    }
    return parts.size() == expected ? profile : Bytes();
}

void append_metadata(Bytes &jpeg, const Metadata &metadata) {
    if (!metadata.exif.empty() && metadata.exif.size() <= largest_body) append_segment(jpeg, app1, {}, metadata.exif);
    constexpr size_t part = largest_body - icc_header;
    // Rounds up: 100000 bytes make two parts, of 65519 and 34481 bytes. An empty profile makes
    // none.
    const size_t parts = (metadata.icc.size() + part - 1) / part;
    // Number and count have one byte each, so a larger profile is left out as a whole.
    if (parts > 255) return;
    for (size_t i = 0; i < parts; ++i) {
        uint8_t head[icc_header];
        std::memcpy(head, icc_name, sizeof icc_name);
        head[icc_header - 2] = uint8_t(i + 1);
        head[icc_header - 1] = uint8_t(parts);
        append_segment(jpeg, app2, head,
                       ByteView(metadata.icc).subspan(i * part).first(std::min(part, metadata.icc.size() - i * part)));
    }
}

} // namespace photo_jpeg
