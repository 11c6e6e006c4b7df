#pragma once

#include "engine/image_buffer.h"

struct Lab {
    float l, a, b;
};

// CIE L*a*b* (D65) of 8-bit sRGB.
Lab to_lab(unsigned char red, unsigned char green, unsigned char blue);

// Writes the colour of `lab` over blue, green and red of the pixel.
void write_lab(const Lab &lab, unsigned char *bgra);
