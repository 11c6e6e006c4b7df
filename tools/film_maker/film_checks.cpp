/*
 * Converts colours between screen levels and Lab, supplies the chart on which films are compared,
 * and judges what a film did to it. harmDoneBy reads that chart by position, so the order in which
 * makeChart fills it is part of the contract: greys from black to white, then the skin tones, then
 * the other colours. The chart is made at the first call of colorChart and kept from then on. It
 * copies skinTones, which are set while the program starts, so nothing that runs before that may
 * ask for it.
 */
#include "film_checks.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double degree = 0.017453292519943295;
constexpr double white[] = {0.95047, 1, 1.08883};
// Steps, not greys: 12 steps make 13 greys, at 0 to 12, so the first skin tone stands at 13.
constexpr size_t greySteps = 12;

Color hex(int value) { return {(value >> 16) / 255., (value >> 8 & 255) / 255., (value & 255) / 255.}; }

std::vector<Color> makeChart() {
    std::vector<Color> chart;
    for (size_t i = 0; i <= greySteps; ++i)
        chart.push_back(Color{1, 1, 1});
    for (size_t i = 0; i <= greySteps; ++i)
        chart[i].fill(double(i) / greySteps);
    chart.insert(chart.end(), skinTones.begin(), skinTones.end());
    for (const auto &[lightness, chroma] : {std::pair(35, 20), {55, 25}, {75, 25}, {50, 50}, {70, 45}})
        for (int hue = 0; hue < 360; hue += 45)
            chart.push_back(
                fromLab({double(lightness), chroma * std::cos(hue * degree), chroma * std::sin(hue * degree)}));
    return chart;
}

} // namespace

const std::array<Color, 5> skinTones = {hex(0xeadaba), hex(0xd7bd96), hex(0xa07e56), hex(0x825c43), hex(0x604134)};

double Lab::chroma() const { return std::hypot(a, b); }
double Lab::hue() const { return std::atan2(b, a) / degree; }

Lab toLab(const Color &levels) {
    const double r = toLinear(levels[0]), g = toLinear(levels[1]), b = toLinear(levels[2]);
    const double xyz[] = {0.4124564 * r + 0.3575761 * g + 0.1804375 * b, 0.2126729 * r + 0.7151522 * g + 0.0721750 * b,
                          0.0193339 * r + 0.1191920 * g + 0.9503041 * b};
    double f[3];
    for (int i = 0; i < 3; ++i) {
        const double part = xyz[i] / white[i];
        // The cube root is too steep near black, so a straight line takes over there. Both give
        // 24/116 at the limit, so there is no jump.
        f[i] = part > 216. / 24389 ? std::cbrt(part) : (24389. / 27 * part + 16) / 116;
    }
    return {116 * f[1] - 16, 500 * (f[0] - f[1]), 200 * (f[1] - f[2])};
}

Color fromLab(const Lab &lab) {
    const double y = (lab.l + 16) / 116, f[] = {y + lab.a / 500, y, y - lab.b / 200};
    double xyz[3];
    for (int i = 0; i < 3; ++i) {
        const double cube = f[i] * f[i] * f[i];
        xyz[i] = white[i] * (cube > 216. / 24389 ? cube : (116 * f[i] - 16) * 27 / 24389);
    }
    const Color linear = {3.2404542 * xyz[0] - 1.5371385 * xyz[1] - 0.4985314 * xyz[2],
                          -0.9692660 * xyz[0] + 1.8760108 * xyz[1] + 0.0415560 * xyz[2],
                          0.0556434 * xyz[0] - 0.2040259 * xyz[1] + 1.0572252 * xyz[2]};
    Color levels;
    for (size_t c = 0; c < 3; ++c)
        levels[c] = toLevel(std::clamp(linear[c], 0.0, 1.0));
    return levels;
}

double distance(const Lab &one, const Lab &other) {
    return std::hypot(one.l - other.l, one.a - other.a, one.b - other.b);
}

const std::vector<Color> &colorChart() {
    static const std::vector<Color> chart = makeChart();
    return chart;
}

// Needs the film's answers in the order of colorChart. It returns the first harm that it finds,
// and an empty string if there is none.
std::string harmDoneBy(const std::vector<Lab> &seen, bool monochrome) {
    for (size_t i = 1; i <= greySteps; ++i)
        if (seen[i].l <= seen[i - 1].l) return "its greys run backwards";
    for (size_t i = 0; i < skinTones.size(); ++i) {
        const Lab before = toLab(skinTones[i]), after = seen[greySteps + 1 + i];
        const std::string tone = " of skin tone " + std::to_string(i + 1);
        // The tones go from light to dark, so each must stay darker than the one before it, which
        // is at greySteps + i.
        if (i > 0 && after.l >= seen[greySteps + i].l) return "two skin tones swap places";
        if (std::abs(after.l - before.l) > 8) return "it changes the lightness" + tone;
        if (monochrome) continue;
        // Hues go round: from 179 to -179 degrees is a turn of 2, not of 358.
        if (std::abs(std::remainder(after.hue() - before.hue(), 360)) > 8) return "it turns the hue" + tone;
        const double colour = after.chroma() / before.chroma();
        if (colour < 0.7 || colour > 1.4) return "it changes the colour" + tone;
    }
    return {};
}
