#include "looks/color_table.h"

#include <algorithm>
#include <cmath>

namespace {

bool differs(float one, float other) { return std::abs(one - other) > 0.002f; }

bool isCurved(const QList<float> &shaper) {
    const qsizetype steps = shaper.size() / 3;
    for (qsizetype i = 0; steps >= 2 && i < shaper.size(); ++i)
        if (differs(shaper[i], float(i / 3) / float(steps - 1))) return true;
    return false;
}

bool movesColours(const ColorTable &table) {
    const int steps = table.size;
    for (qsizetype i = 0; i < table.values.size(); ++i) {
        const qsizetype point = i / 3;
        const qsizetype place[] = {point % steps, point / steps % steps, point / steps / steps};
        if (differs(table.values[i], float(place[i % 3]) / float(steps - 1))) return true;
    }
    return false;
}

} // namespace

bool isEffectiveTable(const ColorTable &table) {
    if (!(table.strength > 0)) return false;
    const FilmEffects &film = table.filmEffects;
    const auto isMoved = [](const std::array<float, 3> &domain, float usual) {
        return std::any_of(domain.begin(), domain.end(), [usual](float value) { return differs(value, usual); });
    };
    return film.grain > 0 || film.halation > 0 || film.vignette > 0 || isMoved(table.domainMin, 0) ||
           isMoved(table.domainMax, 1) || differs(table.shaperMin, 0) || differs(table.shaperMax, 1) ||
           isCurved(table.shaper) || movesColours(table);
}
