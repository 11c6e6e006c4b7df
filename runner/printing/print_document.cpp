/*
 * Makes a PDF of one page with the photo at its final size and place. The header of the file gives
 * its size and orientation, from which one matrix is built that carries the unit square of the
 * picture onto the driver's page. The content then takes the cheapest way open to it: a plain JPEG
 * goes in as a file, a plain PNG as its packed rows, and everything else is decoded, laid on white
 * and added as pixels.
 */
#include "runner/printing/print_document.h"

#include "platform/pdf_page_writer/pdf_page_writer.h"
#include "platform/photo_jpeg/jpeg_markers.h"

#include <QColorSpace>
#include <QFile>
#include <QImageReader>
#include <QPainter>
#include <QtEndian>
#include <cmath>

namespace {

// A side of 100 mm has about 283.5 points.
constexpr double pointsPerMm = 72 / 25.4;
constexpr double largestPage = 14400;
constexpr qint64 largestPhoto = 100'000'000; // pixels

PrintError unreadable() { return {PrintError::Invalid, "无法读取有效打印照片或边距无效"}; }

struct JpegTraits {
    bool whole = false; // a file cut short would print half grey
    bool plain = false; // eight bits of grey or colour: what every printer's filter reads
    bool grey = false;
};

// All traits start as false, so a file without a frame header isn't plain, and one without a scan
// isn't whole.
JpegTraits inspectJpeg(const QByteArray &file) {
    JpegTraits traits;
    for (const photo_jpeg::Segment &segment : photo_jpeg::header_segments(photo_jpeg::view_of(file))) {
        // The number of colours is the sixth byte of the body, so a shorter one isn't read.
        if (photo_jpeg::is_frame_header(segment.marker) && segment.body.size() >= 6) {
            const int bits = segment.body[0], colours = segment.body[5];
            traits.plain = bits == 8 && (colours == 1 || colours == 3) && segment.marker <= 0xC2;
            traits.grey = colours == 1;
        }
        // An end marker before the scan belongs to something in the header, such as a thumbnail,
        // and says nothing about the picture.
        if (segment.marker == photo_jpeg::start_of_scan) // the picture itself, in which no end marker can stand
            traits.whole = file.lastIndexOf("\xFF\xD9") > qsizetype(segment.start);
    }
    return traits;
}

// Print servers take all colours as sRGB, so a phone's photo would come out pale.
QByteArray inSrgb(const QByteArray &jpeg) {
    // Untouched where possible, as encoding again costs quality.
    if (!photo_jpeg::needs_srgb(photo_jpeg::view_of(jpeg))) return jpeg;
    try {
        // The picture stays as it is stored, because `uprightMatrix` turns it on the page; turning
        // it here too would do so twice.
        const photo_jpeg::Picture picture =
            photo_jpeg::decode(photo_jpeg::view_of(jpeg), {.turn = photo_jpeg::Turn::none});
        const photo_jpeg::Bytes converted = photo_jpeg::encode(picture, {.quality = 97});
        return {reinterpret_cast<const char *>(converted.data()), qsizetype(converted.size())};
    } catch (const photo_jpeg::Error &) {
        throw unreadable();
    }
}

// From the picture as it is stored to the picture as it is seen, both filling the unit square.
PageMatrix uprightMatrix(QImageIOHandler::Transformations stored) {
    // The order matters: mirror, flip, then a quarter turn clockwise. A photo stored for 270
    // degrees has all three bits: mirror and flip make 180, the turn adds 90.
    PageMatrix matrix;
    if (stored & QImageIOHandler::TransformationMirror) matrix = matrix.then({-1, 0, 0, 1, 1, 0});
    if (stored & QImageIOHandler::TransformationFlip) matrix = matrix.then({1, 0, 0, -1, 0, 1});
    if (stored & QImageIOHandler::TransformationRotate90) matrix = matrix.then({0, -1, 1, 0, 0, 1});
    return matrix;
}

// The packed rows of a PNG with eight bits of red, green and blue and nothing to say about them: a PDF takes these as
// they are. Empty for all others.
QByteArray packedRows(const QByteArray &png) {
    constexpr int chunksAt = 8, dataAt = 8, aroundData = 12;
    static const QByteArrayList meaning{"iCCP", "gAMA", "cHRM", "tRNS", "eXIf"};
    QByteArray rows;
    for (qsizetype at = chunksAt; at + aroundData <= png.size();) {
        const auto length = qsizetype(qFromBigEndian<quint32>(png.constData() + at));
        // `mid` gives fewer bytes when a chunk claims more than the file has, which the next line
        // notices.
        const QByteArray name = png.mid(at + 4, 4), data = png.mid(at + dataAt, length);
        if (data.size() != length || meaning.contains(name)) return {};
        // After width and height come these five bytes exactly; pictures with alpha or interlacing
        // differ here and are decoded instead.
        if (name == "IHDR" && data.mid(8) != QByteArray::fromHex("0802000000")) return {};
        // The chunks are pieces of one compressed stream, so they are joined in the order of the
        // file.
        if (name == "IDAT") rows += data;
        if (name == "IEND") return rows;
        at += length + aroundData;
    }
    return {}; // cut short
}

// In points from the lower left corner, as PDF counts.
PhotoOnPage placeOnPage(const QSizeF &page, const QSizeF &photo, const PhotoLayout &layout) {
    const bool pageFits =
        page.width() > 0 && page.width() <= largestPage && page.height() > 0 && page.height() <= largestPage;
    // Written as a negation so that NaN, for which each comparison is false, is refused too.
    if (!pageFits || !(layout.scalePercent > 0 && layout.scalePercent <= 400))
        throw PrintError(PrintError::Invalid, "纸张或缩放参数无效");
    const auto place = placePhoto(page / pointsPerMm, photo, layout);
    if (!place) throw unreadable();
    const QRectF area(place->area.topLeft() * pointsPerMm, place->area.size() * pointsPerMm);
    // `placePhoto` measures from the top: on a page 432 high, an area that ends at 400 gets its
    // lower edge at 32.
    return {QRectF(area.x(), page.height() - area.bottom(), area.width(), area.height()), place->turned};
}

} // namespace

QByteArray makePrintDocument(const QString &photo, const PrintPaper &paper, const PhotoLayout &layout) {
    QFile file(photo);
    if (!file.open(QIODevice::ReadOnly)) throw unreadable();
    QImageReader reader(&file);
    const QSize stored = reader.size();
    // Checked from the header, before any pixels are decoded; 64 bits keep the product from
    // overflowing.
    if (stored.isEmpty() || qint64(stored.width()) * stored.height() > largestPhoto) throw unreadable();

    const auto transformation = reader.transformation();
    const bool sideways = transformation & QImageIOHandler::TransformationRotate90;
    const QSizeF page = paper.landscape ? paper.sheet().transposed() : paper.sheet();
    const PhotoOnPage place = placeOnPage(page, sideways ? stored.transposed() : stored, layout);

    // Each step works on the result of the one before: the turn within the unit square, the size
    // and place on the page as it is seen, the turn onto the upright sheet, the shift to where the
    // sheet lies on the driver's page. On a sheet of 288 x 432 lying across, the corner (432, 288)
    // lands at (0, 432).
    PageMatrix matrix;
    if (place.turned) matrix = {0, -1, 1, 0, 0, 1};
    matrix = matrix.then({place.area.width(), 0, 0, place.area.height(), place.area.x(), place.area.y()});
    if (paper.landscape) matrix = matrix.then({0, 1, -1, 0, paper.sheet().width(), 0});
    matrix = matrix.then({1, 0, 0, 1, paper.beside.left(), paper.beside.bottom()});

    PdfPageWriter writer(paper.size.width(), paper.size.height());
    const bool isJpeg = reader.format() == "jpeg";
    // The reader has moved on in the file while it read the header.
    file.seek(0);
    const QByteArray content = isJpeg || reader.format() == "png" ? file.readAll() : QByteArray();
    const JpegTraits jpeg = isJpeg ? inspectJpeg(content) : JpegTraits();
    const QByteArray rows = isJpeg ? QByteArray() : packedRows(content);
    if (isJpeg && !jpeg.whole) throw unreadable();
    if (jpeg.plain) {
        const QByteArray picture = jpeg.grey ? content : inSrgb(content);
        // The stored pixels go in as they are, so the orientation has to be part of the matrix.
        // The two other ways use `matrix` alone: a PNG with orientation data isn't packed, and
        // decoded pixels are upright already.
        writer.addJpeg({picture.constData(), size_t(picture.size())}, stored.width(), stored.height(), jpeg.grey,
                       uprightMatrix(transformation).then(matrix));
    } else if (!rows.isEmpty()) {
        writer.addPackedRows({rows.constData(), size_t(rows.size())}, stored.width(), stored.height(), matrix);
    } else {
        file.seek(0);
        // Four bytes for each pixel: 400,000,000 >> 20 is 381, and one more covers the rest. The
        // limit holds for the whole process.
        QImageReader::setAllocationLimit(int(largestPhoto * 4 >> 20) + 1); // Qt refuses pictures above 128 MB by itself
        QImageReader pixels(&file);
        pixels.setAutoTransform(true);
        const QImage image = pixels.read();
        if (image.isNull()) throw unreadable();
        QImage opaque(image.size(), QImage::Format_RGB888);
        // Transparent parts show this white, as the paper would.
        opaque.fill(Qt::white);
        QPainter(&opaque).drawImage(0, 0, image);
        // The profile comes from `image`, because the new `opaque` carries none.
        photo_jpeg::to_srgb(photo_jpeg::view_of(image.colorSpace().iccProfile()), opaque.bits(),
                            {opaque.width(), opaque.height()}, size_t(opaque.bytesPerLine()),
                            photo_jpeg::PixelFormat::rgb);
        writer.addPixels(opaque.constBits(), size_t(opaque.bytesPerLine()), opaque.width(), opaque.height(), matrix);
    }
    return QByteArray::fromStdString(writer.finish());
}
