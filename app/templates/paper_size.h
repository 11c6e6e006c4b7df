#pragma once

#include <QSizeF>
#include <QString>

enum class CanvasOrientation { Portrait, Landscape };

// The papers a template can be made for, in the order in which screens offer them.
enum class PaperSize {
    Size2x6,
    Size4R,
    Size5R,
    Size6R,
    SizeA4,
    Size5x5,
    Size8x10,
    SizePostcard,
    SizeCustom,
    Size6x14,
    Size6x20
};

QString paperLabel(PaperSize size);
bool isPanorama(PaperSize size); // from several sheets of a dye-sublimation printer

// Upright, in inches; a custom paper has its size in the template.
QSizeF paperInches(PaperSize size);

// The preset that an old template means with a label such as "4R" or "全景 6×14".
PaperSize paperFromLegacyLabel(const QString &label);
