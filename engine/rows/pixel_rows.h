#pragma once

#include <cstdint>

// The inner loops over the pixels of a row: what costs the time of a retouch. They are compiled once for every kind of
// processor (pixel_rows_v2.cpp and so on). Pixels are blue, green, red and alpha, which stays as it is; a mask says
// with 0 to 255 how much of a change a pixel takes; floats come from fields (coarse_fields.h).
struct PixelRows {
    void (*luma)(const uint8_t *pixels, uint8_t *luma, int n);

    // Box blur: the mean of 2 × radius + 1 values along a row, then along columns by their running sums.
    // `in` reaches that far beyond both ends of the row.
    void (*blur_row)(const uint8_t *in, uint8_t *out, int n, int radius);
    void (*blur_step)(uint16_t *sums, const uint8_t *entering, const uint8_t *leaving, uint8_t *out, int n, int radius);

    // Between pixels and fields. `rows` are those of a cell row, for the gradient with one more above and below.
    void (*shrink_colour)(const uint8_t *const *rows, float *blue, float *green, float *red, int cells);
    void (*shrink_skin)(const uint8_t *const *rows, const uint8_t *const *masks, float *weight, float *blue,
                        float *green, float *red, int cells); // colours times weights
    void (*shrink_bytes)(const uint8_t *const *rows, float *out, int cells);
    void (*shrink_gradient)(const uint8_t *const *rows, float *out, int cells);
    void (*expand)(const float *upper, const float *lower, float lower_share, float *out, int first_cell, int cells,
                   int field_width);

    // Box blur of 16 lines side by side: in[16 * i + line]. `whole` values on both sides of each count fully, the next
    // ones by `share`.
    void (*blur_lines)(const float *in, float *out, int n, int whole, float share);

    void (*skin_likelihood)(const float *blue, const float *green, const float *red, float *out, int n);
    // Raises each score to how well the colour fits a face's skin. `from` and `step` say where the row lies: -1 and 1
    // are the ends of what belongs to the face.
    struct Skin {
        float a, b, weight, from, step;
    };
    void (*score_skin)(const float *a, const float *b, float *scores, const Skin &, int n);
    void (*gate_light)(const float *scores, const float *l, uint8_t *colour, uint8_t *light, int n);
    void (*skin_gate)(const uint8_t *pixels, const float *score, uint8_t *mask, int n);
    void (*to_lab)(const uint8_t *pixels, float *l, float *a, float *b, int n);

    struct Smoothing {
        const uint8_t *luma, *fine;
        const float *coarse, *likelihood, *open;
        float least_weight, mid_softened, detail_softened;
    };
    void (*smooth)(uint8_t *pixels, const uint8_t *mask, const Smoothing &, int n);
    void (*add_detail)(uint8_t *pixels, const uint8_t *mask, const float *detail, int n);

    // `depth` in quarters of a level.
    void (*spot_brightness)(const uint8_t *pixels, const uint8_t *mask, uint16_t *out, int n);
    void (*largest)(const uint16_t *a, const uint16_t *b, uint16_t *out, int n);
    void (*smallest)(const uint16_t *a, const uint16_t *b, uint16_t *out, int n);
    void (*spot_depth)(const uint16_t *closed, const uint16_t *brightness, uint8_t *depth, int n);
    void (*shrink_spots)(const uint8_t *const *depths, float *out, int cells); // the share that belongs to spots
    void (*mark_dark)(const uint8_t *pixels, const uint8_t *mask, const uint8_t *depth, uint8_t *marks, int n);
    void (*fill_spots)(uint8_t *pixels, const uint8_t *mask, const uint8_t *depth, const float *weight, int n);

    struct ToneShift {
        const float *cb, *cr, *lift, *amount;
    };
    void (*shift_tone)(uint8_t *pixels, const uint8_t *mask, const ToneShift &, int n);

    struct ShadowLift {
        const uint8_t *above, *row, *below, *blurred; // luma
        const float *weight, *zone_weight;
        float lift, zone_lift, deepest;
    };
    void (*lift_shadows)(uint8_t *pixels, const uint8_t *mask, const ShadowLift &, int n);

    void (*reduce_shine)(uint8_t *pixels, const uint8_t *mask, float amount, int n);
    void (*whiten)(uint8_t *pixels, const uint8_t *mask, float whiten, float brighten, float rosy, int n);

    // The rows are copies with one more pixel at each end.
    void (*sharpen)(uint8_t *pixels, const uint8_t *above, const uint8_t *row, const uint8_t *below, float strength,
                    int n);
    void (*shift_q)(uint8_t *pixels, float amount, int n);
    void (*adjust_tone)(uint8_t *pixels, float offset, float contrast, float saturation, float warm, int n);
    void (*apply_matrix)(uint8_t *pixels, const float *matrix, int n);

    // Takes each of n pixels, from (x, y) on, from (dx, dy) beside its place in `picture`, between four pixels.
    void (*warp)(const uint8_t *picture, int width, int height, int x, int y, const float *dx, const float *dy,
                 uint8_t *out, int n);
};

extern const PixelRows pixel_rows_v2, pixel_rows_v3, pixel_rows_v4;

// Those for the processor that this runs on.
const PixelRows &pixel_rows();
