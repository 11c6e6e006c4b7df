/*
 * Turns a photo's bytes into pixels and tells their format and size. The bytes alone choose the
 * reader: photo_jpeg for JPEG, libheif for HEIC and AVIF, Qt for the rest. Sizes known beforehand
 * are checked against mostPixels, so a huge photo is refused before its pixels take memory. What
 * libheif and Qt deliver goes through inSrgb. Damaged photos end in a Problem, whichever reader
 * found the damage.
 */
#include "pictures/photo_codec.h"

#include "base/problem.h"
#include "pictures/heif_photo.h"
#include "pictures/jpeg_codec.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <QBuffer>
#include <QColorSpace>
#include <QCoreApplication>
#include <QImageReader>
#include <memory>

namespace {

constexpr qint64 mostPixels = 100'000'000;

// Qt refuses pictures above 128 MB by itself, which is less than today's cameras give. Pages show pictures without
// asking anybody here, so this counts from the program's start.
void allowLargePictures() { QImageReader::setAllocationLimit(int(mostPixels * 4 >> 20) + 1); }
// 100 million pixels of 4 bytes are 381.47 MB. The shift cuts this to 381, so 1 is added and the
// limit becomes 382.
Q_COREAPP_STARTUP_FUNCTION(allowLargePictures)

Problem undecodable(const QString &reason = {}) { return Problem("照片解码失败", "undecodable_photo", reason); }

void refuseLarge(QSize size) {
    // Multiplied in 64 bits, as 50 000 x 50 000 doesn't fit an int. Qt's invalid size of -1 x -1
    // gives 1 and passes, which lets through formats that don't tell their size beforehand.
    if (qint64(size.width()) * size.height() > mostPixels) throw undecodable("too large");
}

bool isJpeg(const QByteArray &photo) { return photo.startsWith("\xFF\xD8\xFF"); }

// The picture lies in memory that the pool keeps for the next photo: fresh memory would cost more than the decoding.
QImage decodeJpeg(const QByteArray &photo, int longSide) {
    try {
        auto picture = std::make_unique<photo_jpeg::Picture>(
            photo_jpeg::decode(photo_jpeg::view_of(photo), {.max_side = longSide, .max_pixels = mostPixels}));
        const QImage result(
            picture->pixels.data(), picture->width, picture->height, qsizetype(picture->stride()), QImage::Format_RGB32,
            [](void *kept) { delete static_cast<photo_jpeg::Picture *>(kept); }, picture.get());
        // The QImage deletes the picture with its last copy, so the unique_ptr has to let go of
        // it, or it would be deleted twice.
        picture.release();
        return result;
    } catch (const photo_jpeg::Error &error) {
        throw undecodable(error.what());
    }
}

QImage inSrgb(QImage picture, const QByteArray &profile) {
    const bool isTransparent = picture.hasAlphaChannel();
    // The conversion works on plain colours; premultiplied ones would be shifted by their
    // transparency.
    picture.convertTo(isTransparent ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    photo_jpeg::to_srgb(photo_jpeg::view_of(profile), picture.bits(), {picture.width(), picture.height()},
                        size_t(picture.bytesPerLine()), photo_jpeg::PixelFormat::bgra);
    // The pixels are sRGB now, and a profile left on them could be applied a second time.
    picture.setColorSpace({});
    if (isTransparent) picture.convertTo(QImage::Format_ARGB32_Premultiplied);
    return picture;
}

// Qt's readers for everything else.
class Reader {
public:
    explicit Reader(const QByteArray &photo) {
        buffer_.setData(photo);
        buffer_.open(QIODevice::ReadOnly);
        const QByteArray format = photoFormat(photo);
        if (format.isEmpty()) throw Problem("无法识别照片格式", "no_photo");
        reader_.setDevice(&buffer_);
        reader_.setFormat(format);
        // Qt may use only the format found above, so it can't fall back to one that photoFormat
        // turns away.
        reader_.setAutoDetectImageFormat(false);
        reader_.setAutoTransform(true);
        refuseLarge(reader_.size());
    }
    QSize size() {
        const QSize stored = reader_.size();
        if (!stored.isValid()) return read().size(); // some formats tell it only in their pixels
        // The bit for 90 degrees is also set in a turn by 270, so both swap the sides: 4000 x 3000
        // becomes 3000 x 4000.
        return reader_.transformation() & QImageIOHandler::TransformationRotate90 ? stored.transposed() : stored;
    }
    QImage read() {
        QImage picture = reader_.read();
        if (picture.isNull()) throw undecodable(reader_.errorString());
        const QByteArray profile = picture.colorSpace().iccProfile();
        return inSrgb(std::move(picture), profile); // a second owner would cost a copy of all pixels
    }

private:
    // Stands before reader_, so it is destroyed after the reader that uses it as its device.
    QBuffer buffer_;
    QImageReader reader_;
};

QImage readWhole(const QByteArray &photo) {
    if (!isHeif(photo)) return Reader(photo).read();
    // The header gives the size, so this comes before the costly decoding.
    refuseLarge(heifSize(photo));
    HeifPicture picture = decodeHeif(photo);
    return inSrgb(std::move(picture.pixels), picture.colour);
}

} // namespace

QByteArray photoFormat(const QByteArray &photo) {
    if (isHeif(photo)) return "heic";
    QBuffer buffer;
    buffer.setData(photo);
    buffer.open(QIODevice::ReadOnly);
    const QByteArray format = QImageReader::imageFormat(&buffer);
    // Drawings and documents count as unknown, and Reader refuses them because of the empty
    // format.
    return QByteArrayList{"svg", "svgz", "pdf"}.contains(format) ? QByteArray() : format;
}

QString photoExtension(const QByteArray &photo) {
    const QByteArray format = photoFormat(photo);
    return format == "jpeg" ? ".jpg" : "." + format;
}

QSize photoSize(const QByteArray &photo) {
    if (isHeif(photo)) return heifSize(photo);
    if (!isJpeg(photo)) return Reader(photo).size();
    try {
        // Gives the sides as they are after turning, read without decoding the pixels.
        const photo_jpeg::Size size = photo_jpeg::read_info(photo_jpeg::view_of(photo)).upright();
        return {size.width, size.height};
    } catch (const photo_jpeg::Error &error) {
        throw undecodable(error.what());
    }
}

QImage decodePhoto(const QByteArray &photo, int longSide) {
    // A JPEG is made smaller while it is decoded; the other formats are read whole and scaled
    // afterwards.
    if (isJpeg(photo)) return decodeJpeg(photo, longSide);
    const QImage picture = readWhole(photo);
    // 0 or less means no limit, and small photos are never enlarged. With 1500, a photo of 6000 x
    // 4000 becomes 1500 x 1000.
    if (longSide <= 0 || std::max(picture.width(), picture.height()) <= longSide) return picture;
    return picture.scaled(longSide, longSide, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

QByteArray asJpeg(const QByteArray &photo) {
    // A JPEG comes back byte for byte, because compressing it again would cost quality.
    return photoFormat(photo) == "jpeg" ? photo : compressJpeg(decodePhoto(photo), 97);
}
