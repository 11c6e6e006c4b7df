/*
 * Maps a camera frame into memory and turns it into an RGB32 image by one of three roads: a JPEG
 * goes to the live decoder, a YUV layout is described by a Planes record and converted pixel by
 * pixel, and other formats are left to QImage. The size check stands between mapping and reading,
 * because the later steps index the planes without checks of their own. The mapping ends when
 * toPicture returns, so what it returns must not point into the frame.
 */
#include "platform/capture_devices/video_picture.h"

#include "platform/live_jpeg/live_jpeg.h"

#include <QScopeGuard>
#include <algorithm>
#include <optional>

namespace {

// Where brightness and colour of a frame lie. Two neighbours in a row share their colour.
struct Planes {
    const uchar *y, *u, *v;
    int yStep, colourStep;     // bytes from one value to the next
    int yStride, colourStride; // and from one row to the next
    int rowsPerColour;
};

std::optional<Planes> planesOf(const QVideoFrame &frame) {
    const auto bits = [&](int plane) { return frame.bits(plane); };
    const int first = frame.bytesPerLine(0), second = frame.planeCount() > 1 ? frame.bytesPerLine(1) : 0;
    switch (frame.pixelFormat()) {
    case QVideoFrameFormat::Format_YUYV:
        // The bytes of two neighbours run Y U Y V: brightness every 2 bytes from 0, their shared U
        // and V at 1 and 3, the next pair 4 bytes on.
        return Planes{bits(0), bits(0) + 1, bits(0) + 3, 2, 4, first, first, 1};
    case QVideoFrameFormat::Format_UYVY:
        return Planes{bits(0) + 1, bits(0), bits(0) + 2, 2, 4, first, first, 1};
    case QVideoFrameFormat::Format_NV12:
        return Planes{bits(0), bits(1), bits(1) + 1, 1, 2, first, second, 2};
    case QVideoFrameFormat::Format_NV21:
        return Planes{bits(0), bits(1) + 1, bits(1), 1, 2, first, second, 2};
    case QVideoFrameFormat::Format_YUV420P:
        return Planes{bits(0), bits(1), bits(2), 1, 1, first, second, 2};
    case QVideoFrameFormat::Format_YV12:
        return Planes{bits(0), bits(2), bits(1), 1, 1, first, second, 2};
    default:
        return {};
    }
}

// A driver may promise more than it delivers.
bool holdsWholePicture(const QVideoFrame &frame) {
    for (int plane = 0; plane < frame.planeCount(); ++plane) {
        const int rows = plane == 0 ? frame.height() : frame.height() / 2;
        // The product is taken in 64 bits, so that a large picture can't overflow int.
        if (!frame.bits(plane) || frame.mappedBytes(plane) < qint64(frame.bytesPerLine(plane)) * rows) return false;
    }
    const int bytesPerPixel = frame.planeCount() > 1 ? 1 : 2; // at least
    return frame.bytesPerLine(0) >= frame.width() * bytesPerPixel;
}

inline QRgb toRgb(int y, int u, int v) {
    // The factors are scaled by 256, and 128 is the half that rounds. Brightness 16 gives 128 >> 8
    // = 0, and 235 gives 298 * 219 + 128 = 65390, which becomes 255. Strong colours land outside a
    // byte, so each channel is clamped.
    const int light = 298 * (y - 16) + 128;
    const auto byte = [](int value) { return std::clamp(value >> 8, 0, 255); };
    return qRgb(byte(light + 409 * (v - 128)), byte(light - 100 * (u - 128) - 208 * (v - 128)),
                byte(light + 516 * (u - 128)));
}

QImage convert(const Planes &planes, QSize size) {
    QImage picture(size, QImage::Format_RGB32);
    for (int row = 0; row < size.height(); ++row) {
        auto *line = reinterpret_cast<QRgb *>(picture.scanLine(row));
        const uchar *y = planes.y + qsizetype(row) * planes.yStride;
        const qsizetype colours = qsizetype(row / planes.rowsPerColour) * planes.colourStride;
        const uchar *u = planes.u + colours, *v = planes.v + colours;
        for (int x = 0; x < size.width(); ++x) {
            // The division comes first: in YUYV, x = 4 and x = 5 both give 2 * 4 = 8, the colour
            // they share.
            const int colour = x / 2 * planes.colourStep;
            line[x] = toRgb(y[x * planes.yStep], u[colour], v[colour]);
        }
    }
    return picture;
}

} // namespace

bool canBecomePicture(QVideoFrameFormat::PixelFormat format) {
    switch (format) {
    case QVideoFrameFormat::Format_Jpeg:
    case QVideoFrameFormat::Format_YUYV:
    case QVideoFrameFormat::Format_UYVY:
    case QVideoFrameFormat::Format_NV12:
    case QVideoFrameFormat::Format_NV21:
    case QVideoFrameFormat::Format_YUV420P:
    case QVideoFrameFormat::Format_YV12:
        return true;
    default:
        return QVideoFrameFormat::imageFormatFromPixelFormat(format) != QImage::Format_Invalid;
    }
}

QImage toPicture(QVideoFrame frame) {
    if (!canBecomePicture(frame.pixelFormat()) || !frame.map(QVideoFrame::ReadOnly)) return {};
    // Set only after map has succeeded; it unmaps on each way out below.
    const auto end = qScopeGuard([&frame] { frame.unmap(); });
    if (frame.pixelFormat() == QVideoFrameFormat::Format_Jpeg) {
        try {
            const auto *jpeg = reinterpret_cast<const char *>(frame.bits(0));
            // fromRawData doesn't copy, so these bytes are valid only while the frame is mapped.
            return decodeLiveFrame(QByteArray::fromRawData(jpeg, frame.mappedBytes(0)), frame.width()).picture;
        } catch (const std::exception &) {
            return {}; // one damaged picture among many
        }
    }
    if (!holdsWholePicture(frame)) return {};
    if (const auto planes = planesOf(frame)) return convert(*planes, frame.size());
    const QImage pixels(frame.bits(0), frame.width(), frame.height(), frame.bytesPerLine(0),
                        QVideoFrameFormat::imageFormatFromPixelFormat(frame.pixelFormat()));
    // A frame that is RGB32 already passes through convertToFormat without a copy and would still
    // point into the mapped memory; copy() detaches it.
    return pixels.convertToFormat(QImage::Format_RGB32).copy();
}
