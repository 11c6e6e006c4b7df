// The body of pixel_rows_v2.cpp and pixel_rows_v3.cpp. Loops have no branches, so that the compiler turns them into
// vector instructions. Nothing from the standard library is called here: the linker might keep a copy that only the
// newest processors understand, and everyone would use it.

#include "engine/lab_colour.h"
#include "engine/pixel_rows.h"

namespace {

inline float smaller(float a, float b) { return a < b ? a : b; }
inline float larger(float a, float b) { return a > b ? a : b; }
inline float within(float x, float low, float high) { return smaller(larger(x, low), high); }
inline float magnitude(float x) { return larger(x, -x); }
inline int smaller(int a, int b) { return a < b ? a : b; }
inline int larger(int a, int b) { return a > b ? a : b; }
inline int magnitude(int x) { return larger(x, -x); }

inline float smoothstep(float x) {
    const float t = within(x, 0, 1);
    return t * t * (3 - 2 * t);
}

// One pixel is one integer, as shuffling single bytes costs more than shifting.
inline uint32_t load(const uint8_t *pixels, int i) {
    uint32_t pixel;
    // Copying the bytes works at any alignment, which a cast to an integer pointer would not.
    __builtin_memcpy(&pixel, pixels + 4 * i, 4);
    return pixel;
}
inline void store(uint8_t *pixels, int i, uint32_t pixel) { __builtin_memcpy(pixels + 4 * i, &pixel, 4); }
// Blue is the lowest byte, so pixels lie in memory as blue, green, red, alpha on a little-endian
// processor.
inline int blue(uint32_t pixel) { return int(pixel & 255); }
inline int green(uint32_t pixel) { return int(pixel >> 8 & 255); }
inline int red(uint32_t pixel) { return int(pixel >> 16 & 255); }
// Adds a half and then cuts off, which rounds: 99.6 becomes 100.1 and then 100. Clamping comes
// before the conversion, so numbers outside 0 to 255 cannot wrap.
inline uint32_t level(float x) { return uint32_t(int(within(x + 0.5f, 0, 255))); }
// Keeps the alpha of the given pixel and replaces the rest.
inline uint32_t coloured(uint32_t pixel, float b, float g, float r) {
    return (pixel & 0xff000000) | level(r) << 16 | level(g) << 8 | level(b);
}
// Adding the same amount to all three channels keeps their differences, unless one of them is
// clamped.
inline uint32_t lightened(uint32_t pixel, float by) {
    return coloured(pixel, blue(pixel) + by, green(pixel) + by, red(pixel) + by);
}
inline float brightness(float b, float g, float r) { return 0.114f * b + 0.587f * g + 0.299f * r; }

// The weights are each rounded up and total 65538, so grey 200 gives 13107600 >> 16 = 200.
void luma(const uint8_t *__restrict pixels, uint8_t *__restrict out, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        // 299, 587 and 114 thousandths; the sum is never a whole number too low
        out[i] = uint8_t((19596 * red(pixel) + 38470 * green(pixel) + 7472 * blue(pixel)) >> 16);
    }
}

// A box blur from running sums: the difference of two sums is the total of the window between
// them, whatever the radius. The end pixels are repeated beyond the row, so n must be at least 1,
// and sums needs n + 2 × radius + 2 entries.
void blur_row(const uint8_t *__restrict in, uint8_t *__restrict out, uint32_t *__restrict sums, int n, int radius) {
    uint32_t sum = 0;
    int i = 0;
    sums[0] = 0;
    for (; i < radius; ++i)
        sums[i + 1] = sum += in[0];
    for (int x = 0; x < n; ++x, ++i)
        sums[i + 1] = sum += in[x];
    for (int x = 0; x <= radius; ++x, ++i)
        sums[i + 1] = sum += in[n - 1];
    const int size = 2 * radius + 1;
    // Rounding the share up makes the cut-off division right: with radius 1, a total of 300 gives
    // 300 × 5592406 >> 24 = 100, where 5592405 would give 99.
    const uint32_t share = (1u << 24) / size + 1; // exact for up to 256 values
    for (int x = 0; x < n; ++x)
        out[x] = uint8_t((sums[x + size] - sums[x]) * share >> 24);
}

// The downward counterpart of blur_row, one row per call. Between calls, sums holds the 2 × radius
// rows that two neighbouring windows share; the entering row completes the window and the leaving
// one is taken off afterwards. Sixteen bits suffice up to radius 128, as 255 × 257 = 65535.
void blur_step(uint16_t *__restrict sums, const uint8_t *__restrict entering, const uint8_t *__restrict leaving,
               uint8_t *__restrict out, int n, int radius) {
    const uint32_t share = (1u << 24) / (2 * radius + 1) + 1;
    for (int x = 0; x < n; ++x) {
        const uint16_t sum = uint16_t(sums[x] + entering[x]);
        out[x] = uint8_t(sum * share >> 24);
        sums[x] = uint16_t(sum - leaving[x]);
    }
}

// Cells are summed up block by block, downwards first: that part has simple steps.
constexpr int cell_block = 32;

// Averages squares of four by four pixels, so rows holds four pointers and each row needs 16 bytes
// per cell. Alpha is summed along with the rest but not used.
void shrink_colour(const uint8_t *const *rows, float *__restrict blues, float *__restrict greens,
                   float *__restrict reds, int cells) {
    uint16_t sums[cell_block * 16];
    for (int begin = 0; begin < cells; begin += cell_block) {
        const int count = smaller(cells - begin, cell_block), at = begin * 16;
        const uint8_t *a = rows[0] + at, *b = rows[1] + at, *c = rows[2] + at, *d = rows[3] + at;
        // Four bytes add up to at most 1020, which fits 16 bits and lets more values share a
        // vector.
        for (int i = 0; i < count * 16; ++i)
            sums[i] = uint16_t(a[i] + b[i] + c[i] + d[i]);
        for (int i = 0; i < count; ++i) {
            const uint16_t *cell = sums + 16 * i;
            blues[begin + i] = float(cell[0] + cell[4] + cell[8] + cell[12]) / 16;
            greens[begin + i] = float(cell[1] + cell[5] + cell[9] + cell[13]) / 16;
            reds[begin + i] = float(cell[2] + cell[6] + cell[10] + cell[14]) / 16;
        }
    }
}

// The same averaging for rows with one byte per pixel.
void shrink_bytes(const uint8_t *const *rows, float *__restrict out, int cells) {
    uint16_t sums[cell_block * 4];
    for (int begin = 0; begin < cells; begin += cell_block) {
        const int count = smaller(cells - begin, cell_block), at = begin * 4;
        const uint8_t *a = rows[0] + at, *b = rows[1] + at, *c = rows[2] + at, *d = rows[3] + at;
        for (int i = 0; i < count * 4; ++i)
            sums[i] = uint16_t(a[i] + b[i] + c[i] + d[i]);
        for (int i = 0; i < count; ++i)
            out[begin + i] = float(sums[4 * i] + sums[4 * i + 1] + sums[4 * i + 2] + sums[4 * i + 3]) / 16;
    }
}

// Mean steepness of each cell. It takes six rows, the first and last only as neighbours, and reads
// one byte before and one after the cells of each middle row.
void shrink_gradient(const uint8_t *const *rows, float *__restrict out, int cells) {
    float sums[cell_block * 4];
    for (int begin = 0; begin < cells; begin += cell_block) {
        const int count = smaller(cells - begin, cell_block), at = begin * 4;
        for (int i = 0; i < count * 4; ++i)
            sums[i] = 0;
        for (int y = 1; y <= 4; ++y) {
            const uint8_t *above = rows[y - 1] + at, *row = rows[y] + at, *below = rows[y + 1] + at;
            for (int i = 0; i < count * 4; ++i) {
                const int dx = row[i + 1] - row[i - 1], dy = below[i] - above[i];
                sums[i] += __builtin_sqrtf(float(dx * dx + dy * dy));
            }
        }
        // There are 16 pixels, and each difference spans two steps, hence 32. A ramp of 10 levels
        // per pixel gives 16 × 20 / 32 = 10.
        for (int i = 0; i < count; ++i)
            out[begin + i] = (sums[4 * i] + sums[4 * i + 1] + sums[4 * i + 2] + sums[4 * i + 3]) / 32;
    }
}

// Enlarges a coarse field four times across, mixing two of its rows by lower_share first. cells
// may be at most 128, because of the buffer. Neighbours come from the whole field, so runs
// processed separately join without a seam, and at the field's ends the outermost cell is
// repeated.
void expand(const float *__restrict upper, const float *__restrict lower, float lower_share, float *__restrict out,
            int first_cell, int cells, int field_width) {
    float mixed[130]; // the longest run and a neighbour on both sides
    const auto mix = [&](int at) { return upper[at] + lower_share * (lower[at] - upper[at]); };
    mixed[0] = mix(larger(first_cell - 1, 0));
    for (int i = 0; i < cells; ++i)
        mixed[i + 1] = mix(first_cell + i);
    mixed[cells + 1] = mix(smaller(first_cell + cells, field_width - 1));
    for (int i = 0; i < cells; ++i) {
        const float left = mixed[i], here = mixed[i + 1], right = mixed[i + 2];
        // Pixel centres lie 3/8 and 1/8 of a cell from the cell's centre. Cells of 0, 8 and 16
        // give 5, 7, 9 and 11 for the middle one, an even slope.
        out[4 * i] = here + 0.375f * (left - here);
        out[4 * i + 1] = here + 0.125f * (left - here);
        out[4 * i + 2] = here + 0.125f * (right - here);
        out[4 * i + 3] = here + 0.375f * (right - here);
    }
}

// Scores colours from 0 to 1 as a product of soft limits, so a single failed limit gives 0.
// Brightness counts from 38 and fades out between 225 and 248; cr and cb each have a lower and an
// upper ramp. A mid grey of 128 passes the brightness limits but ends near 0.02, as red barely
// exceeds what the ramps demand.
void skin_likelihood(const float *__restrict blues, const float *__restrict greens, const float *__restrict reds,
                     float *__restrict out, int n) {
    for (int i = 0; i < n; ++i) {
        const float b = blues[i], g = greens[i], r = reds[i], light = brightness(b, g, r);
        const float cr = 0.5f * r - 0.419f * g - 0.081f * b + 128, cb = -0.169f * r - 0.331f * g + 0.5f * b + 128;
        out[i] = smoothstep((r - g + 4) / 12) * smoothstep((light - 38) / 22) * (1 - smoothstep((light - 225) / 23)) *
                 (1 - 0.1f * smoothstep((light - 190) / 45)) * smoothstep((cr - 126) / 12) *
                 (1 - smoothstep((cr - 168) / 17)) * smoothstep((cb - 72) / 16) * (1 - smoothstep((cb - 126) / 20));
    }
}

// Refines a smooth score with the colour of each pixel. The score is on the mask's scale of 0 to
// 255, as the product is rounded straight to a byte. Red must lead green by more than 1 and blue
// by more than 4, so greys get 0 however high their score is.
void skin_gate(const uint8_t *__restrict pixels, const float *__restrict score, uint8_t *__restrict mask, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel)), light = brightness(b, g, r);
        mask[i] = uint8_t(level(score[i] * smoothstep((r - g - 1) * 0.125f) * smoothstep((r - b - 4) / 14) *
                                smoothstep((light - 35) / 30) * (1 - smoothstep((light - 229) / 23))));
    }
}

// Dividing the bits by three divides the exponent by three, and the constant restores its bias.
// The step leaves an exact guess unchanged, as c then equals x. Needs x above 0; lab_curve sends
// only such values here.
inline float cube_root(float x) { // a guess from the exponent and one Halley step
    const float y = __builtin_bit_cast(float, int(float(__builtin_bit_cast(int, x)) * (1 / 3.f)) + 0x2a5137a0);
    const float c = y * y * y;
    return y * (c + 2 * x) / (2 * c + x);
}
// The straight part near black meets the cube root at about 0.2069, the threshold at which
// from_lab_curve switches back.
inline float lab_curve(float t) { return t > 0.008856452f ? cube_root(t) : t / 0.12841856f + 0.13793103f; }
inline float from_lab_curve(float t) { return t > 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841856f; }

// Gives a level from 0 to 255, not yet rounded. The clamp must come first: a colour outside sRGB
// can have a negative share, and its square root would be no number.
inline float srgb_level(float linear) { // within 0.04
    const float v = within(linear, 0, 1), s = __builtin_sqrtf(v);
    float p = 3.41827781f - 0.947537992f * s;
    p = -0.0422316501f + s * (1.57526277f + s * (-1.89940619f + s * (3.89817746f + s * (-5.00269113f + s * p))));
    return 255 * (v > 0.0031308f ? p : 12.92f * v);
}

// Computes a power of two: the whole part goes into the exponent bits, the rest through a
// polynomial. For -1, t is -1.443, so 0.736 is halved to 0.368. The floor of -120 keeps the
// exponent field from dropping below zero.
inline float exp_of_negative(float x) {
    const float t = larger(x * 1.44269504f, -120.f);
    const int whole = int(t); // -119 to 0
    const float part = t - float(whole);
    const float power =
        1 + part * (0.693147181f +
                    part * (0.240226507f + part * (0.0555041087f + part * (0.00961812911f + part * 0.00133335581f))));
    return power * __builtin_bit_cast(float, (whole + 127) << 23);
}

// The three outputs first hold linear red, green and blue and are then overwritten with Lab. x, y
// and z are all computed before the first store, since that store destroys an input.
void to_lab(const uint8_t *__restrict pixels, float *__restrict l, float *__restrict a, float *__restrict b, int n) {
    for (int i = 0; i < n; ++i) { // look-ups stay out of the loop that does the arithmetic
        l[i] = srgb_to_linear.of[pixels[4 * i + 2]];
        a[i] = srgb_to_linear.of[pixels[4 * i + 1]];
        b[i] = srgb_to_linear.of[pixels[4 * i]];
    }
    for (int i = 0; i < n; ++i) {
        // The divisors are the sums of their rows' weights, so white and greys come out with a and
        // b at practically 0.
        const float x = lab_curve((0.4124564f * l[i] + 0.3575761f * a[i] + 0.1804375f * b[i]) / 0.95047f);
        const float y = lab_curve(0.2126729f * l[i] + 0.7151522f * a[i] + 0.072175f * b[i]);
        const float z = lab_curve((0.0193339f * l[i] + 0.119192f * a[i] + 0.9503041f * b[i]) / 1.08883f);
        l[i] = 116 * y - 16;
        a[i] = 500 * (x - y);
        b[i] = 200 * (y - z);
    }
}

// Undoes to_lab. Colours that sRGB cannot show are clamped channel by channel, and alpha comes
// from the given pixel.
inline uint32_t from_lab(uint32_t pixel, float l, float a, float b) {
    const float fy = (l + 16) / 116;
    const float x = 0.95047f * from_lab_curve(a / 500 + fy), y = from_lab_curve(fy);
    const float z = 1.08883f * from_lab_curve(fy - b / 200);
    return coloured(pixel, srgb_level(0.0556434f * x - 0.2040259f * y + 1.0572252f * z),
                    srgb_level(-0.969266f * x + 1.8760108f * y + 0.041556f * z),
                    srgb_level(3.2404542f * x - 1.5371385f * y - 0.4985314f * z));
}

// Brightens skin in Lab, in blocks of 64 so that the scratch arrays stay small and fixed. The
// pointers move on with each block, and the inner index starts again at 0.
void whiten(uint8_t *__restrict pixels, const uint8_t *__restrict mask, float whiten, float brighten, float rosy,
            int n) {
    constexpr int block = 64;
    float ls[block], as[block], bs[block];
    for (int begin = 0; begin < n; begin += block, pixels += 4 * block, mask += block) {
        const int count = n - begin < block ? n - begin : block;
        to_lab(pixels, ls, as, bs, count);
        for (int i = 0; i < count; ++i) {
            const uint32_t pixel = load(pixels, i);
            const float l = ls[i], a = as[i], b = bs[i];
            // Full at a = 14 and b = 18, falling off smoothly around that colour: at a = 26 the
            // exponent is -144 / 288, which leaves 0.61.
            const float skin =
                float(mask[i]) / 255 * exp_of_negative(-(a - 14) * (a - 14) / 288 - (b - 18) * (b - 18) / 392);
            // Pixels whose red leads green by 50 to 64 levels fade out of the lightening, which
            // spares lips.
            const float lips = smoothstep(float(red(pixel) - green(pixel) - 50) / 14);
            // Nothing is lightened at a lightness of 12 or less; both dark ramps are complete at
            // 45.
            const float share =
                (0.35f + 0.65f * smoothstep((l - 20) / 25)) * (1 - lips) * skin * smoothstep((l - 12) / 22);
            // With whiten and brighten at 1 and a full share, lightness 48 would gain 18; the
            // limit below makes that 12. The lift fades out between 76 and 96, so highlights do
            // not burn out.
            const float lift = (8 * brighten * (1 - 0.4f * smoothstep((l - 48) / 36)) + 10 * whiten) * share *
                               (1 - smoothstep((l - 76) / 20));
            // The rosy shift follows skin rather than share, so dark pixels and lips are not held
            // back from it.
            const uint32_t changed =
                from_lab(pixel, l + smaller(lift, 12.f), a * (1 - 0.03f * whiten * share) + 10 * rosy * skin,
                         b * (1 - 0.07f * whiten * share));
            // Where the mask is nearly 0 the original pixel is kept, free of rounding from the
            // trip through Lab.
            store(pixels, i, mask[i] < 3 ? pixel : changed);
        }
    }
}

// Treats brightness as layers: coarse, the step from coarse to fine, and the step from fine to the
// pixel. Each setting says how much of its step is removed. With luma 100, fine 110 and coarse
// 120, halves give a change of 5 + 5 = 10, and ones would give all 20.
void smooth(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const PixelRows::Smoothing &s, int n) {
    const uint8_t *__restrict lumas = s.luma, *__restrict fines = s.fine;
    const float *__restrict coarse = s.coarse, *__restrict likelihood = s.likelihood, *__restrict open = s.open;
    const float least = s.least_weight, mid = s.mid_softened, detail = s.detail_softened;
    for (int i = 0; i < n; ++i) {
        const float m = float(mask[i]) / 255, fine = float(fines[i]);
        // least_weight guarantees some smoothing where the likelihood is low, but mask and open
        // still scale it, so either at 0 stops it.
        const float weight = larger(least * m, likelihood[i]) * m * open[i];
        const float change = mid * (coarse[i] - fine) + detail * (fine - float(lumas[i]));
        store(pixels, i, lightened(load(pixels, i), weight * change));
    }
}

void add_detail(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const float *__restrict detail, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        // Lips get less detail: it fades out as red leads green by 55 to 70.
        const float lips = smoothstep(float(red(pixel) - green(pixel) - 55) / 15);
        store(pixels, i, lightened(pixel, float(mask[i]) / 255 * (1 - lips) * detail[i]));
    }
}

// The mask must exceed this, so 102, or 40 per cent, is the least that counts.
constexpr int sure_skin = 101;

// Brightness in 64ths of a level, lowered for redness so that red spots look darker than they are.
// The added 40 keeps it positive: pure red, the lowest case, still gives 38.6, and the highest
// results fit 16 bits easily. Pixels outside the skin become 0 and so never win in largest.
void spot_brightness(const uint8_t *__restrict pixels, const uint8_t *__restrict mask, uint16_t *__restrict out,
                     int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel));
        const float value = brightness(b, g, r) + 40 - 0.75f * (0.5f * r - 0.419f * g - 0.081f * b - 24);
        out[i] = uint16_t(mask[i] > sure_skin ? int(64 * value + 0.5f) : 0);
    }
}

void largest(const uint16_t *__restrict a, const uint16_t *__restrict b, uint16_t *__restrict out, int n) {
    for (int i = 0; i < n; ++i)
        out[i] = a[i] > b[i] ? a[i] : b[i];
}

void smallest(const uint16_t *__restrict a, const uint16_t *__restrict b, uint16_t *__restrict out, int n) {
    for (int i = 0; i < n; ++i)
        out[i] = a[i] < b[i] ? a[i] : b[i];
}

// Turns 64ths of a level into quarters, rounded: a difference of 640 gives 648 >> 4 = 40, which is
// 10 levels. Expects closed to be no lower than brightness, as only the upper end is capped.
void spot_depth(const uint16_t *__restrict closed, const uint16_t *__restrict brightness, uint8_t *__restrict depth,
                int n) {
    for (int i = 0; i < n; ++i) {
        const int quarters = (closed[i] - brightness[i] + 8) >> 4;
        depth[i] = uint8_t(quarters < 255 ? quarters : 255);
    }
}

// Lifts a spot by its own depth, up to 48 levels. Depths up to 8 are ignored and 18 counts fully;
// at 13 the ramp is at one half, so the lift is 6.5 with full skin and weight.
void fill_spots(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const uint8_t *__restrict depth,
                const float *__restrict weight, int n) {
    for (int i = 0; i < n; ++i) {
        const float deep = float(depth[i]) / 4, skin = mask[i] > sure_skin ? float(mask[i]) / 255 : 0;
        const float share = skin * weight[i] * smoothstep((deep - 8) / 10);
        store(pixels, i, lightened(load(pixels, i), share * smaller(deep, 48.f)));
    }
}

// A looser limit than sure_skin: a mask of 80 already counts.
constexpr int face_skin = 79;

// Moves each pixel's colour towards the given cb and cr, by at most 7 × 0.85 = 5.95 each. The
// factors below turn that back into channels without changing brightness; only lift does so.
void shift_tone(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const PixelRows::ToneShift &s, int n) {
    const float *__restrict cbs = s.cb, *__restrict crs = s.cr, *__restrict lift = s.lift,
                            *__restrict amount = s.amount;
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel));
        const float weight = mask[i] > face_skin ? float(mask[i]) / 255 * amount[i] : 0;
        const float own_cb = 0.5f * b - 0.168736f * r - 0.331264f * g,
                    own_cr = 0.5f * r - 0.418688f * g - 0.081312f * b;
        const float cb = within(cbs[i] - own_cb, -7, 7) * 0.85f * weight;
        const float cr = within(crs[i] - own_cr, -7, 7) * 0.85f * weight, light = lift[i] * weight;
        store(pixels, i,
              coloured(pixel, b + 1.772f * cb + light, g - 0.344136f * cb - 0.714136f * cr + light,
                       r + 1.402f * cr + light));
    }
}

// Compares each pixel with its blurred surroundings. row must be readable one byte before and
// after the n pixels, for the edge test.
void lift_shadows(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const PixelRows::ShadowLift &s, int n) {
    const uint8_t *__restrict above = s.above, *__restrict row = s.row, *__restrict below = s.below,
                              *__restrict blurred = s.blurred;
    const float *__restrict weights = s.weight, *__restrict zones = s.zone_weight;
    const float lift = s.lift, zone_lift = s.zone_lift, deepest = s.deepest;
    for (int i = 0; i < n; ++i) {
        const int edge = larger(magnitude(row[i + 1] - row[i - 1]), magnitude(below[i] - above[i]));
        const float darker = float(blurred[i] - row[i]), skin = mask[i] > face_skin ? float(mask[i]) / 255 : 0;
        // Works both ways, lifting darker pixels and dimming brighter ones, but fades out for
        // differences of 8 to 18, so that real features remain.
        const float whole = (1 - smoothstep((magnitude(darker) - 8) / 10)) * darker * 0.24f * lift;
        // An extra lift for chosen zones, for darker pixels only. It is capped at 6 and fades out
        // over the 12 levels beyond deepest.
        const float zone =
            smaller(0.45f * darker, 6.f) * zone_lift * zones[i] * (1 - smoothstep((darker - deepest) / 12));
        const float change = whole + (darker > 1 ? zone : 0);
        // Edges fade out the change between strengths of 10 and 30. The limits allow more lifting
        // than dimming.
        const float delta = within(skin * weights[i] * change * (1 - smoothstep(float(edge - 10) / 20)), -4, 6);
        store(pixels, i, lightened(load(pixels, i), magnitude(delta) < 0.5f ? 0 : delta));
    }
}

// Dims what is brighter than 185. The last factor makes it start gently: at 205 the excess of 20
// gives 8.4 × 20 / 70 = 2.4 levels, while at 255 the full 16 come off.
void reduce_shine(uint8_t *__restrict pixels, const uint8_t *__restrict mask, float amount, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float over = larger(brightness(float(blue(pixel)), float(green(pixel)), float(red(pixel))) - 185, 0.f);
        const float skin = mask[i] < 13 ? 0 : float(mask[i]) / 255;
        store(pixels, i, lightened(pixel, -skin * smaller(over * 0.42f, 16.f) * amount * smaller(over / 70, 1.f)));
    }
}

// Adds back the difference from a 3 by 3 blur with weights 4, 2 and 1. A pixel of 110 among 100s
// has a detail of 1760 - 1640 = 120; at strength 0.5 the gain is 32, so it gains 4096 >> 9 = 8.
// Negative strengths soften.
void sharpen(uint8_t *__restrict pixels, const uint8_t *__restrict above, const uint8_t *__restrict row,
             const uint8_t *__restrict below, float strength, int n) {
    const int16_t gain = int16_t(strength * 64 + (strength < 0 ? -0.5f : 0.5f)); // 2 × strength in 1/32
    for (int i = 0; i < 4 * n; ++i) {
        const uint8_t *up = above + i, *here = row + i, *down = below + i; // one pixel before, as the rows are padded
        const int16_t blur =
            int16_t(4 * here[4] + 2 * (here[0] + here[8] + up[4] + down[4]) + up[0] + up[8] + down[0] + down[8]);
        int16_t detail = int16_t(16 * here[4] - blur);
        // The cap limits halos and keeps the product in 16 bits: at strength 2 it reaches 245 ×
        // 128 + 256 = 31616.
        detail = detail < -245 ? int16_t(-245) : detail > 245 ? int16_t(245) : detail;
        const int16_t value = int16_t(here[4] + (int16_t(detail * gain + 256) >> 9));
        pixels[i] = uint8_t(value < 0 ? 0 : value > 255 ? 255 : value);
    }
    // The loop above treats alpha like a colour, so the source's alpha is put back here.
    for (int i = 0; i < n; ++i)
        store(pixels, i, (load(pixels, i) & 0xffffff) | (load(row, i + 1) & 0xff000000));
}

// Shifts one colour axis of YIQ while brightness and the other axis stay. An amount of 1 moves q
// by a tenth of its range, about 13 levels.
void shift_q(uint8_t *__restrict pixels, float amount, int n) {
    constexpr float most = 0.5226f * 255;
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel));
        const float y = brightness(b, g, r), in_phase = 0.596f * r - 0.274f * g - 0.322f * b;
        const float q = within(0.212f * r - 0.523f * g + 0.311f * b + amount * most * 0.1f, -most, most);
        store(pixels, i,
              coloured(pixel, y - 1.105f * in_phase + 1.702f * q, y - 0.272f * in_phase - 0.647f * q,
                       y + 0.956f * in_phase + 0.621f * q));
    }
}

// Offset comes first, then contrast around the middle: 100 with offset 10 and contrast 1.5 gives
// 101.25, rounded to 101. Each channel is clamped before saturation, so clipped differences are
// lost. warm moves red up and blue down by the same amount.
void adjust_tone(uint8_t *__restrict pixels, float offset, float contrast, float saturation, float warm, int n) {
    const auto toned = [&](int v) { return float(level((float(v) + offset - 127.5f) * contrast + 127.5f)); };
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = toned(blue(pixel)), g = toned(green(pixel)), r = toned(red(pixel)), grey = brightness(b, g, r);
        store(pixels, i,
              coloured(pixel, (b - grey) * saturation + grey - warm, (g - grey) * saturation + grey,
                       (r - grey) * saturation + grey + warm));
    }
}

// m holds four rows of five, for red, green, blue and alpha; the fifth number is an offset in
// levels. All rows read the original pixel, and alpha is shifted into place so that coloured keeps
// it.
void apply_matrix(uint8_t *__restrict pixels, const float *__restrict m, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel)), a = float(int(pixel >> 24));
        const uint32_t alpha = level(m[15] * r + m[16] * g + m[17] * b + m[18] * a + m[19]);
        store(pixels, i,
              coloured(alpha << 24, m[10] * r + m[11] * g + m[12] * b + m[13] * a + m[14],
                       m[5] * r + m[6] * g + m[7] * b + m[8] * a + m[9],
                       m[0] * r + m[1] * g + m[2] * b + m[3] * a + m[4]));
    }
}

// The unnamed namespace gives each including file its own kernels under the same names. Entries
// must follow the order of the fields in PixelRows, as the language demands.
constexpr PixelRows all{
    .luma = luma,
    .blur_row = blur_row,
    .blur_step = blur_step,
    .shrink_colour = shrink_colour,
    .shrink_bytes = shrink_bytes,
    .shrink_gradient = shrink_gradient,
    .expand = expand,
    .skin_likelihood = skin_likelihood,
    .skin_gate = skin_gate,
    .to_lab = to_lab,
    .smooth = smooth,
    .add_detail = add_detail,
    .spot_brightness = spot_brightness,
    .largest = largest,
    .smallest = smallest,
    .spot_depth = spot_depth,
    .fill_spots = fill_spots,
    .shift_tone = shift_tone,
    .lift_shadows = lift_shadows,
    .reduce_shine = reduce_shine,
    .whiten = whiten,
    .sharpen = sharpen,
    .shift_q = shift_q,
    .adjust_tone = adjust_tone,
    .apply_matrix = apply_matrix,
};

} // namespace
