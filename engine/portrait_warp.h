#pragma once

#include "engine/body_subjects.h"

// An elliptical field that shifts and scales the positions that pixels take their colour from. All in pixels.
struct WarpPrimitive {
    float cx = 0, cy = 0, rx = 0, ry = 0;
    float tx = 0, ty = 0; // shift at full weight
    float sx = 0, sy = 0; // share of the distance to the centre, added at full weight
    bool lower_only = false;
    float ref_y = -1; // fades in below this line; -1 for none
    int subject = -1; // the body it belongs to
};

// Rows that move up together: the shift ramps in from y0 to y1, holds to y2 and ramps out by y3.
struct LegBand {
    float y0 = 0, y1 = 0, y2 = 0, y3 = 0, shift = 0;
};

// Applies all primitives in one go and returns how many bodies moved. People do not pull at their neighbours.
int warp_primitives(ImageBuffer &image, std::vector<WarpPrimitive> primitives,
                    const std::vector<ClassifiedBody> &bodies = {}, const LegBand &band = {},
                    const std::vector<ProtectSegment> &protect = {});
