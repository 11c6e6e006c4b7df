#pragma once

#include <cstddef>
#include <cstdint>

// Retouching without a search for faces: it works on whatever has the colour of skin. It stands in when the engine
// can't be used, so that guests still get a photo that looks looked after.

// Strengths from 0 to 1; those of the picture are neutral at 0.5.
struct PlainRetouch {
    float smoothing = 0, moisturizing = 0;
    float texture = 0.5f; // how much of the skin's own stays
    float shine = 0, spots = 0;
    bool keep_moles = true;
    float whitening = 0, brightening = 0, evening = 0;
    float wrinkles = 0;
    float brightness = 0.5f, contrast = 0.5f, saturation = 0.5f, sharpness = 0.5f, warmth = 0.5f;
};

// Changes a picture of blue, green, red and alpha bytes in place.
void retouch_plainly(uint8_t *pixels, int width, int height, size_t stride, const PlainRetouch &strengths);

bool is_skin(int red, int green, int blue);
