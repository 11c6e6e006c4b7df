#include "runner/camera_method_bridge/mirror_jpeg.h"

#include <QBuffer>
#include <QImageReader>

QByteArray mirrorJpeg(QByteArray bytes) {
    constexpr int quality = 95;
    QBuffer source(&bytes);
    QImageReader reader(&source);
    const QByteArray format = reader.format();
    const QImage image = reader.read();
    if (image.isNull()) return {};
    QByteArray mirrored;
    QBuffer target(&mirrored);
    return image.mirrored(true, false).save(&target, format, quality) ? mirrored : QByteArray();
}
