/*
 * Checks pictures for templates and brings their longer side down to 5000 pixels.
 * limitTemplateImageSize() hands back the bytes of a smaller picture without calling
 * decodePhoto(); prepareAsset() then decodes the result in any case, for the small copy and to
 * find damage that the size alone doesn't show.
 */
#include "templates/template_image.h"

#include "base/problem.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "templates/inside/card_copy.h"
#include "templates/png_file.h"

namespace {

constexpr int longestSide = 5000;

QString extensionFor(const QByteArray &format) {
    if (format == "jpeg" || format == "jpg") return "jpg";
    return format == "webp" ? "webp" : "png";
}

QSize sizeOf(const QByteArray &bytes) {
    try {
        return photoSize(bytes);
    } catch (const std::exception &) {
        throw Problem("模板图片无法解析，请使用完整的 PNG、JPG 或 WebP 图片");
    }
}

} // namespace

TemplateImage limitTemplateImageSize(const QByteArray &bytes) {
    const QSize size = sizeOf(bytes);
    const QString extension = extensionFor(photoFormat(bytes));
    if (std::max(size.width(), size.height()) <= longestSide) return {bytes, extension, size, size};

    QImage picture;
    try {
        picture = decodePhoto(bytes, longestSide);
    } catch (const std::exception &) {
        throw Problem("模板图片解码失败");
    }
    const bool isJpeg = extension == "jpg";
    // A JPEG stays one, at quality 97; a large WebP or anything else becomes a PNG, so the
    // extension may change along with the bytes.
    return {isJpeg ? compressJpeg(picture, 97) : encodePng(picture), isJpeg ? "jpg" : "png", picture.size(), size};
}

TemplateAsset prepareAsset(TemplateAsset asset) {
    const TemplateImage image = limitTemplateImageSize(asset.picture.read());
    asset.picture = image.bytes;
    asset.picture.setSmall(cardCopy(decodePhoto(image.bytes))); // a damaged one ends here
    // Follows the content of the picture and replaces what the asset said before.
    asset.extension = image.extension;
    asset.fileSize = image.bytes.size();
    return asset;
}
