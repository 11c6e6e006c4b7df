/*
 * Fills a 256-entry table with the sRGB decoding curve once, during static initialisation.
 */
#include "engine/lab_colour.h"

#include <cmath>

LinearLight::LinearLight() {
    for (int i = 0; i < 256; ++i) {
        const float v = i / 255.f;
        of[i] = v <= 0.04045f ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f);
    }
}

const LinearLight srgb_to_linear;
