/*
 * Tries the photo decoder with pictures made in memory. gradient() gives colours that can be
 * worked out for each pixel, png() packs a picture into bytes, and failureOf() turns a refusal
 * into its message, or "none" if the photo was read.
 */
#include "ui/photo_codec.h"

#include "ui/jpeg_codec.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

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

std::string failureOf(const QByteArray &photo) {
    try {
        decodePhoto(photo);
        return "none";
    } catch (const std::exception &error) {
        return error.what();
    }
}

} // namespace

TEST(PhotoCodec, ReadsJpegAndPngAtAnySize) {
    for (const QByteArray &photo : {compressJpeg(gradient(300, 200), 97), png(gradient(300, 200))}) {
        EXPECT_EQ(photoSize(photo), QSize(300, 200));
        // A limit above the photo's own size doesn't enlarge it.
        EXPECT_EQ(decodePhoto(photo, 1000).size(), QSize(300, 200));
        const QImage small = decodePhoto(photo, 30);
        ASSERT_EQ(small.size(), QSize(30, 20));
        // This pixel stands for x 150 to 159 and y 100 to 109 of the large picture: 154.5 * 255 /
        // 300 is 131 and 104.5 * 255 / 200 is 133. The 6 leaves room for JPEG and scaling.
        EXPECT_NEAR(qRed(small.pixel(15, 10)), 131, 6);
        EXPECT_NEAR(qGreen(small.pixel(15, 10)), 133, 6);
    }
}

TEST(PhotoCodec, KeepsTransparencyPremultiplied) {
    QImage picture(8, 8, QImage::Format_ARGB32);
    picture.fill(qRgba(200, 100, 50, 128));
    const QImage read = decodePhoto(png(picture));
    EXPECT_EQ(read.format(), QImage::Format_ARGB32_Premultiplied);
    EXPECT_EQ(qAlpha(read.pixel(3, 3)), 128);
}

TEST(PhotoCodec, SaysWhyAPhotoIsRefused) {
    const QByteArray jpeg = compressJpeg(gradient(300, 200), 97);
    EXPECT_EQ(failureOf("no photo at all"), "无法识别照片格式");
    EXPECT_EQ(failureOf({}), "无法识别照片格式");
    // Half a JPEG still begins like one, so it is recognised and fails later, with the other
    // message.
    EXPECT_EQ(failureOf(jpeg.first(jpeg.size() / 2)), "照片解码失败");
    EXPECT_TRUE(decompressJpegRgb(png(gradient(30, 20))).isNull());
    EXPECT_EQ(decompressJpegRgb(jpeg).size(), QSize(300, 200));
    EXPECT_THROW(compressJpeg({}, 97), std::exception);
}

TEST(PhotoCodec, NeverReadsThePicturesThatADrawingNames) {
    const QTemporaryDir folder;
    const QString secret = folder.filePath("secret.png");
    gradient(30, 20).save(secret);
    const QByteArray drawing = R"(<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"
        xmlns:xlink="http://www.w3.org/1999/xlink"><image width="30" height="20" xlink:href=")" +
                               secret.toUtf8() + R"("/></svg>)";
    // Shows first that the drawing works: the linked picture has a blue of 80 everywhere.
    // Otherwise the refusal below would prove nothing.
    ASSERT_GT(qBlue(QImage::fromData(drawing).pixel(15, 10)), 70) << "Qt's own reader does";
    EXPECT_EQ(failureOf(drawing), "无法识别照片格式");
    EXPECT_THROW(photoSize(drawing), std::exception);
}
