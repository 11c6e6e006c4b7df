/*
 * Packs an image as a PNG by cutting it into bands of 256 rows that are filtered and deflated in
 * parallel. packPng gives each band to pack, which leaves a headerless piece of deflate data, its
 * checksum and its unpacked length in the Band. Joined in row order and framed with one header and
 * one combined checksum, the pieces form a single zlib stream in one IDAT chunk. Alpha is dropped.
 */
#include "printing/icc/packed_png.h"

#include <QtConcurrent>
#include <QtEndian>
#include <zlib.h>

namespace {

// A part of the picture's rows, packed by itself: such parts may follow each other in one stream.
struct Band {
    int first = 0, rows = 0;
    bool isLast = false;
    QByteArray packed;
    uLong checksum = 0;
    qsizetype length = 0; // unpacked
};

int paeth(int left, int up, int corner) {
    // The estimate is left + up - corner, and these are its distances from the three. Left 10, up
    // 20 and corner 12 give 18, with distances 8, 2 and 6, so up is taken. Ties go to left, then
    // up, as PNG readers expect.
    const int toLeft = std::abs(up - corner), toUp = std::abs(left - corner),
              toCorner = std::abs(left + up - 2 * corner);
    return toLeft <= toUp && toLeft <= toCorner ? left : toUp <= toCorner ? up : corner;
}

// Each row holds how far it is from what its neighbours let expect.
QByteArray filteredRows(const QImage &image, const Band &band) {
    constexpr uchar paethFilter = 4;
    const int width = image.width();
    const QByteArray blank(qsizetype(width) * 4, '\0');
    QByteArray rows((qsizetype(width) * 3 + 1) * band.rows, Qt::Uninitialized);
    auto *out = reinterpret_cast<uchar *>(rows.data());
    for (int y = band.first; y < band.first + band.rows; ++y) {
        const uchar *row = image.constScanLine(y);
        // A band's first row still looks at the last row of the band before. The image is only
        // read, so no band waits for another.
        const uchar *above = y > 0 ? image.constScanLine(y - 1) : reinterpret_cast<const uchar *>(blank.constData());
        *out++ = paethFilter;
        // The first pixel has no neighbours to its left. They count as zero, which makes the byte
        // above the prediction.
        for (int colour = 0; colour < 3; ++colour)
            *out++ = uchar(row[colour] - above[colour]);
        for (int x = 1; x < width; ++x)
            for (int at = 4 * x; at < 4 * x + 3; ++at)
                *out++ = uchar(row[at] - paeth(row[at - 4], above[at], above[at - 4]));
    }
    return rows;
}

void pack(const QImage &image, Band &band) {
    QByteArray rows = filteredRows(image, band);
    band.length = rows.size();
    band.checksum =
        adler32(adler32(0, nullptr, 0), reinterpret_cast<const Bytef *>(rows.constData()), uInt(rows.size()));
    z_stream stream{};
    constexpr int rawStream = -15, memory = 9;
    deflateInit2(&stream, Z_BEST_SPEED, Z_DEFLATED, rawStream, memory, Z_DEFAULT_STRATEGY);
    band.packed.resize(qsizetype(deflateBound(&stream, uLong(rows.size()))) + 16);
    stream.next_in = reinterpret_cast<Bytef *>(rows.data());
    stream.avail_in = uInt(rows.size());
    stream.next_out = reinterpret_cast<Bytef *>(band.packed.data());
    stream.avail_out = uInt(band.packed.size());
    // A sync flush ends on a whole byte without closing the stream, so the next band can follow.
    // Only the last band may write the closing block.
    deflate(&stream, band.isLast ? Z_FINISH : Z_SYNC_FLUSH);
    band.packed.truncate(qsizetype(stream.total_out));
    deflateEnd(&stream);
}

QByteArray bigEndian(quint32 value) {
    value = qToBigEndian(value);
    return {reinterpret_cast<const char *>(&value), sizeof value};
}

QByteArray chunk(const QByteArray &name, const QByteArray &data) {
    const QByteArray body = name + data;
    const uLong checksum = crc32(0, reinterpret_cast<const Bytef *>(body.constData()), uInt(body.size()));
    return bigEndian(quint32(data.size())) + body + bigEndian(quint32(checksum));
}

} // namespace

QByteArray packPng(const QImage &image) {
    constexpr int rowsOfBand = 256;
    QList<Band> bands;
    for (int y = 0; y < image.height(); y += rowsOfBand)
        bands << Band{y, std::min(rowsOfBand, image.height() - y), y + rowsOfBand >= image.height(), {}, 0, 0};
    QtConcurrent::blockingMap(bands, [&image](Band &band) { pack(image, band); });

    QByteArray data = QByteArray::fromHex("7801");
    uLong checksum = adler32(0, nullptr, 0);
    for (const Band &band : bands) {
        data += band.packed;
        // Works only in row order, and needs the unpacked length of the band that is added.
        checksum = adler32_combine(checksum, band.checksum, z_off_t(band.length));
    }
    data += bigEndian(quint32(checksum));
    const QByteArray form = bigEndian(quint32(image.width())) + bigEndian(quint32(image.height())) +
                            QByteArray::fromHex("0802000000"); // eight bits of red, green and blue
    return QByteArray::fromHex("89504e470d0a1a0a") + chunk("IHDR", form) + chunk("IDAT", data) + chunk("IEND", {});
}
