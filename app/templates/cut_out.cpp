/*
 * Gives a retouched photo the transparency of its original. The original supplies the alpha, the
 * retouched one the colours, and the result is a PNG only if some pixel really is transparent;
 * otherwise the retouched bytes are passed on unchanged.
 */
#include "templates/cut_out.h"

#include "base/files.h"
#include "photos/shared_file.h"
#include "pictures/photo_codec.h"
#include "templates/png_file.h"

// Soft edges have white mixed into them, which would show as a bright line.
static QRgb withoutWhite(QRgb pixel, int alpha) {
    // A colour mixed with white holds 255 - alpha of white in each channel; what remains is the
    // premultiplied colour. With alpha 128, a channel of 200 loses 127 and becomes 73. The upper
    // bound matters because a premultiplied channel mustn't exceed its alpha.
    const auto own = [white = 255 - alpha, alpha](int channel) { return std::clamp(channel - white, 0, alpha); };
    return qRgba(own(qRed(pixel)), own(qGreen(pixel)), own(qBlue(pixel)), alpha);
}

QByteArray cutOutLike(const QByteArray &original, const QByteArray &retouched) {
    if (photoFormat(original) == "jpeg") return retouched;
    QImage shape = decodePhoto(original);
    if (!shape.hasAlphaChannel()) return retouched;
    QImage picture = decodePhoto(retouched);
    if (shape.size() != picture.size())
        shape = shape.scaled(picture.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    picture.convertTo(QImage::Format_ARGB32_Premultiplied);
    bool isTransparent = false;
    for (int y = 0; y < picture.height(); ++y) {
        const auto *shapes = reinterpret_cast<const QRgb *>(shape.constScanLine(y));
        auto *pixels = reinterpret_cast<QRgb *>(picture.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            const int alpha = qAlpha(shapes[x]);
            isTransparent |= alpha < 255;
            pixels[x] = withoutWhite(pixels[x], alpha);
        }
    }
    return isTransparent ? encodePng(picture) : retouched;
}

QString writeRetouched(const QString &original, const QByteArray &retouched, const QString &stem) {
    const QByteArray photo = cutOutLike(readPhoto(original), retouched);
    // The ending follows the resulting bytes, not the original's name.
    const QString path = stem + photoExtension(photo);
    replaceFile(path, photo);
    return path;
}
