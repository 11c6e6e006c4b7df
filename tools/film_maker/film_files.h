#pragma once

#include "film_checks.h"
#include "films.h"
#include "looks/film_catalogue.h"

#include <QImage>
#include <QJsonObject>

// What the booth reads of one film.
struct MadeFilm {
    QByteArray table;
    ColorMatrix matrix;
    std::vector<Lab> seen; // of the colour chart, to compare films
    std::string harm;      // that it would do to faces
};

MadeFilm makeFilm(const Observer &observer, const FilmDesign &design);

// The curve before all tables. It takes a finished photo back to the light that the film saw, where shadows need as
// many points as lights.
double shaperAt(double level);

// What the film does to photos, in words for the operator.
QString describe(const FilmDesign &design);

FilmEffects effectsOf(const FilmDesign &design);
