/*
 * Gets a picture's size and EXIF orientation in one walk through the segments before the picture
 * data, with each TIFF number checked against the block's end, so that a block cut short gives
 * nothing.
 */
#include "photos/jpeg_header.h"

#include "photos/jpeg_segments.h"

#include <QtEndian>

namespace {

// The numbers of a TIFF block, in its own byte order; nothing beyond its end.
class TiffReader {
public:
    explicit TiffReader(QByteArrayView block) : block_(block), isLittle_(block.startsWith("II")) {}

    // The 42 also confirms the byte order: read the wrong way round it would be 10752.
    bool isValid() const { return (isLittle_ || block_.startsWith("MM")) && number<quint16>(2) == 42; }

    template <class T>
    std::optional<T> number(qsizetype at) const {
        if (at < 0 || at + qsizetype(sizeof(T)) > block_.size()) return {};
        return isLittle_ ? qFromLittleEndian<T>(block_.data() + at) : qFromBigEndian<T>(block_.data() + at);
    }

private:
    QByteArrayView block_;
    bool isLittle_;
};

std::optional<int> orientationInExif(QByteArrayView payload) {
    if (payload.size() < 14 || !payload.startsWith("Exif")) return {};
    // Offsets count from the start of the TIFF block, behind "Exif" and two more bytes.
    const TiffReader tiff(payload.sliced(6));
    if (!tiff.isValid()) return {};
    const qsizetype directory = tiff.number<quint32>(4).value_or(0);
    const int entries = tiff.number<quint16>(directory).value_or(0);
    for (int i = 0; i < entries; ++i) {
        // With the directory at 8, the second entry begins at 8 + 2 + 12 = 22.
        const qsizetype entry = directory + 2 + 12 * i;
        // These are the entry's last four bytes. If they can be read, so can all before them, and
        // the value below may be dereferenced.
        if (!tiff.number<quint32>(entry + 8)) return {};
        if (tiff.number<quint16>(entry) != 0x0112 || tiff.number<quint16>(entry + 2) != 3) continue;
        const int orientation = *tiff.number<quint16>(entry + 8);
        return orientation >= 1 && orientation <= 8 ? std::optional(orientation) : std::nullopt;
    }
    return {};
}

bool isFrameHeader(quint8 marker) {
    return marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
}

} // namespace

JpegHeader readJpegHeader(QByteArrayView jpeg) {
    JpegHeader header;
    forEachJpegSegment(jpeg, [&](quint8 marker, QByteArrayView payload) {
        // Other data such as XMP also comes in E1 segments; it gives nothing, and the next one is
        // tried.
        if (marker == 0xE1 && !header.orientation) header.orientation = orientationInExif(payload);
        if (isFrameHeader(marker) && header.width == 0 && payload.size() >= 5) {
            header.height = qFromBigEndian<quint16>(payload.data() + 1);
            header.width = qFromBigEndian<quint16>(payload.data() + 3);
        }
        return true;
    });
    return header;
}
