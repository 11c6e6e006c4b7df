#include "beauty/metering_faces.h"

#include "engine/glowcore.h"
#include "platform/native_library/native_library.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <array>
#include <cmath>

bool isPartOfPicture(const QRectF &part) {
    constexpr double edge = 1.001; // for rounding
    const bool isFinite = std::isfinite(part.x()) && std::isfinite(part.y()) && std::isfinite(part.width()) &&
                          std::isfinite(part.height());
    return isFinite && part.width() > 0 && part.height() > 0 && part.x() >= 0 && part.y() >= 0 &&
           part.x() + part.width() <= edge && part.y() + part.height() <= edge;
}

QList<QRectF> detectMeteringFaces(const QImage &picture) {
    constexpr int mostFaces = 32;
    static const NativeLibrary library = openGlowcore();
    decltype(&::beauty_detect_metering_faces) detect = nullptr;
    if (library.isOpen()) library.find(detect, "beauty_detect_metering_faces");
    if (!detect || picture.isNull()) return {};

    const QImage image = picture.convertToFormat(QImage::Format_RGB32);
    const photo_jpeg::PixelView pixels(image.constBits(), image.width(), image.height(), size_t(image.bytesPerLine()),
                                       photo_jpeg::PixelFormat::bgra);
    const photo_jpeg::Bytes jpeg = photo_jpeg::encode(pixels, {.quality = 90});
    std::array<float, size_t(4) * mostFaces> found{};
    const int count = detect(jpeg.data(), int32_t(jpeg.size()), found.data(), mostFaces);
    QList<QRectF> faces;
    for (int face = 0; face < std::min(count, mostFaces); ++face) {
        const float *place = &found[size_t(4) * size_t(face)];
        const QRectF part(place[0], place[1], place[2], place[3]);
        if (isPartOfPicture(part)) faces << part;
    }
    return faces;
}
