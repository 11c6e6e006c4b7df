/*
 * Works out which colour a film makes of a photo's colour, by way of light, density and dyes.
 * Observer boils the measured tables down to a weight of red, green and blue for each band of
 * wavelengths. A FilmModel first computes what its dyes absorb, then finds the dye amounts that
 * give neutral greys, and looks these up for each colour that it is asked for. It keeps a
 * reference to its Observer, which must live longer. Once made, neither is changed by a call, so
 * several threads can share them.
 */
#include "film_model.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <stdexcept>

namespace {

constexpr double mostDensity = 3.2;
constexpr double mostApart = 1.5;
// Each step is 3.2 / 64 = 0.05 of density.
constexpr int greySteps = 64;

// A table of a colour-measuring file: its sets of values at 400 to 700 nm, every 10 nm.
std::vector<std::vector<double>> readSpectra(const std::string &file) {
    // A file that can't be opened leaves all numbers at 0 and so ends in the exception below.
    std::ifstream in(file);
    std::string word;
    double start = 0, end = 0, count = 0;
    while (in >> word && word != "BEGIN_DATA") {
        if (word == "SPECTRAL_START_NM") in >> start;
        if (word == "SPECTRAL_END_NM") in >> end;
        if (word == "SPECTRAL_BANDS") in >> count;
    }
    std::vector<double> values;
    for (double value; in >> value;)
        values.push_back(value);
    const double step = (end - start) / (count - 1);
    const size_t width = size_t(count);
    // Written as "not greater", so that a step that is no number, from 0 / 0, fails as well.
    if (!(step > 0) || start > 400 || end < 700 || values.size() < width || values.size() % width != 0)
        throw std::runtime_error("no spectra in " + file + " (package colord-data)");
    std::vector<std::vector<double>> sets;
    // Takes the nearest measured value, without blending. In a file from 380 nm in steps of 5, 400
    // nm is value 4 of a set and 700 nm is value 64.
    for (size_t from = 0; from < values.size(); from += width) {
        sets.emplace_back();
        for (int band = 0; band < Observer::bands; ++band)
            sets.back().push_back(values[from + size_t(std::lround((400 + 10 * band - start) / step))]);
    }
    return sets;
}

// The dyes of colour film: each takes mostly a third of the light, and some of the rest.
double dye(int which, double wavelength) {
    // A bell with a different width on each side: 1 in the middle, and about 0.61 one width away
    // from it.
    const auto bell = [wavelength](double middle, double below, double above) {
        const double part = (wavelength - middle) / (wavelength < middle ? below : above);
        return std::exp(-0.5 * part * part);
    };
    if (which == 0) return bell(660, 48, 60) + 0.09 * bell(430, 40, 50);
    if (which == 1) return bell(545, 32, 27) + 0.12 * bell(430, 40, 40);
    return bell(445, 40, 32);
}

// Puts v in place of one column after the other. The determinant of m must not be 0, as everything
// is divided by it.
Color solve(std::array<Color, 3> m, Color v) { // m · x = v, by Cramer's rule
    const auto determinant = [](const std::array<Color, 3> &a) {
        return a[0][0] * (a[1][1] * a[2][2] - a[1][2] * a[2][1]) - a[0][1] * (a[1][0] * a[2][2] - a[1][2] * a[2][0]) +
               a[0][2] * (a[1][0] * a[2][1] - a[1][1] * a[2][0]);
    };
    const double all = determinant(m);
    Color x;
    for (size_t c = 0; c < 3; ++c) {
        std::array<Color, 3> with = m;
        for (size_t row = 0; row < 3; ++row)
            with[row][c] = v[row];
        x[c] = determinant(with) / all;
    }
    return x;
}

} // namespace

double toLinear(double level) { return level <= 0.04045 ? level / 12.92 : std::pow((level + 0.055) / 1.055, 2.4); }

double toLevel(double linear) {
    return linear <= 0.0031308 ? linear * 12.92 : 1.055 * std::pow(linear, 1 / 2.4) - 0.055;
}

Observer::Observer(const std::string &folder) {
    const auto sees = readSpectra(folder + "/cmf/CIE1931-2deg-XYZ.cmf");
    const auto daylight = readSpectra(folder + "/illuminant/CIE-D65.sp");
    if (sees.size() < 3) throw std::runtime_error("no observer in " + folder);
    const double toRgb[3][3] = {
        {3.2404542, -1.5371385, -0.4985314}, {-0.9692660, 1.8760108, 0.0415560}, {0.0556434, -0.2040259, 1.0572252}};
    Color white{};
    for (size_t band = 0; band < bands; ++band) {
        for (size_t c = 0; c < 3; ++c) {
            weights[band][c] = 0;
            for (size_t xyz = 0; xyz < 3; ++xyz)
                weights[band][c] += toRgb[c][xyz] * sees[xyz][band] * daylight[0][band];
            white[c] += weights[band][c];
        }
    }
    // Makes the weights of each channel add up to 1, so that light without any dye comes out as
    // exactly 1, 1, 1. Single weights can be negative, as some pure wavelengths lie outside sRGB.
    for (Color &weight : weights)
        for (size_t c = 0; c < 3; ++c)
            weight[c] /= white[c];
}

FilmModel::FilmModel(const Observer &observer, const FilmRecipe &recipe) : observer_(observer), recipe_(recipe) {
    // A positive shift moves a dye towards longer waves: 5 puts the peak of the first from 660 to
    // 665 nm. This must be done before balanceGreys, which looks through these dyes.
    for (int band = 0; band < Observer::bands; ++band)
        for (int c = 0; c < 3; ++c)
            absorption_[size_t(band)][size_t(c)] = dye(c, 400 + 10 * band - recipe.dyeShift[size_t(c)]);
    balanceGreys();
}

Color FilmModel::look(const Color &dyes) const {
    Color seen{};
    for (size_t band = 0; band < Observer::bands; ++band) {
        const Color &takes = absorption_[band];
        const float density = float(takes[0] * dyes[0] + takes[1] * dyes[1] + takes[2] * dyes[2]);
        // 3.3219281 is the binary logarithm of 10, so this is 10 to the power of -density: density
        // 1 lets a tenth through. Densities of the dyes add up, and the light that passes
        // multiplies.
        const float passes = std::exp2(-3.3219281f * density);
        for (size_t c = 0; c < 3; ++c)
            seen[c] += observer_.weights[band][c] * double(passes);
    }
    return seen;
}

// Finds how much of each dye makes a pure grey, from white to the darkest.
void FilmModel::balanceGreys() {
    // Carried on from grey to grey, so that each search starts close to its goal. White needs no
    // dye at all.
    Color dyes{};
    for (int step = 0; step <= greySteps; ++step) {
        const double grey = std::pow(10, -mostDensity * step / greySteps);
        // Newton's method on logarithms: it measures how each dye changes each channel, and solves
        // for the change that is still missing. The floor of 1e-6 keeps the logarithm away from 0
        // and negative light.
        for (int turn = 0; turn < 8; ++turn) {
            const Color seen = look(dyes);
            std::array<Color, 3> slope;
            Color missing;
            for (size_t c = 0; c < 3; ++c) {
                missing[c] = std::log(grey / std::max(seen[c], 1e-6));
                for (size_t d = 0; d < 3; ++d) {
                    Color more = dyes;
                    more[d] += 1e-3;
                    slope[c][d] = std::log(std::max(look(more)[c], 1e-6) / std::max(seen[c], 1e-6)) / 1e-3;
                }
            }
            const Color change = solve(slope, missing);
            // Short steps keep the search from leaping away where the slope misleads. Dyes can't
            // be negative.
            for (size_t d = 0; d < 3; ++d)
                dyes[d] = std::clamp(dyes[d] + std::clamp(change[d], -0.2, 0.2), 0.0, 6.0);
        }
        greys_.push_back(dyes);
    }
}

double FilmModel::dyeFor(size_t layer, double density) const {
    const double at = std::clamp(density / mostDensity, 0.0, 1.0) * greySteps;
    // Density 1.62 gives 32.4: entry 32 and four tenths of the way to 33. The greatest density
    // gives 64, which must use the last pair, 63 and 64, or the next entry would lie past the end.
    const size_t step = std::min(size_t(at), size_t(greySteps - 1));
    return greys_[step][layer] + (greys_[step + 1][layer] - greys_[step][layer]) * (at - double(step));
}

Color FilmModel::operator()(const Color &photo) const {
    const FilmRecipe &film = recipe_;
    Color light; // that reaches the layers
    for (size_t c = 0; c < 3; ++c)
        light[c] = toLinear(photo[c]);
    const Color &pan = film.panchromatic;
    // Moves each layer towards the mean: with a leak of 0.1, light of 0.9, 0.3, 0.3 becomes 0.86,
    // 0.32, 0.32.
    const double mean = (light[0] + light[1] + light[2]) / 3;
    for (double &one : light)
        one += (mean - one) * film.leak;
    // All layers get the same light here, so colour can only come from the tints below. Dividing
    // by the sum keeps white white, whatever the weights add up to.
    if (pan[0] + pan[1] + pan[2] > 0) {
        const double grey = light[0] * pan[0] + light[1] * pan[1] + light[2] * pan[2];
        light.fill(grey / (pan[0] + pan[1] + pan[2]));
    }

    const Color inLights{0.1 * film.lightWarmth, 0.1 * film.lightGreen, -0.1 * film.lightWarmth},
        inShadows{0.1 * film.shadowWarmth, 0.1 * film.shadowGreen, -0.1 * film.shadowWarmth};
    Color density;
    for (size_t c = 0; c < 3; ++c) {
        const double x = toLevel(light[c]);
        // The factor x * (1 - x) below is 0 at both ends, which holds black and white in place.
        // With a contrast of 0.2 alone, 0.75 rises to about 0.769 and 0.25 falls to about 0.231.
        const double bend =
            film.brightness + film.contrast * (2 * x - 1) + inLights[c] * 2 * x + inShadows[c] * 2 * (1 - x);
        density[c] = -std::log10(std::max(toLinear(std::clamp(x + x * (1 - x) * bend, 0.0, 1.0)), 1e-4));
        density[c] = std::min(density[c], mostDensity);
    }
    // Small differences hardly change, while large ones approach mostApart without reaching it:
    // 1.5 becomes about 1.06.
    const double lightest = std::min({density[0], density[1], density[2]});
    for (double &one : density) // coloured lamps stay light: no layer gets much denser than the lightest
        one = lightest + (one - lightest) / std::hypot(1, (one - lightest) / mostApart);
    Color dyes;
    for (size_t c = 0; c < 3; ++c) {
        double own = density[c];
        // Equal densities add nothing, so greys stay as they are. A layer 0.5 denser than a
        // neighbour with an inhibition of 0.2 gains 0.05, and no neighbour can add more than half
        // its inhibition.
        for (size_t other = 0; other < 3; ++other) {
            const double apart = density[c] - density[other]; // strong colours have no need of more
            own += film.inhibition[other] * apart / (1 + 2 * std::abs(apart));
        }
        dyes[c] = dyeFor(c, own);
    }
    Color seen = look(dyes);
    for (double &one : seen)
        one = toLevel(std::clamp(one, 0.0, 1.0));
    return seen;
}
