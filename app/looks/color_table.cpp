/*
 * Judges, builds and samples tables that turn one colour into another. sampleColorTable() takes a
 * colour through domain, shaper, table and strength, in that order; isEffectiveTable() asks
 * whether one of these stages, or a film effect, does anything visible. A table needs a size of 2
 * or more: a single step leaves nothing to divide by or blend between.
 */
#include "looks/color_table.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// About half a level of an 8-bit channel: 0.002 * 255 is 0.51.
bool differs(float one, float other) { return std::abs(one - other) > 0.002f; }

bool isCurved(const QList<float> &shaper) {
    const qsizetype steps = shaper.size() / 3;
    for (qsizetype i = 0; steps >= 2 && i < shaper.size(); ++i)
        if (differs(shaper[i], float(i / 3) / float(steps - 1))) return true;
    return false;
}

// Compares each point with its own place in the grid. With size 2, point 5 stands at red 1, green
// 0, blue 1; other values there count as a change.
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
    // Written this way round so that NaN counts as no strength too.
    if (!(table.strength > 0)) return false;
    const FilmEffects &film = table.filmEffects;
    const auto isMoved = [](const std::array<float, 3> &domain, float usual) {
        return std::any_of(domain.begin(), domain.end(), [usual](float value) { return differs(value, usual); });
    };
    return film.grain > 0 || film.halation > 0 || film.vignette > 0 || isMoved(table.domainMin, 0) ||
           isMoved(table.domainMax, 1) || differs(table.shaperMin, 0) || differs(table.shaperMax, 1) ||
           isCurved(table.shaper) || movesColours(table);
}

// Colours mix evenly, so its eight corners say it all. What lies beyond black and white is cut when it is applied.
ColorTable tableOf(const ColorMatrix &matrix) {
    ColorTable table;
    for (int corner = 0; corner < 8; ++corner) {
        // Corner 5 is red 1, green 0, blue 1, which is also point 5 of the table. The last entry
        // brings offsets to the scale of 0 to 1: 51 adds 0.2.
        const double color[] = {double(corner & 1), double(corner >> 1 & 1), double(corner >> 2), 1, 1 / 255.0};
        for (int row = 0; row < 3; ++row)
            table.values[3 * corner + row] = float(std::inner_product(color, color + 5, matrix.begin() + 5 * row, 0.0));
    }
    return table;
}

std::array<double, 3> sampleColorTable(const ColorTable &table, std::array<double, 3> color) {
    const int last = table.size - 1;
    const qsizetype steps = table.shaper.size() / 3;
    qsizetype low[3];
    double part[3];
    for (int c = 0; c < 3; ++c) {
        double at = (color[c] - table.domainMin[c]) / (table.domainMax[c] - table.domainMin[c]);
        at = std::clamp(at, 0.0, 1.0);
        if (steps > 1) {
            const double place = std::clamp((at - table.shaperMin) / (table.shaperMax - table.shaperMin), 0.0, 1.0);
            // Stops at the last step but one, so that a next one exists. With 5 steps, 0.6 lies at
            // 2.4: step 2, and 0.4 of the way to step 3.
            const qsizetype step = std::min(qsizetype(place * double(steps - 1)), steps - 2);
            const double from = table.shaper[3 * step + c], to = table.shaper[3 * step + 3 + c];
            at = std::clamp(from + (to - from) * (place * double(steps - 1) - double(step)), 0.0, 1.0);
        }
        // The upper end belongs to the last cell: with size 33, 1.0 gives cell 31 and part 1.
        low[c] = std::min(int(at * last), last - 1);
        part[c] = at * last - double(low[c]);
    }
    std::array<double, 3> result{};
    for (int corner = 0; corner < 8; ++corner) {
        const int red = corner & 1, green = corner >> 1 & 1, blue = corner >> 2;
        // The eight weights add up to 1, so a point hit exactly returns its own value.
        const double weight =
            (red ? part[0] : 1 - part[0]) * (green ? part[1] : 1 - part[1]) * (blue ? part[2] : 1 - part[2]);
        const qsizetype point = ((low[2] + blue) * table.size + low[1] + green) * table.size + low[0] + red;
        for (int c = 0; c < 3; ++c)
            result[c] += weight * double(table.values[3 * point + c]);
    }
    for (int c = 0; c < 3; ++c)
        result[c] = color[c] + (std::clamp(result[c], 0.0, 1.0) - color[c]) * table.strength;
    return result;
}
