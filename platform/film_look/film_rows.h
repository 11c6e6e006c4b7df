#pragma once

#include <cstdint>

// Four floats for one pixel: blue, green, red, nothing.
using Pixel = float __attribute__((vector_size(16)));

// Where a column of the photo lies between two points of a coarser grid.
struct BetweenPoints {
    int point;
    float part;
};

// The inner loops over the pixels of a row: what costs the time of a look. They are compiled once for every kind of
// processor (film_rows_v2.cpp, film_rows_v3.cpp). At most `most_pixels` a call.
struct FilmRows {
    static constexpr int most_pixels = 256;

    struct Light {
        const float *spread;          // what arrives from around, for each point of the grid
        const BetweenPoints *columns; // of the pixels
        float threshold, scale;       // how far a pixel glows itself
        float color[3];               // blue, green, red
    };
    // Channels of 0 to 1, blue, green and red. Without light they are only taken apart.
    void (*split)(const uint8_t *pixels, const Light *light, float *const channels[3], int n);

    // From the table's domain to 0 to 1, and through a curve of `last` + 1 points when there is one.
    struct Input {
        float domain_min, domain_scale;
        const float *curve;
        int last; // 0 without a curve
        float curve_min, curve_length;
    };
    void (*prepare)(float *channel, const Input &input, int n);

    struct Table {
        const Pixel *cells; // levels; red varies fastest
        int side;
        float strength;
    };
    // Sends every pixel through the table, at the place that `channels` tell (0 to 1), and darkens it.
    void (*apply_table)(uint8_t *pixels, const float *const channels[3], const Table &table, const float *darken,
                        int n);

    // `noise` holds the grid's points for this row.
    void (*add_grain)(uint8_t *pixels, const Pixel *noise, const BetweenPoints *columns, float amplitude, int n);
};

const FilmRows &film_rows();

extern const FilmRows film_rows_v2, film_rows_v3;
