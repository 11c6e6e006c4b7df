#pragma once

#include "looks/colour_matrix.h"

#include <QJsonArray>
#include <QList>
#include <QString>

// A named look that people choose.
struct Filter {
    QString id, name;
    QString subtitle; // its English name, or the file that it came from
    ColorMatrix matrix = identityMatrix;
    bool isCustom = false;
    bool isGrainy = false;               // its strength is also that of a grain over the photo
    QString group, preview, description; // of films only
};

inline const QString noFilter = "original";

// Those that are made of a matrix alone. The first one changes nothing.
const QList<Filter> &builtInFilters();

// Four rows of five numbers. Nothing if it is anything else.
QJsonArray toJson(const ColorMatrix &matrix);
std::optional<ColorMatrix> matrixFromJson(const QJsonValue &stored);
