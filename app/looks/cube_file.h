#pragma once

#include "looks/color_table.h"

// Reads what other programs write as .cube: a colour table, curves, or both. Throws with what is wrong for the
// operator.
ColorTable parseCube(const QByteArray &text);

// Writes one that parseCube() reads back the same, its film effects included.
QByteArray toCube(const ColorTable &table);
