/*
 * Encodes a text's UTF-8 bytes with libqrencode and paints the modules it returns into a grayscale
 * picture, one pixel each, with a white margin around them.
 */
#include "pictures/qr_code.h"

#include <memory>
#include <qrencode.h>

QImage qrCode(const QString &text, QrStrength strength) {
    constexpr int border = 4;
    const QByteArray bytes = text.toUtf8();
    const auto level = strength == QrStrength::Print ? QR_ECLEVEL_M : QR_ECLEVEL_L;
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> code(
        QRcode_encodeData(int(bytes.size()), reinterpret_cast<const uchar *>(bytes.constData()), 0, level),
        QRcode_free);
    if (!code) return {};
    // The border lies on both sides: a code of 21 modules gives a picture of 21 + 2 * 4 = 29
    // pixels.
    const int size = code->width + 2 * border;
    QImage picture(size, size, QImage::Format_Grayscale8);
    picture.fill(Qt::white);
    // Only the lowest bit of a module's byte says black or white; the others tell its role in the
    // code.
    for (int y = 0; y < code->width; ++y)
        for (int x = 0; x < code->width; ++x)
            if (code->data[y * code->width + x] & 1) picture.scanLine(y + border)[x + border] = 0;
    return picture;
}
