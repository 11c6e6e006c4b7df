/*
 * Turns a film design into what the booth reads: a colour table, a matrix that comes close to it,
 * words and effects. makeFilm asks one FilmModel for all colours, first those of the chart, then
 * those of the table. The table's points are spread evenly along shaperAt, and levelAt is the
 * inverse that finds the level of each. Whoever reads the table must therefore send a level
 * through shaperAt first.
 */
#include "film_files.h"

#include <QStringList>
#include <cmath>

namespace {

constexpr double flare = 0.03; // of any lens: it keeps the darkest light from taking all points

// The middle, 0.5, gives a linear light of about 0.146 and so a level of about 0.42. The limit of
// 1 catches rounding at the upper end.
double levelAt(double shaped) { return toLevel(std::min(1.0, flare * (std::pow((1 + flare) / flare, shaped) - 1))); }

// Faces and what stands around them count most: the live picture shows the film by this matrix alone.
ColorMatrix fitFilm(const FilmModel &film) {
    std::vector<ColorSample> samples;
    for (const Color &color : colorChart()) {
        const Lab lab = toLab(color);
        samples.push_back({color, film(color), lab.chroma() < 30 ? 3.0 : 1.0});
    }
    // The chart holds these tones already, so this weight comes on top of the one they got there.
    for (const Color &skin : skinTones)
        samples.push_back({skin, film(skin), 8});
    return fitMatrix(samples);
}

} // namespace

double shaperAt(double level) { return std::log((toLinear(level) + flare) / flare) / std::log((1 + flare) / flare); }

MadeFilm makeFilm(const Observer &observer, const FilmDesign &design) {
    const FilmModel film(observer, design.recipe);
    MadeFilm made;
    for (const Color &color : colorChart())
        made.seen.push_back(toLab(film(color)));
    made.harm = harmDoneBy(made.seen, design.isMonochrome());

    std::array<double, film_files::size> levels;
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i] = levelAt(double(i) / (film_files::size - 1));
    made.table.reserve(film_files::tableBytes);
    // Red runs fastest and blue slowest, with three bytes for each point. The film's levels stay
    // within 0 and 1, so each fits a byte.
    for (const double blue : levels)
        for (const double green : levels)
            for (const double red : levels)
                for (const double channel : film({red, green, blue}))
                    made.table.append(char(std::lround(255 * channel)));
    made.matrix = fitFilm(film);
    return made;
}

QString describe(const FilmDesign &design) {
    const FilmRecipe &film = design.recipe;
    QStringList words;
    // Says nothing of values within the limits, the limits themselves included.
    const auto tell = [&words](double value, double enough, const char *more, const char *less) {
        if (value > enough) words << more;
        if (value < -enough) words << less;
    };
    tell(film.brightness, 0.08, "整体明亮", "整体沉稳");
    tell(film.lightWarmth, 0.1, "高光偏暖", "高光偏冷");
    tell(film.shadowWarmth, 0.15, "暗部偏暖", "暗部偏青");
    tell(film.lightGreen + film.shadowGreen, 0.1, "略带绿意", "略带粉调");
    tell(film.contrast, 0.12, "反差鲜明", "反差柔和");
    // Layers that hold each other back make colours stronger, and leaking light makes them weaker.
    // With 0.08 as the middle, more than 0.14 counts as rich and less than 0.02 as pale.
    const double colour = (film.inhibition[0] + film.inhibition[1] + film.inhibition[2]) / 3 - film.leak;
    if (!design.isMonochrome()) tell(colour - 0.08, 0.06, "色彩浓郁", "色彩淡雅");
    if (design.isMonochrome() && film.panchromatic[0] > 0.6) words << "肤色明净，天空深沉";
    if (design.isMonochrome() && film.panchromatic[2] > 0.3) words << "肤色深沉，如早年相片";
    if (words.isEmpty()) words << "接近原片，层次自然";
    return words.join("，");
}

FilmEffects effectsOf(const FilmDesign &design) {
    const FilmTexture &texture = design.texture;
    return {.grain = texture.grain,
            .grainSize = texture.grainSize,
            .halation = texture.halation,
            .halationThreshold = 0.94,
            .vignette = texture.vignette,
            .monochrome = design.isMonochrome()};
}
