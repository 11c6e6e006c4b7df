// The body of film_rows_v2.cpp and film_rows_v3.cpp. Nothing from the standard library is called here: the linker might
// keep a copy that only the newest processors understand, and everyone would use it.

#include "platform/film_look/film_rows.h"

namespace {

using TwoPixels = float __attribute__((vector_size(32)));
using Integers = int32_t __attribute__((vector_size(16)));

// The first comparison is false for a number that is none, so that becomes `low`. Turning the
// comparison round would let it through.
inline float within(float x, float low, float high) {
    x = x > low ? x : low;
    return x < high ? x : high;
}
// Copied, since the bytes needn't be aligned for an integer. On a little-endian processor blue
// ends up in the lowest eight bits and alpha in the highest.
inline uint32_t load(const uint8_t *pixels, int i) {
    uint32_t pixel;
    __builtin_memcpy(&pixel, pixels + 4 * i, 4);
    return pixel;
}
inline float blue(uint32_t pixel) { return float(int(pixel & 255)); }
inline float green(uint32_t pixel) { return float(int(pixel >> 8 & 255)); }
inline float red(uint32_t pixel) { return float(int(pixel >> 16 & 255)); }
inline Pixel pixel_of(uint32_t pixel) { return Pixel{blue(pixel), green(pixel), red(pixel), 0}; }
inline float luma(uint32_t pixel) {
    return (0.0722f * blue(pixel) + 0.7152f * green(pixel) + 0.2126f * red(pixel)) * (1 / 255.f);
}

// Rounds to the nearest levels and keeps alpha.
inline void store(Pixel levels, uint32_t old, uint8_t *pixels, int i) {
    const Pixel none = {}, most = none + 255;
    // The conversion below cuts off the fraction, so 127.6 becomes 128.1 and then 128. Clamping
    // comes after the half is added, so 255.3 still ends at 255.
    levels += 0.5f;
    levels = levels > none ? levels : none;
    levels = levels < most ? levels : most;
    const Integers whole = __builtin_convertvector(levels, Integers);
    // Each level must be within 0 to 255 here, or it would spill into the next channel.
    const uint32_t pixel = (old & 0xff000000) | uint32_t(whole[2] << 16 | whole[1] << 8 | whole[0]);
    __builtin_memcpy(pixels + 4 * i, &pixel, 4);
}

void split(const uint8_t *pixels, const FilmRows::Light *light, float *const channels[3], int n) {
    float *__restrict b = channels[0], *__restrict g = channels[1], *__restrict r = channels[2];
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        b[i] = blue(pixel) * (1 / 255.f);
        g[i] = green(pixel) * (1 / 255.f);
        r[i] = red(pixel) * (1 / 255.f);
    }
    if (!light) return;
    float arriving[FilmRows::most_pixels];
    for (int i = 0; i < n; ++i) {
        const BetweenPoints column = light->columns[i];
        const float *const spread = light->spread + column.point;
        // Reads the point after `point` even when `part` is 0, so `spread` needs one entry more
        // than the grid has columns.
        arriving[i] = spread[0] + (spread[1] - spread[0]) * column.part;
    }
    const float threshold = light->threshold, scale = light->scale;
    const float blue_light = light->color[0], green_light = light->color[1], red_light = light->color[2];
    for (int i = 0; i < n; ++i) {
        // What the pixel gives off itself is taken from what arrives, so a light isn't brightened
        // by its own glow. With threshold 0.8 and scale 5, a luma of 0.9 has 0.5 of its own; if
        // 0.7 arrives, 0.2 is added, times the light's colour.
        const float own = within(0.0722f * b[i] + 0.7152f * g[i] + 0.2126f * r[i] - threshold, 0, 1) * scale;
        const float more = within(arriving[i] - own, 0, 1e9f);
        b[i] = within(b[i] + more * blue_light, 0, 1);
        g[i] = within(g[i] + more * green_light, 0, 1);
        r[i] = within(r[i] + more * red_light, 0, 1);
    }
}

// Damaged tables make numbers that are none; these become 0, since they would point far outside the curve or the table.
void prepare(float *__restrict channel, const FilmRows::Input &input, int n) {
    // A copy, which writes to `channel` can't change, so its values needn't be read again for each
    // pixel.
    const FilmRows::Input in = input;
    for (int i = 0; i < n; ++i)
        channel[i] = within((channel[i] - in.domain_min) * in.domain_scale, 0, 1);
    if (in.last < 1) return;
    const float *__restrict const curve = in.curve;
    for (int i = 0; i < n; ++i) {
        const float at = within((channel[i] - in.curve_min) / in.curve_length, 0, 1) * float(in.last);
        int point = int(at);
        // Keeps point + 1 on the curve. With `last` 3, an input of 1 gives `at` 3 but point 2, and
        // the full step up from there reaches curve[3].
        point = point < in.last ? point : in.last - 1;
        const float low = curve[point], high = curve[point + 1];
        channel[i] = within(low + (high - low) * (at - float(point)), 0, 1);
    }
}

// First all places and weights, which the compiler does for eight pixels at once, then the cells, whose places jump.
void apply_table(uint8_t *pixels, const float *const channels[3], const FilmRows::Table &table, const float *darken,
                 int n) {
    int32_t places[FilmRows::most_pixels];
    float shares[4][FilmRows::most_pixels], red_shares[FilmRows::most_pixels];
    const int last = table.side - 1, side = table.side;
    const float *__restrict b = channels[0], *__restrict g = channels[1], *__restrict r = channels[2];
    for (int i = 0; i < n; ++i) {
        const float at[3] = {b[i] * float(last), g[i] * float(last), r[i] * float(last)};
        int low[3];
        float part[3];
        for (int c = 0; c < 3; ++c) {
            low[c] = int(at[c]);
            // The side must be at least 2, or this gives -1.
            low[c] = low[c] < last ? low[c] : last - 1; // the last cell has a neighbour below only
            part[c] = at[c] - float(low[c]);
        }
        // With side 33, blue 1, green 2 and red 3 lie at (1 × 33 + 2) × 33 + 3 = 1158.
        places[i] = (low[0] * side + low[1]) * side + low[2];
        red_shares[i] = part[2];
        // The weights of the four neighbours in blue and green; they add up to 1. Their order must
        // match `neighbours` below, where `side` is one step in green and side² one in blue.
        shares[0][i] = (1 - part[0]) * (1 - part[1]);
        shares[1][i] = (1 - part[0]) * part[1];
        shares[2][i] = part[0] * (1 - part[1]);
        shares[3][i] = part[0] * part[1];
    }
    const int neighbours[4] = {0, side, side * side, side * side + side};
    for (int i = 0; i < n; ++i) {
        const Pixel *const cell = table.cells + places[i];
        TwoPixels sum = {}; // of both neighbours along red
        for (int c = 0; c < 4; ++c) {
            TwoPixels pair;
            // Takes two cells at once, this one and the next along red, which lie side by side.
            __builtin_memcpy(&pair, cell + neighbours[c], sizeof pair);
            sum += pair * shares[c][i];
        }
        const Pixel low = __builtin_shufflevector(sum, sum, 0, 1, 2, 3),
                    high = __builtin_shufflevector(sum, sum, 4, 5, 6, 7);
        // Clamped before the mixing: a number that is none would otherwise spoil the pixel even at
        // strength 0.
        const Pixel none = {}, most = none + 255;
        Pixel color = low + (high - low) * red_shares[i];
        color = color > none ? color : none;
        color = color < most ? color : most;
        const uint32_t old = load(pixels, i);
        const Pixel original = pixel_of(old);
        // Strength 0 keeps the original and 1 takes the table's colour; the darkening applies to
        // the mixture.
        store((original + (color - original) * table.strength) * darken[i], old, pixels, i);
    }
}

void add_grain(uint8_t *pixels, const Pixel *noise, const BetweenPoints *columns, float amplitude, int n) {
    float amounts[FilmRows::most_pixels];
    for (int i = 0; i < n; ++i) {
        const float light = luma(load(pixels, i));
        // Strongest in the middle tones: luma 0.5 gives 1.65 times the amplitude, black and white
        // 0.35 times. The clamp keeps a luma rounded to just above 1 from giving the root of a
        // negative number.
        amounts[i] = amplitude * (2.6f * __builtin_sqrtf(within(light * (1 - light), 0, 1)) + 0.35f);
    }
    for (int i = 0; i < n; ++i) {
        // The noise needs a point beyond the last one that a column names.
        const Pixel left = noise[columns[i].point], right = noise[columns[i].point + 1];
        const uint32_t old = load(pixels, i);
        store(pixel_of(old) + (left + (right - left) * columns[i].part) * amounts[i], old, pixels, i);
    }
}

// In the order of the members of FilmRows.
constexpr FilmRows all = {split, prepare, apply_table, add_grain};

} // namespace
