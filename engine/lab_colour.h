#pragma once

// The light that each level of an sRGB picture stands for, 0 to 1.
struct LinearLight {
    float of[256];
    LinearLight();
};
extern const LinearLight srgb_to_linear;
