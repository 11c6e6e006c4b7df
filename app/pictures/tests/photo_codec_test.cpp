/*
 * Checks the photo codec on pictures made in memory: small ones as JPEG and PNG, and a HEIC that
 * libheif encodes with a rotation and a colour profile. The helpers build the encoded bytes; the
 * tests pass them to photoFormat, photoSize and decodePhoto and compare sizes, a few pixels and
 * the texts of errors. failureOf turns a thrown Problem into its text, so that a refusal can be
 * compared like a value, with "none" for a photo that was read. Only the test with the drawing
 * writes to disk, into a temporary folder.
 */
#include "pictures/photo_codec.h"

#include "base/problem.h"
#include "pictures/jpeg_codec.h"

#include <QBuffer>
#include <QColorSpace>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <libheif/heif.h>
#include <memory>

namespace {

// Red tells the column and green the row, so a pixel's colour shows which part of the picture it
// came from; blue is 80 everywhere.
QImage gradient(int width, int height) {
    QImage picture(width, height, QImage::Format_RGB32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.setPixel(x, y, qRgb(x * 255 / width, y * 255 / height, 80));
    return picture;
}

QByteArray png(const QImage &picture) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    picture.save(&buffer, "PNG");
    return bytes;
}

// As a phone writes it that was held upright: lying, with a note to turn it.
QByteArray heic(const QImage &picture) {
    const std::unique_ptr<heif_context, decltype(&heif_context_free)> file(heif_context_alloc(), heif_context_free);
    heif_image *image = nullptr;
    heif_image_create(picture.width(), picture.height(), heif_colorspace_RGB, heif_chroma_interleaved_RGB, &image);
    heif_image_add_plane(image, heif_channel_interleaved, picture.width(), picture.height(), 8);
    int stride = 0;
    uint8_t *const rows = heif_image_get_plane(image, heif_channel_interleaved, &stride);
    const QImage rgb = picture.convertToFormat(QImage::Format_RGB888);
    // Copied row by row, because both libheif and QImage may pad their rows beyond the 3 * width
    // bytes that hold pixels.
    for (int y = 0; y < rgb.height(); ++y)
        std::copy_n(rgb.constScanLine(y), 3 * rgb.width(), rows + y * stride);
    // Without the profile a reader couldn't tell these colours from sRGB ones and would have
    // nothing to convert.
    const QByteArray icc = picture.colorSpace().iccProfile();
    heif_image_set_raw_color_profile(image, "prof", icc.constData(), size_t(icc.size()));

    heif_encoder *encoder = nullptr;
    heif_context_get_encoder_for_format(file.get(), heif_compression_HEVC, &encoder);
    heif_encoder_set_lossy_quality(encoder, 95);
    heif_encoding_options *const options = heif_encoding_options_alloc();
    // Only the note is written, the pixels stay as they lie: 320 by 200 here has to be read as 200
    // by 320.
    options->image_orientation = heif_orientation_rotate_90_cw;
    heif_context_encode_image(file.get(), image, encoder, options, nullptr);
    heif_encoding_options_free(options);
    heif_encoder_release(encoder);
    heif_image_release(image);

    QByteArray bytes;
    // libheif hands the encoded file to this function; `target` is the last argument of
    // heif_context_write, here the address of `bytes`. The leading 1 is the version of the
    // heif_writer struct.
    heif_writer writer{1, [](heif_context *, const void *data, size_t size, void *target) {
                           static_cast<QByteArray *>(target)->append(static_cast<const char *>(data), qsizetype(size));
                           return heif_error{heif_error_Ok, heif_suberror_Unspecified, ""};
                       }};
    heif_context_write(file.get(), &writer, &bytes);
    return bytes;
}

std::string failureOf(const QByteArray &photo) {
    try {
        decodePhoto(photo);
        return "none";
    } catch (const Problem &problem) {
        return problem.text().toStdString();
    }
}

} // namespace

// Pages show them without this codec, so nobody has to read one first.
TEST(PhotoCodec, LargePicturesAreAllowedFromTheStart) {
    // Mono keeps the test's own picture at 36 million bits, 4.5 MB. Qt's reader counts at least 32
    // bits a pixel against its allocation limit, though, so this one weighs 6000 * 6000 * 4 bytes,
    // 144 MB.
    QBuffer file;
    QImage(6000, 6000, QImage::Format_Mono).save(&file, "PNG");
    EXPECT_FALSE(QImage::fromData(file.data()).isNull());
}

TEST(PhotoCodec, ReadsJpegAndPngAtAnySize) {
    for (const QByteArray &photo : {compressJpeg(gradient(300, 200), 97), png(gradient(300, 200))}) {
        EXPECT_EQ(photoSize(photo), QSize(300, 200));
        EXPECT_EQ(decodePhoto(photo, 1000).size(), QSize(300, 200));
        const QImage small = decodePhoto(photo, 30);
        ASSERT_EQ(small.size(), QSize(30, 20));
        // Pixel 15 of 30 averages the columns 150 to 159 of 300: 154.5 * 255 / 300 is about 131.
        // In the same way the rows 100 to 109 of 200 give 104.5 * 255 / 200, about 133.
        EXPECT_NEAR(qRed(small.pixel(15, 10)), 131, 6);
        EXPECT_NEAR(qGreen(small.pixel(15, 10)), 133, 6);
    }
}

TEST(PhotoCodec, ReadsPhonesPhotosUprightAndInTheirColours) {
    QImage lying(320, 200, QImage::Format_RGB32);
    lying.fill(qRgb(200, 100, 80));
    for (int y = 0; y < lying.height(); ++y)
        for (int x = 0; x < 80; ++x)
            lying.setPixel(x, y, qRgb(20, 20, 20));
    lying.setColorSpace(QColorSpace::DisplayP3);
    const QByteArray photo = heic(lying);
    EXPECT_EQ(photoFormat(photo), "heic");
    EXPECT_EQ(photoSize(photo), QSize(200, 320));
    const QImage read = decodePhoto(photo, 160);
    // The upright 200 by 320 is halved to bring its longer side to 160. The dark strip of 80
    // columns has become the top 80 rows, now 40, so row 10 lies well inside it.
    ASSERT_EQ(read.size(), QSize(100, 160));
    EXPECT_LT(qRed(read.pixel(50, 10)), 40) << "what lay at the left stands at the top";
    // The PNG carries the same profile but no rotation. Three quarters along both sides lies
    // outside the dark strip in either picture: row 120 of 160 in the HEIC, column 240 of 320 in
    // the PNG.
    for (const QImage &picture : {read, decodePhoto(png(lying))}) {
        const QRgb skin = picture.pixel(picture.width() * 3 / 4, picture.height() * 3 / 4);
        // Display P3 has a stronger red than sRGB, so the same colour needs more red and less
        // green and blue there. Unconverted, red would still be 200 and miss 216 by more than the
        // 6 allowed.
        EXPECT_NEAR(qRed(skin), 216, 6);
        EXPECT_NEAR(qGreen(skin), 96, 6);
        EXPECT_NEAR(qBlue(skin), 75, 6);
    }
    EXPECT_EQ(failureOf(photo.first(photo.size() / 2)), "照片解码失败");
}

TEST(PhotoCodec, KeepsTransparencyPremultiplied) {
    QImage picture(8, 8, QImage::Format_ARGB32);
    picture.fill(qRgba(200, 100, 50, 128));
    const QImage read = decodePhoto(png(picture));
    // Premultiplying scales the colours by alpha, a red of 200 to about 100, but leaves alpha
    // itself at 128.
    EXPECT_EQ(read.format(), QImage::Format_ARGB32_Premultiplied);
    EXPECT_EQ(qAlpha(read.pixel(3, 3)), 128);
}

TEST(PhotoCodec, SaysWhyAPhotoIsRefused) {
    const QByteArray jpeg = compressJpeg(gradient(300, 200), 97);
    EXPECT_EQ(failureOf("no photo at all"), "无法识别照片格式");
    EXPECT_EQ(failureOf({}), "无法识别照片格式");
    // Half a file still has the first bytes that name its format, so it is recognised and fails
    // only in decoding.
    EXPECT_EQ(failureOf(jpeg.first(jpeg.size() / 2)), "照片解码失败");
    EXPECT_THROW(compressJpeg({}, 97), std::exception);
}

TEST(PhotoCodec, NeverReadsThePicturesThatADrawingNames) {
    const QTemporaryDir folder;
    const QString secret = folder.filePath("secret.png");
    gradient(30, 20).save(secret);
    const QByteArray drawing = R"(<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"
        xmlns:xlink="http://www.w3.org/1999/xlink"><image width="30" height="20" xlink:href=")" +
                               secret.toUtf8() + R"("/></svg>)";
    // Makes sure first that the drawing really names a picture that can be read: the blue of 80
    // comes from gradient(). Without this the refusals below would prove nothing.
    ASSERT_GT(qBlue(QImage::fromData(drawing).pixel(15, 10)), 70) << "Qt's own reader does";
    EXPECT_EQ(failureOf(drawing), "无法识别照片格式");
    EXPECT_THROW(photoSize(drawing), std::exception);
}
