#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

// Colour looks: a table from colour to colour, and what film does beside it (glow around lights, darker corners,
// grain). The engine and the application's own rendering share it.

struct ColorTableView {
    std::span<const float> cells = {}; // side³ × red, green, blue from 0 to 1; red varies fastest
    int side = 0;
    std::array<float, 3> domain_min{0, 0, 0}, domain_max{1, 1, 1};
    std::span<const float> shaper = {}; // optional curves, red, green, blue for each entry; applied before the table
    float shaper_min = 0, shaper_max = 1;
    float strength = 1; // of everything, film effects included
};

struct FilmLook {
    float grain_amount = 0; // to 0.15
    float grain_size = 1;   // 0.25 to 4
    float glow_strength = 0;
    float glow_threshold = 1; // luma above which light glows
    std::array<float, 3> glow_color{1, 1, 1};
    bool monochrome = false;
    float vignette = 0;
};

// Changes a picture of blue, green, red and alpha bytes in place. The table's values must have been checked. The grain
// is a fixed function of the position: the same photo always comes out the same.
void apply_film_look(uint8_t *pixels, int width, int height, size_t stride, const ColorTableView &table,
                     const std::optional<FilmLook> &film = {});
