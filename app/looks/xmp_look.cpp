/*
 * Samples a preset's adjustments on a 33 by 33 by 33 grid of colours and returns them as a table.
 * convertXmp parses the settings, builds one XmpLook from them and asks it for the grid's colours.
 * The constructor does the reading; afterwards the object stays constant, so colours can be asked
 * for in any order. A colour passes through light, parametric tones, white balance, curves, grey,
 * grading and HSL. That order is part of the result, because the steps clamp to 0..1 and build on
 * what came before.
 */
#include "looks/xmp_look.h"

#include "base/problem.h"
#include "looks/xmp_settings.h"

#include <algorithm>
#include <cmath>

namespace {

using Color = std::array<double, 3>; // red, green, blue, or hue, saturation, lightness

double unit(double value) { return std::clamp(value, 0.0, 1.0); }
// Wraps into one turn, also from below: -0.25 becomes 0.75, where fmod would keep the sign.
double turn(double value) { return value - std::floor(value); }
double luminance(const Color &c) { return 0.2126 * c[0] + 0.7152 * c[1] + 0.0722 * c[2]; }

double smoothStep(double from, double to, double x) {
    // Equal borders would divide by zero below; here they make a hard step.
    if (from >= to) return x >= to ? 1 : 0;
    const double u = unit((x - from) / (to - from));
    return u * u * (3 - 2 * u);
}

Color rgbToHsl(const Color &c) {
    const double most = std::max({c[0], c[1], c[2]}), least = std::min({c[0], c[1], c[2]}), chroma = most - least;
    const double lightness = (most + least) / 2;
    // A grey has no hue. Black and white end here too, which keeps the divisor of the saturation
    // from being zero.
    if (chroma <= 1e-9) return {0, 0, lightness};
    // Hue in sixths of the circle, counted from the strongest channel. With red strongest it may
    // be negative: {1, 0, 0.5} gives -0.5, which turn() makes 0.917, or 330 degrees.
    const double sixth = most == c[0]   ? (c[1] - c[2]) / chroma
                         : most == c[1] ? (c[2] - c[0]) / chroma + 2
                                        : (c[0] - c[1]) / chroma + 4;
    return {turn(sixth / 6), chroma / (1 - std::abs(2 * lightness - 1)), lightness};
}

Color hslToRgb(const Color &hsl) {
    const double chroma = (1 - std::abs(2 * hsl[2] - 1)) * hsl[1], sixth = 6 * turn(hsl[0]);
    // The channel between strongest and weakest: at 30 degrees sixth is 0.5 and second is half the
    // chroma. base then lifts all three so that the lightness comes out right.
    const double second = chroma * (1 - std::abs(std::fmod(sixth, 2) - 1)), base = hsl[2] - chroma / 2;
    const Color sectors[] = {{chroma, second, 0}, {second, chroma, 0}, {0, chroma, second},
                             {0, second, chroma}, {second, 0, chroma}, {chroma, 0, second}};
    // Rounding in turn() can yield exactly 1 and so a sixth of 6, which has to land in the first
    // sector again.
    Color rgb = sectors[int(sixth) % 6];
    for (double &value : rgb)
        value = unit(value + base);
    return rgb;
}

struct Band {
    const char *name;
    double middle; // degrees
};
// The names end the settings' keys and the position is the index into XmpLook::hsl, so that array
// and the loops up to 8 must change along with this list.
constexpr Band bands[] = {{"Red", 0},    {"Orange", 30}, {"Yellow", 60},  {"Green", 120},
                          {"Aqua", 180}, {"Blue", 240},  {"Purple", 275}, {"Magenta", 315}};

// One part of the tones with the colour that it is given.
struct Grade {
    // Hue in degrees, of any size since it gets wrapped; saturation from 0 to 100, luminance from
    // -100 to 100.
    double hue, saturation, luminance;
};

// One preset, ready to be asked for colour after colour.
class XmpLook {
public:
    explicit XmpLook(const XmpSettings &settings);

    bool changesAnything() const;
    Color operator()(Color color) const;

private:
    void adjustLight(Color &color) const;
    void adjustParametric(Color &color, double light) const;
    void grade(Color &color, double light) const;
    void adjustColours(Color &color) const;

    // Exposure is in stops, up to 5 either way; the others go from -100 to 100.
    double exposure, contrast, highlights, shadows, whites, blacks;
    double saturation, vibrance, temperature, tint;
    std::array<double, 4> parametric; // from shadows to highlights
    std::array<double, 3> splits;
    Grade shadowGrade, midtoneGrade, highlightGrade, globalGrade;
    double balance, blending;
    std::array<std::array<double, 3>, 8> hsl;
    ToneCurve master;
    std::array<ToneCurve, 3> curves;
    bool grey;
};

XmpLook::XmpLook(const XmpSettings &settings)
    : master(settings, ""), curves{ToneCurve(settings, "Red"), ToneCurve(settings, "Green"),
                                   ToneCurve(settings, "Blue")},
      grey(settings.flag("ConvertToGrayscale")) {
    // A missing setting becomes 0, which is neutral. number() returns finite values, so the clamp
    // is well defined.
    const auto read = [&settings](double most, std::initializer_list<const char *> names) {
        return std::clamp(settings.number(names), -most, most);
    };
    exposure = read(5, {"Exposure", "Exposure2012"});
    contrast = read(100, {"Contrast", "Contrast2012"});
    highlights = read(100, {"Highlight", "Highlights2012"});
    shadows = read(100, {"Shadow", "Shadows2012"});
    whites = read(100, {"Whites", "Whites2012"});
    blacks = read(100, {"Blacks", "Blacks2012"});
    saturation = read(100, {"Saturation"});
    vibrance = read(100, {"Vibrance"});
    // In kelvin, hence not held to the sliders' range; 0 if the preset has none.
    temperature = settings.number({"Temperature"});
    tint = read(150, {"Tint"});
    parametric = {read(100, {"ParametricShadows"}), read(100, {"ParametricDarks"}), read(100, {"ParametricLights"}),
                  read(100, {"ParametricHighlights"})};
    // Borders on a scale from 0 to 1. Splits that cross are pushed apart by 0.01: 80, 50 and 75
    // become 0.8, 0.81 and 0.82.
    const double first = unit(settings.number({"ParametricShadowSplit"}, 25) / 100);
    const double second = std::max(unit(settings.number({"ParametricMidtoneSplit"}, 50) / 100), first + 0.01);
    const double third = std::max(unit(settings.number({"ParametricHighlightSplit"}, 75) / 100), second + 0.01);
    splits = {first, second, unit(third)};
    const auto positive = [&read](std::initializer_list<const char *> names) {
        return std::max(0.0, read(100, names));
    };
    shadowGrade = {settings.number({"SplitToningShadowHue", "ColorGradeShadowsHue", "ColorGradeShadowHue"}),
                   positive({"SplitToningShadowSaturation", "ColorGradeShadowsSat", "ColorGradeShadowSat"}),
                   read(100, {"ColorGradeShadowsLum", "ColorGradeShadowLum"})};
    midtoneGrade = {settings.number({"ColorGradeMidtonesHue", "ColorGradeMidtoneHue"}),
                    positive({"ColorGradeMidtonesSat", "ColorGradeMidtoneSat"}),
                    read(100, {"ColorGradeMidtonesLum", "ColorGradeMidtoneLum"})};
    highlightGrade = {settings.number({"SplitToningHighlightHue", "ColorGradeHighlightsHue", "ColorGradeHighlightHue"}),
                      positive({"SplitToningHighlightSaturation", "ColorGradeHighlightsSat", "ColorGradeHighlightSat"}),
                      read(100, {"ColorGradeHighlightsLum", "ColorGradeHighlightLum"})};
    globalGrade = {settings.number({"ColorGradeGlobalHue"}), positive({"ColorGradeGlobalSat"}),
                   read(100, {"ColorGradeGlobalLum"})};
    balance = read(100, {"SplitToningBalance", "ColorGradeBalance"});
    blending = std::clamp(settings.number({"ColorGradeBlending"}, 50), 0.0, 100.0);
    for (size_t band = 0; band < 8; ++band) {
        const QByteArray name = bands[band].name;
        // Not limited here: adjustColours wraps the hue and clamps saturation and lightness after
        // applying them.
        hsl[band] = {settings.number({("HueAdjustment" + name).constData()}),
                     settings.number({("SaturationAdjustment" + name).constData()}),
                     settings.number({("LuminanceAdjustment" + name).constData()})};
    }
}

// Splits, balance, blending and the grades' hues don't count, since they merely shape other
// settings and do nothing alone.
bool XmpLook::changesAnything() const {
    const auto counts = [](double value) { return std::abs(value) > 0.001; };
    for (double value : {exposure, contrast, highlights, shadows, whites, blacks, saturation, vibrance, tint})
        if (counts(value)) return true;
    for (const Grade &one : {shadowGrade, midtoneGrade, highlightGrade, globalGrade})
        if (counts(one.saturation) || counts(one.luminance)) return true;
    for (const auto &band : hsl)
        if (std::any_of(band.begin(), band.end(), counts)) return true;
    // 5500 is the neutral temperature of operator(), and 1000 or less counts as not set there too.
    return grey || (temperature > 1000 && std::abs(temperature - 5500) > 5) ||
           std::any_of(parametric.begin(), parametric.end(), counts) || !master.isStraight() ||
           !std::all_of(curves.begin(), curves.end(), [](const ToneCurve &curve) { return curve.isStraight(); });
}

void XmpLook::adjustLight(Color &color) const {
    for (double &value : color)
        value = unit(value * std::exp2(exposure));
    const double light = luminance(color);
    // Each slider reaches its own tones: blacks below 0.3, highlights above 0.45, whites above
    // 0.75, while shadows fade with the square. Shadows at 100 lift a light of 0.5 by 0.18 * 0.25
    // = 0.045. All channels get the same lift, measured after the exposure.
    const double lift = shadows / 100 * 0.18 * (1 - light) * (1 - light) + blacks / 100 * 0.12 * unit(1 - light / 0.3) +
                        highlights / 100 * 0.18 * unit((light - 0.45) / 0.55) +
                        whites / 100 * 0.12 * unit((light - 0.75) / 0.25);
    // Turns about middle grey, which stays where it is: contrast 50 gives a slope of 1.375 and
    // takes 0.7 to 0.775.
    const double slope = std::clamp(contrast / 100 * 0.75 + 1, 0.25, 1.75);
    for (double &value : color)
        value = unit((value + lift - 0.5) * slope + 0.5);
}

void XmpLook::adjustParametric(Color &color, double light) const {
    const double borders[] = {0, splits[0], splits[1], splits[2], 1};
    double lift = 0;
    for (size_t part = 0; part < 4; ++part) {
        // Half the width of the fade across a border. A part 0.25 wide would get 0.0875 and is
        // held to 0.08; at a border between two such parts both count half.
        const double from = borders[part], to = borders[part + 1], soft = std::clamp((to - from) * 0.35, 0.015, 0.08);
        // The outermost parts don't fade towards 0 and 1, so black and white get their full share.
        const double above = from > 0 ? smoothStep(from - soft, from + soft, light) : 1;
        const double below = to < 1 ? 1 - smoothStep(to - soft, to + soft, light) : 1;
        lift += above * below * parametric[part] / 100 * 0.16;
    }
    for (double &value : color)
        value = unit(value + lift);
}

void XmpLook::grade(Color &color, double light) const {
    // The fade's half width goes from 0.08 without blending to 0.26 at 100. While the two fades
    // don't overlap, the weights of shadows, midtones and highlights add up to 1.
    const double shift = balance / 100 * 0.14, soft = blending / 100 * 0.18 + 0.08;
    const double aboveShadows = smoothStep(splits[0] + shift - soft, splits[0] + shift + soft, light);
    const double border = unit(splits[2] + shift), inLights = smoothStep(border - soft, border + soft, light);
    const std::pair<const Grade &, double> parts[] = {{shadowGrade, 1 - aboveShadows},
                                                      {midtoneGrade, unit(aboveShadows * (1 - inLights))},
                                                      {highlightGrade, inLights},
                                                      {globalGrade, 1}};
    double lift = 0;
    for (const auto &[part, weight] : parts)
        lift += part.luminance / 100 * weight * 0.12;
    for (double &value : color)
        value = unit(value + lift);
    for (const auto &[part, weight] : parts) {
        const double amount = std::clamp(part.saturation / 100 * weight * 0.35, 0.0, 0.35);
        if (amount == 0) continue;
        // The pure hue at the colour's present lightness, so black and white stay untinted. It is
        // worked out anew for each part because the part before may have changed the colour.
        const Color target = hslToRgb({turn(part.hue / 360), 1, rgbToHsl(color)[2]});
        for (size_t c = 0; c < 3; ++c)
            color[c] += (target[c] - color[c]) * amount;
    }
}

void XmpLook::adjustColours(Color &color) const {
    auto [h, s, l] = rgbToHsl(color);
    // Vibrance favours pale colours: at 50, a saturation of 0.2 is multiplied by 1.28, while a
    // full one stays.
    s = unit(s * std::clamp(saturation / 100 + 1, 0.0, 2.0) * (vibrance / 100 * (1 - s) * 0.7 + 1));
    for (size_t band = 0; band < 8; ++band) {
        // The shorter way round the circle: a hue of 350 is 10 degrees from Red, not 350.
        const double apart = std::abs(std::remainder(h * 360 - bands[band].middle, 360));
        // A bell curve that leaves 0.61 at 28 degrees and 0.1 at 60, so neighbouring bands blend
        // without an edge. Later bands measure from the hue that earlier ones have shifted, which
        // makes their order matter.
        const double weight = std::exp(-0.5 * apart / 28 * apart / 28);
        h = turn(h + hsl[band][0] / 100 * 0.08 * weight);
        s = unit(s * (hsl[band][1] / 100 * weight * 0.8 + 1));
        l = unit(l + hsl[band][2] / 100 * 0.18 * weight);
    }
    color = hslToRgb({h, s, l});
}

Color XmpLook::operator()(Color color) const {
    adjustLight(color);
    // Measured once, before the later steps, so that white balance and curves don't move a colour
    // into another part of the grading.
    const double light = luminance(color);
    adjustParametric(color, light);
    // Red and blue move in opposite directions, by 0.08 at most: 11000 gives 0.5 * 0.16, and 2750
    // gives -0.04.
    const double warmth = temperature > 1000 ? std::clamp((temperature - 5500) / 11000, -0.5, 0.5) * 0.16 : 0;
    const double pink = tint / 100 * 0.12;
    color = {unit(color[0] + warmth + pink / 2), unit(color[1] - pink), unit(color[2] - warmth + pink / 2)};
    for (size_t c = 0; c < 3; ++c)
        color[c] = curves[c].at(master.at(color[c]));
    // Before the grading, which may then tone the black-and-white picture.
    if (grey) color.fill(luminance(color));
    grade(color, light);
    if (!grey) adjustColours(color); // else only the grading's own colours are left
    return color;
}

} // namespace

ColorTable convertXmp(const QByteArray &preset) {
    const XmpSettings settings(preset);
    const XmpLook look(settings);
    if (!look.changesAnything()) throw Problem("此 XMP 没有可转换的全局色调、曲线、HSL 或颜色分级参数", "empty_xmp");
    constexpr int size = 33;
    const QString name = settings.text("Name");
    ColorTable table{.size = size, .title = name.isEmpty() ? settings.text("PresetName") : name};
    // The loops below append, so any values that a new table starts with have to go.
    table.values.clear();
    table.values.reserve(3 * size * size * size);
    // Red runs fastest, then green, then blue; 32 steps make 33 points including both ends.
    for (int blue = 0; blue < size; ++blue)
        for (int green = 0; green < size; ++green)
            for (int red = 0; red < size; ++red)
                for (const double value : look({red / 32.0, green / 32.0, blue / 32.0}))
                    table.values << float(unit(value));
    return table;
}
