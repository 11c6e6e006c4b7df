#include "looks/film_effects.h"

#include "base/problem.h"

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
    for (const auto &number : numbers)
        object[QLatin1String(number.key)] = effects.*number.member;
    return object;
}

FilmEffects filmEffectsFromJson(const QJsonObject &object) {
    const QJsonValue monochrome = object["monochrome"];
    if (!monochrome.isBool() && !monochrome.isNull() && !monochrome.isUndefined()) throw Problem("胶片黑白参数无效");
    FilmEffects effects;
    effects.monochrome = monochrome.toBool();
    for (const auto &number : numbers) {
        const QJsonValue value = object[QLatin1String(number.key)];
        if (value.isNull() || value.isUndefined()) continue;
        const double amount = value.toDouble(-1);
        if (!(amount >= number.least && amount <= number.most)) throw Problem(QString("胶片参数无效：") + number.key);
        effects.*number.member = amount;
    }
    return effects;
}
