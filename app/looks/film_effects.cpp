/*
 * Turns film effects into JSON and back by walking the one list filmAmounts, so that a number
 * added there is stored, read and checked with no change here.
 */
#include "looks/film_effects.h"

#include "base/stored_record.h"

QJsonObject toJson(const FilmEffects &effects) {
    QJsonObject object{{"monochrome", effects.monochrome}};
    const RecordWriter write(object);
    for (const auto &effect : filmAmounts)
        write(effect.key, effects.*effect.amount);
    return object;
}

FilmEffects filmEffectsFromJson(const QJsonObject &object) {
    const RecordReader read(object);
    FilmEffects effects;
    read("monochrome", effects.monochrome);
    for (const auto &effect : filmAmounts) {
        double &amount = effects.*effect.amount;
        read(effect.key, amount);
        // Negated so that NaN, for which both comparisons are false, is refused as well.
        if (!(amount >= effect.least && amount <= effect.most)) throw Problem(QString("胶片参数无效：") + effect.key);
    }
    return effects;
}
