#pragma once

#include "looks/color_table.h"

// Turns a Lightroom preset into a colour table: its light, white balance, curves, colour grading and HSL. Masks, camera
// profiles and what belongs to sharpness are left out. Throws when it is damaged or has nothing to convert.
ColorTable convertXmp(const QByteArray &preset);
