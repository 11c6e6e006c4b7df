/*
 * Pictures of several formats go through limitTemplateImageSize, which shrinks those with a side
 * over 5000 pixels. The tests compare the reported sizes with the decoded bytes and make sure that
 * what is no usable picture is refused.
 */
#include "templates/template_image.h"

#include <QBuffer>
#include <QImage>
#include <gtest/gtest.h>

namespace {

QByteArray file(int width, int height, const char *format) {
    QImage picture(width, height, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    picture.save(&buffer, format);
    return bytes;
}

} // namespace

TEST(TemplateImage, LimitsTheLongSide) {
    // 6000 × 40 shrinks by 5/6 to 5000 × 33. For 1 × 10001 the width would round to 0 and is held
    // at 1. A WEBP that has to shrink comes back as PNG.
    struct {
        QSize source;
        const char *format;
        QSize size;
        QString extension;
    } const cases[] = {
        {{5000, 30}, "JPG", {5000, 30}, "jpg"},  {{6000, 40}, "JPG", {5000, 33}, "jpg"},
        {{1, 10001}, "PNG", {1, 5000}, "png"},   {{40, 30}, "WEBP", {40, 30}, "webp"},
        {{6000, 40}, "WEBP", {5000, 33}, "png"}, {{40, 30}, "BMP", {40, 30}, "png"},
    };
    for (const auto &c : cases) {
        const QByteArray bytes = file(c.source.width(), c.source.height(), c.format);
        const TemplateImage image = limitTemplateImageSize(bytes);
        EXPECT_EQ(image.size, c.size) << c.format;
        EXPECT_EQ(image.sourceSize, c.source) << c.format;
        EXPECT_EQ(image.extension, c.extension);
        EXPECT_EQ(QImage::fromData(image.bytes).size(), c.size);
        // A picture within the limit keeps its very bytes, as encoding it again could cost
        // quality.
        EXPECT_EQ(image.bytes == bytes, c.size == c.source);
    }
    QByteArray phone = file(40, 30, "JPG"); // turned by its EXIF data only
    // The segment goes in right behind the JPEG's two-byte start marker. The size must be the one
    // seen after turning, 30 × 40, while the bytes stay as they are.
    phone.insert(2, QByteArray::fromHex("ffe10022457869660000"
                                        "4d4d002a00000008"
                                        "0001"
                                        "011200030000000100060000"
                                        "00000000"));
    EXPECT_EQ(limitTemplateImageSize(phone).size, QSize(30, 40));
    EXPECT_EQ(limitTemplateImageSize(phone).bytes, phone);

    EXPECT_THROW(limitTemplateImageSize("root:x:0:0:"), std::runtime_error);
    // SVG is refused as well, although Qt can open it where its SVG plugin is present.
    EXPECT_THROW(limitTemplateImageSize("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>"),
                 std::runtime_error);
}
