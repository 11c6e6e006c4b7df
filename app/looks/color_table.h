#pragma once

#include "looks/colour_matrix.h"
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
    QString title = {};

    bool operator==(const ColorTable &) const = default;
};

// What a matrix does, as a table.
ColorTable tableOf(const ColorMatrix &matrix);

// Whether it changes a photo so that anybody could see it.
bool isEffectiveTable(const ColorTable &table);

// What becomes of one colour, without film effects.
std::array<double, 3> sampleColorTable(const ColorTable &table, std::array<double, 3> color);
