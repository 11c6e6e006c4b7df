#pragma once

#include "looks/film_effects.h"

#include <QList>
#include <array>

// A look as a table from colour to colour, with what film does beside it. Copies share the table itself.
struct ColorTable {
    int size = 2; // of each edge, up to 65
    // For each point red, green and blue; red varies fastest. This one changes nothing.
    QList<float> values = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0, 0, 0, 1, 1, 0, 1, 0, 1, 1, 1, 1, 1};
    std::array<float, 3> domainMin{0, 0, 0}, domainMax{1, 1, 1}; // the colours at its first and last point
    QList<float> shaper;                                         // curves before the table; empty: none
    float shaperMin = 0, shaperMax = 1;
    double strength = 1; // of all this, 0 to 1
    FilmEffects filmEffects;

    bool operator==(const ColorTable &) const = default;
};

// Whether it changes a photo so that anybody could see it.
bool isEffectiveTable(const ColorTable &table);
