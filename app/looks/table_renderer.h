#pragma once

#include "looks/color_table.h"

#include <QImage>

// Gives a picture its film, as the engine does it for whole photos. Blocking.
void applyColorTable(QImage &picture, const ColorTable &table);
