#pragma once

#include "looks/color_table.h"
#include "looks/colour_matrix.h"

#include <QImage>
#include <optional>

// What a file of a photographer's other programs holds: a colour table, or only a matrix.
struct ImportedFilter {
    ColorMatrix matrix = identityMatrix; // for a table, what comes closest to it
    std::optional<ColorTable> table;
    bool isHald = false;
};

// The endings that it reads.
const QStringList &filterEndings();

// `ending` is lower-case and without its dot. Throws with a sentence for the operator. Blocking.
ImportedFilter readFilterFile(const QString &ending, const QByteArray &content);

// Tried at 64 colours.
ColorMatrix fitTableMatrix(const ColorTable &table);
