/*
 * Mirrors a picture left to right and keeps its format. Data that starts with the JPEG mark FF D8
 * is turned without loss if possible, otherwise encoded anew at quality 95; everything else goes
 * through QImage. Unreadable input gives empty bytes.
 */
#include "runner/camera_method_bridge/mirror_jpeg.h"

#include "platform/photo_jpeg/photo_jpeg.h"

#include <QBuffer>
#include <QImageReader>

static constexpr int quality = 95;

static QByteArray mirrorPhoto(const QByteArray &bytes) try {
    const photo_jpeg::ByteView photo = photo_jpeg::view_of(bytes);
    auto mirrored = photo_jpeg::turned_lossless(photo, photo_jpeg::Turn::mirror);
    if (!mirrored) mirrored = photo_jpeg::turned(photo, photo_jpeg::Turn::mirror, quality);
    return {reinterpret_cast<const char *>(mirrored->data()), qsizetype(mirrored->size())};
} catch (const std::exception &) {
    return {};
}

QByteArray mirrorJpeg(const QByteArray &bytes) {
    if (bytes.startsWith("\xFF\xD8")) return mirrorPhoto(bytes);
    const QImage image = QImage::fromData(bytes);
    if (image.isNull()) return {};
    QByteArray copy = bytes;
    QBuffer source(&copy);
    // The format is read from the data, so that a PNG is saved as a PNG again.
    const QByteArray format = QImageReader::imageFormat(&source);
    QByteArray mirrored;
    QBuffer target(&mirrored);
    return image.mirrored(true, false).save(&target, format, quality) ? mirrored : QByteArray();
}
