#include "engine/lab_colour.h"

#include "engine/kernel_maths.h"
#include "platform/worker_pool/worker_pool.h"

#include <array>

namespace {

const std::array<float, 256> srgb_to_linear = [] {
    std::array<float, 256> table;
    for (int i = 0; i < 256; ++i) {
        const float v = i / 255.f;
        table[i] = v <= 0.04045f ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f);
    }
    return table;
}();

float lab_curve(float t) { return t > 0.008856452f ? std::cbrt(t) : t / 0.12841856f + 0.13793103f; }

float from_lab_curve(float t) { return t > 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841856f; }

uint8_t to_srgb(float linear) {
    const float v = clamp01(linear);
    return to_byte(255 * (v <= 0.0031308f ? 12.92f * v : 1.055f * std::pow(v, 0.41666666f) - 0.055f));
}

} // namespace

Lab to_lab(unsigned char red, unsigned char green, unsigned char blue) {
    const float r = srgb_to_linear[red], g = srgb_to_linear[green], b = srgb_to_linear[blue];
    const float x = lab_curve((0.4124564f * r + 0.3575761f * g + 0.1804375f * b) / 0.95047f);
    const float y = lab_curve(0.2126729f * r + 0.7151522f * g + 0.072175f * b);
    const float z = lab_curve((0.0193339f * r + 0.119192f * g + 0.9503041f * b) / 1.08883f);
    return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

void write_lab(const Lab &lab, unsigned char *bgra) {
    const float fy = (lab.l + 16) / 116;
    const float x = 0.95047f * from_lab_curve(lab.a / 500 + fy);
    const float y = from_lab_curve(fy);
    const float z = 1.08883f * from_lab_curve(fy - lab.b / 200);
    bgra[0] = to_srgb(0.0556434f * x - 0.2040259f * y + 1.0572252f * z);
    bgra[1] = to_srgb(-0.969266f * x + 1.8760108f * y + 0.041556f * z);
    bgra[2] = to_srgb(3.2404542f * x - 1.5371385f * y - 0.4985314f * z);
}
