#include "printing/icc/icc_print_converter.h"

#include "base/problem.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "printing/icc/icc_engine.h"
#include "printing/icc/packed_png.h"

#include <QBuffer>
#include <QColorSpace>
#include <QImageReader>

namespace {

constexpr qint64 largestPhoto = 64'000'000; // pixels

// With its own colours, which decodePhoto() has changed to the screen's.
QImage readPhoto(QByteArray bytes) {
    QBuffer file(&bytes);
    QImageReader reader(&file);
    reader.setAutoTransform(true);
    const QSize size = reader.size().isEmpty() ? photoSize(bytes) : reader.size();
    if (size.isEmpty() || qint64(size.width()) * size.height() > largestPhoto)
        throw Problem("ICC 打印仅支持有效的6400万像素以内照片");
    const QImage image = reader.read();
    return image.isNull() ? decodePhoto(bytes) : image; // a phone's own format
}

// Greys and inks have profiles, too, but the engine takes colours only. Without any, the camera's own notes may tell
// other colours than a screen's, and decodePhoto() knows them.
bool isOfColours(const QByteArray &profile) { return profile.mid(16, 4) == "RGB "; }

} // namespace

QByteArray convertForPrinter(const QByteArray &photo, const QByteArray &printerProfile, int intent) {
    const auto engine = IccEngine::load();
    if (photoFormat(photo).isEmpty()) throw Problem("无法解码 ICC 打印照片");
    const QImage read = readPhoto(photo);
    const QByteArray profile = read.colorSpace().iccProfile();
    const bool isKnown = isOfColours(profile);
    QImage image = overWhite(isKnown ? read : decodePhoto(photo)).convertToFormat(QImage::Format_RGBA8888);
    engine->transform(image, isKnown ? profile : QByteArray(), printerProfile, intent);
    return packPng(image);
}
