#include "looks/film_effects.h"

#include "base/stored_record.h"

namespace {

const struct {
    const char *key;
    double FilmEffects::*member;
    double least, most;
} numbers[] = {
    {"grain", &FilmEffects::grain, 0, 0.15},      {"grainSize", &FilmEffects::grainSize, 0.25, 4},
    {"halation", &FilmEffects::halation, 0, 2},   {"halationThreshold", &FilmEffects::halationThreshold, 0.1, 1},
    {"vignette", &FilmEffects::vignette, 0, 1},   {"tintRed", &FilmEffects::tintRed, 0, 1},
    {"tintGreen", &FilmEffects::tintGreen, 0, 1}, {"tintBlue", &FilmEffects::tintBlue, 0, 1},
};

} // namespace

QJsonObject toJson(const FilmEffects &effects) {
    QJsonObject object{{"monochrome", effects.monochrome}};
    const RecordWriter write(object);
    for (const auto &number : numbers)
        write(number.key, effects.*number.member);
    return object;
}

FilmEffects filmEffectsFromJson(const QJsonObject &object) {
    const RecordReader read(object);
    FilmEffects effects;
    read("monochrome", effects.monochrome);
    for (const auto &number : numbers) {
        double &amount = effects.*number.member;
        read(number.key, amount);
        if (!(amount >= number.least && amount <= number.most)) throw Problem(QString("胶片参数无效：") + number.key);
    }
    return effects;
}
