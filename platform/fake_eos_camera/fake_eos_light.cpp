/*
 * Computes how pictures look in other light. The gain of each colour becomes a table of 256 stored
 * values, so the powers are computed for the table and not for each pixel. The same tables serve
 * images in memory and JPEGs, which are decoded, changed and encoded again with their metadata.
 */
#include "platform/fake_eos_camera/fake_eos_light.h"

#include "platform/photo_jpeg/photo_jpeg.h"

#include <QStringList>
#include <cmath>
#include <stdexcept>

namespace {

using Curve = std::array<uint8_t, 256>;

// From a stored value to the stored value in other light.
Curve curveOf(double gain) {
    // The sRGB value is turned into linear light, multiplied, clipped at 1 and turned back. At a
    // gain of 2, a stored 128 is about 0.216 of full light, becomes 0.432 and is stored as 176,
    // not 256.
    Curve curve{};
    for (size_t value = 0; value < curve.size(); ++value) {
        const double stored = double(value) / 255;
        const double light = stored <= 0.04045 ? stored / 12.92 : std::pow((stored + 0.055) / 1.055, 2.4);
        const double more = std::min(1.0, light * gain);
        const double result = more <= 0.0031308 ? more * 12.92 : 1.055 * std::pow(more, 1 / 2.4) - 0.055;
        curve[value] = uint8_t(std::lround(255 * result));
    }
    return curve;
}

} // namespace

FakeEosLight readFakeEosLight(const QString &text) {
    const QStringList words = text.split(',');
    QList<double> numbers;
    for (const QString &word : words) {
        bool ok = false;
        numbers << word.toDouble(&ok);
        if (!ok) break;
    }
    // The sizes come first, because numbers[0] and numbers[1] must exist for the rest.
    const bool isRight = numbers.size() == words.size() && words.size() >= 2 && words.size() <= 3 &&
                         std::abs(numbers[0]) <= 10 && numbers[1] >= 1000 && numbers[1] <= 20000;
    if (!isRight) throw std::runtime_error("light is stops,kelvin, not \"" + text.toStdString() + "\"");
    return {.stops = numbers[0], .kelvin = int(numbers[1]), .flash = std::max(0.0, numbers.value(2))};
}

FakeEosGain colourOfLamp(int kelvin) {
    // At 5200 K all three are 1. At 2600 K the warmth is 2, which gives red about 1.41 and blue
    // 0.5.
    const double warmth = 5200.0 / kelvin;
    return {std::pow(warmth, 0.5), 1, std::pow(warmth, -1)};
}

QImage exposed(QImage picture, const FakeEosGain &gain) {
    const Curve red = curveOf(gain[0]), green = curveOf(gain[1]), blue = curveOf(gain[2]);
    for (int y = 0; y < picture.height(); ++y) {
        // Rows are read as QRgb, so the picture must have 32 bits a pixel, as sceneOf() delivers
        // it.
        auto *pixels = reinterpret_cast<QRgb *>(picture.scanLine(y));
        for (int x = 0; x < picture.width(); ++x)
            pixels[x] = qRgb(red[qRed(pixels[x])], green[qGreen(pixels[x])], blue[qBlue(pixels[x])]);
    }
    return picture;
}

QByteArray exposedPhoto(const QByteArray &jpeg, const FakeEosGain &gain) {
    const auto source = photo_jpeg::view_of(jpeg);
    photo_jpeg::Picture photo = photo_jpeg::decode(source, {.format = photo_jpeg::PixelFormat::rgb});
    const Curve curves[] = {curveOf(gain[0]), curveOf(gain[1]), curveOf(gain[2])};
    for (size_t i = 0; i + 2 < photo.pixels.size(); i += 3)
        for (size_t channel = 0; channel < 3; ++channel)
            photo.pixels[i + channel] = curves[channel][photo.pixels[i + channel]];
    photo_jpeg::Metadata metadata = photo_jpeg::read_metadata(source);
    metadata.icc.clear(); // the pixels are sRGB now
    const auto developed = photo_jpeg::encode(photo, {.metadata = metadata});
    return {reinterpret_cast<const char *>(developed.data()), qsizetype(developed.size())};
}
