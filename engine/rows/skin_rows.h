/*
 * Rates how much pixels look like skin and retouches them, one row of n pixels at a time. Some
 * functions turn colour into a score or a mask byte; others read such a mask, work out a change
 * for a pixel and write it back through lightened or coloured. The weights are mostly products of
 * smoothstep ramps, so a single factor of 0 rules a pixel out. Spot depths pass from spot_depth to
 * its readers as bytes that count quarter levels. Rows marked __restrict must not overlap a row
 * that the same call writes.
 */
#pragma once

#include "engine/rows/field_rows.h"
#include "engine/rows/pixel_rows.h"

namespace {

void skin_likelihood(const float *__restrict blues, const float *__restrict greens, const float *__restrict reds,
                     float *__restrict out, int n) {
    for (int i = 0; i < n; ++i) {
        const float b = blues[i], g = greens[i], r = reds[i], light = brightness(b, g, r);
        const float cr = 0.5f * r - 0.419f * g - 0.081f * b + 128, cb = -0.169f * r - 0.331f * g + 0.5f * b + 128;
        // Multiplies ramps on redness, brightness, cr and cb, so a pixel must pass them together.
        // Brightness, for example, counts from 38, fully from 60, and fades out again between 225
        // and 248.
        out[i] = smoothstep((r - g + 4) / 12) * smoothstep((light - 38) / 22) * (1 - smoothstep((light - 225) / 23)) *
                 (1 - 0.1f * smoothstep((light - 190) / 45)) * smoothstep((cr - 126) / 12) *
                 (1 - smoothstep((cr - 168) / 17)) * smoothstep((cb - 72) / 16) * (1 - smoothstep((cb - 126) / 20));
    }
}

void score_skin(const float *__restrict as, const float *__restrict bs, float *__restrict scores,
                const PixelRows::Skin &skin, int n) {
    // The names bind by position, so they depend on the order of the members in PixelRows::Skin.
    const auto [own_a, own_b, weight, from, step] = skin;
    for (int i = 0; i < n; ++i) {
        // The position across the row runs from `from` in equal steps. The score starts to fade at
        // 0.76 on either side of 0 and is gone at 1.
        const float a = as[i] - own_a, b = bs[i] - own_b, side = magnitude(from + float(i) * step);
        const float score = weight * (1 - smoothstep((side - 0.76f) / 0.24f)) * (1 - smoothstep((a - 16) / 8)) *
                            smoothstep((a + 13.5f) / 5) * (1 - smoothstep((b - 18) / 10)) * smoothstep((b + 18) / 9);
        // Keeps the larger score, so calls for several skins can share one row in any order. The
        // caller has to fill the row before the first call.
        scores[i] = larger(scores[i], score);
    }
}

void gate_light(const float *__restrict scores, const float *__restrict ls, uint8_t *__restrict colour,
                uint8_t *__restrict light, int n) {
    for (int i = 0; i < n; ++i) {
        const float score = 255 * scores[i], l = ls[i];
        colour[i] = uint8_t(level(score));
        // The second mask also depends on lightness: nothing up to 12, full from 24, and down to
        // 15% from 96 on.
        light[i] = uint8_t(level(score * smoothstep((l - 12) / 12) * (1 - 0.85f * smoothstep((l - 86) / 10))));
    }
}

void skin_gate(const uint8_t *__restrict pixels, const float *__restrict score, uint8_t *__restrict mask, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel)), light = brightness(b, g, r);
        // The score is not multiplied by 255 here as it is in gate_light, so it has to arrive on
        // the scale of the mask.
        mask[i] = uint8_t(level(score[i] * smoothstep((r - g - 1) * 0.125f) * smoothstep((r - b - 4) / 14) *
                                smoothstep((light - 35) / 30) * (1 - smoothstep((light - 229) / 23))));
    }
}

inline float cube_root(float x) { // a guess from the exponent and one Halley step
    // Taking a third of the bits divides the exponent by three, and the constant restores its
    // bias. This needs x above 0, which lab_curve ensures. The Halley step then turns a guess of
    // 2.1 for x = 8 into about 2.0002.
    const float y = __builtin_bit_cast(float, int(float(__builtin_bit_cast(int, x)) * (1 / 3.f)) + 0x2a5137a0);
    const float c = y * y * y;
    return y * (c + 2 * x) / (2 * c + x);
}
// The straight piece near 0 avoids the steep start of the cube root. Both pieces meet at about
// 0.2069, which is where from_lab_curve switches back.
inline float lab_curve(float t) { return t > 0.008856452f ? cube_root(t) : t / 0.12841856f + 0.13793103f; }
inline float from_lab_curve(float t) { return t > 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841856f; }

inline float srgb_level(float linear) { // within 0.04
    // Clamping comes first, so colours outside the range of the screen end at 0 or 255 and the
    // root never sees a negative number. The polynomial runs in the root of v: for v = 1 it gives
    // 0.99985, hence 254.96.
    const float v = within(linear, 0, 1), s = __builtin_sqrtf(v);
    float p = 3.41827781f - 0.947537992f * s;
    p = -0.0422316501f + s * (1.57526277f + s * (-1.89940619f + s * (3.89817746f + s * (-5.00269113f + s * p))));
    return 255 * (v > 0.0031308f ? p : 12.92f * v);
}

inline float exp_of_negative(float x) {
    // Rewrites e^x as 2^t. The limit of -30 keeps the exponent built below positive, so x may be
    // as negative as it likes but not above 0.
    const float t = larger(x * 1.44269504f, -30.f);
    const int whole = int(t); // -30 to 0
    // The cast cuts towards 0, so this lies above -1 and at most at 0. For x = -1, t is -1.443,
    // whole is -1 and part is -0.443; 2^part is about 0.736, and halved that gives 0.368.
    const float part = t - float(whole);
    const float power =
        1 + part * (0.693147181f +
                    part * (0.240226507f + part * (0.0555041087f + part * (0.00961812911f + part * 0.00133335581f))));
    return power * __builtin_bit_cast(float, (whole + 127) << 23);
}

inline float linear_light(int level) { // L* comes out within 0.005
    // Undoes srgb_level up to the errors of both fits, from a level of 0 to 255 to light of 0 to
    // 1. Levels up to 10 take the straight line, as 10 / 255 is 0.039.
    const float v = float(level) / 255;
    const float p = 0.518117408f + v * (0.671968432f + v * (-0.314219337f + v * 0.0905004899f));
    return v > 0.04045f ? 0.00091544981f + v * (0.0328500344f + v * p) : v / 12.92f;
}

void to_lab(const uint8_t *__restrict pixels, float *__restrict l, float *__restrict a, float *__restrict b, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float bl = linear_light(blue(pixel)), gr = linear_light(green(pixel)), re = linear_light(red(pixel));
        // The divisors here and for z are the sums of their rows of weights. White therefore gives
        // x = y = z = 1, which makes l 100 and both a and b 0.
        const float x = lab_curve((0.4124564f * re + 0.3575761f * gr + 0.1804375f * bl) / 0.95047f);
        const float y = lab_curve(0.2126729f * re + 0.7151522f * gr + 0.072175f * bl);
        const float z = lab_curve((0.0193339f * re + 0.119192f * gr + 0.9503041f * bl) / 1.08883f);
        l[i] = 116 * y - 16;
        a[i] = 500 * (x - y);
        b[i] = 200 * (y - z);
    }
}

inline uint32_t from_lab(uint32_t pixel, float l, float a, float b) {
    // Solves the three formulas of to_lab backwards: y first, because x and z are stored as
    // differences from it.
    const float fy = (l + 16) / 116;
    const float x = 0.95047f * from_lab_curve(a / 500 + fy), y = from_lab_curve(fy);
    const float z = 1.08883f * from_lab_curve(fy - b / 200);
    return coloured(pixel, srgb_level(0.0556434f * x - 0.2040259f * y + 1.0572252f * z),
                    srgb_level(-0.969266f * x + 1.8760108f * y + 0.041556f * z),
                    srgb_level(3.2404542f * x - 1.5371385f * y - 0.4985314f * z));
}

void whiten(uint8_t *__restrict pixels, const uint8_t *__restrict mask, float whiten, float brighten, float rosy,
            int n) {
    // Lab values are kept for 64 pixels at a time, so the buffers fit on the stack whatever n is.
    // The last block may be shorter.
    constexpr int block = 64;
    float ls[block], as[block], bs[block];
    for (int begin = 0; begin < n; begin += block, pixels += 4 * block, mask += block) {
        const int count = n - begin < block ? n - begin : block;
        to_lab(pixels, ls, as, bs, count);
        for (int i = 0; i < count; ++i) {
            const uint32_t pixel = load(pixels, i);
            const float l = ls[i], a = as[i], b = bs[i];
            // Fades with the distance from a = 14, b = 18, as a bell curve with widths of 12 and
            // 14. A pixel at a = 26, b = 18 keeps exp(-0.5), about 0.61 of its mask value.
            const float skin =
                float(mask[i]) / 255 * exp_of_negative(-(a - 14) * (a - 14) / 288 - (b - 18) * (b - 18) / 392);
            // Only what is far redder than skin: flushed cheeks beside lighter ones would look blotchy.
            const float lips = smoothstep(float(red(pixel) - green(pixel) - 90) / 40);
            // Near-black pixels are left out: the last ramp starts at a lightness of 12 and is
            // full at 34.
            const float share =
                (0.35f + 0.65f * smoothstep((l - 20) / 25)) * (1 - lips) * skin * smoothstep((l - 12) / 22);
            const float dark = 1 - smoothstep((l - 48) / 36);
            // At most 12, and fading between a lightness of 76 and 96 so that light skin does not
            // burn out. With brighten at 0.5, whiten at 0, l = 48 and a full share it is 4.
            const float lift = smaller(
                (8 * brighten * (0.6f + 0.4f * dark) + 10 * whiten) * share * (1 - smoothstep((l - 76) / 20)), 12.f);
            // Dark skin gains colour with the light, as it does in front of a camera. Otherwise it would turn grey.
            const float colour = 1 + dark * lift / larger(l, 12.f);
            // Whitening takes up to 3% from a and 7% from b, so yellow fades more than red. The
            // rosy part is weighted by skin instead of share, so it reaches lips and dark pixels
            // too.
            const uint32_t changed =
                from_lab(pixel, l + lift, a * colour * (1 - 0.03f * whiten * share) + 10 * rosy * skin,
                         b * colour * (1 - 0.07f * whiten * share));
            // Pixels with next to no mask are written back as they were, since even a trip to Lab
            // and back without a lift can shift them by rounding.
            store(pixels, i, mask[i] < 3 ? pixel : changed);
        }
    }
}

void smooth(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const PixelRows::Smoothing &s, int n) {
    const uint8_t *__restrict lumas = s.luma, *__restrict fines = s.fine;
    const float *__restrict coarse = s.coarse, *__restrict likelihood = s.likelihood, *__restrict open = s.open;
    const float least = s.least_weight, mid = s.mid_softened, detail = s.detail_softened;
    for (int i = 0; i < n; ++i) {
        const float m = float(mask[i]) / 255, fine = float(fines[i]);
        // The mask sets a floor for the likelihood. It counts twice in that floor: at half a mask
        // and a least weight of 0.8 the floor is 0.2, not 0.4.
        const float weight = larger(least * m, likelihood[i]) * m * open[i];
        // Splits the luma into two bands and shrinks them separately. With luma 120, fine 124,
        // coarse 130, mid 0.1 and detail 0.3, the change is 0.6 + 1.2 = 1.8.
        const float change = mid * (coarse[i] - fine) + detail * (fine - float(lumas[i]));
        store(pixels, i, lightened(load(pixels, i), weight * change));
    }
}

void add_detail(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const float *__restrict detail, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        // Detail fades out where red exceeds green by 55 to 70, which spares lips.
        const float lips = smoothstep(float(red(pixel) - green(pixel) - 55) / 15);
        store(pixels, i, lightened(pixel, float(mask[i]) / 255 * (1 - lips) * detail[i]));
    }
}

// Masks have to exceed this, so 102 is the first value that counts, 0.4 of the full 255.
constexpr int sure_skin = 101;

void spot_brightness(const uint8_t *__restrict pixels, const uint8_t *__restrict mask, uint16_t *__restrict out,
                     int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel));
        // Redness lowers the value, so a red spot stands out as a dark one even when its
        // brightness matches the skin around it.
        const float value = brightness(b, g, r) + 40 - 0.75f * (0.5f * r - 0.419f * g - 0.081f * b - 24);
        // Stored in steps of 1/64 level. Pixels that are not surely skin become 0.
        out[i] = uint16_t(mask[i] > sure_skin ? int(64 * value + 0.5f) : 0);
    }
}

void spot_depth(const uint16_t *__restrict closed, const uint16_t *__restrict brightness, uint8_t *__restrict depth,
                int n) {
    for (int i = 0; i < n; ++i) {
        // Turns 1/64 levels into rounded quarter levels: a difference of 640, or 10 levels, gives
        // 40. Only the upper end is capped, at 63.75 levels, so closed must not be lower than
        // brightness.
        const int quarters = (closed[i] - brightness[i] + 8) >> 4;
        depth[i] = uint8_t(quarters < 255 ? quarters : 255);
    }
}

void shrink_spots(const uint8_t *const *depths, float *__restrict out, int cells) {
    each_block(cells, [&](int begin, auto count) {
        float sums[cell_block * 4];
        const uint8_t *a = depths[0] + 4 * begin, *b = depths[1] + 4 * begin, *c = depths[2] + 4 * begin,
                      *d = depths[3] + 4 * begin;
        // Depth counts from 6 levels and fully from 14. The sum over four rows and four columns,
        // times 1/16, is the mean of a cell.
        const auto share = [](int depth) { return smoothstep((float(depth) / 4 - 6) / 8); };
        for (int i = 0; i < count * 4; ++i)
            sums[i] = share(a[i]) + share(b[i]) + share(c[i]) + share(d[i]);
        add_cells(sums, 1 / 16.f, out + begin, count);
    });
}

void mark_dark(const uint8_t *__restrict pixels, const uint8_t *__restrict mask, const uint8_t *__restrict depth,
               uint8_t *__restrict marks, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        // Marks are 0 or 1. A spot has to be deeper than 20 levels, hence 81 quarters or more, and
        // not reddish.
        marks[i] = uint8_t((depth[i] > 4 * 20) & (mask[i] > 139) & (red(pixel) - green(pixel) < 65));
    }
}

void fill_spots(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const uint8_t *__restrict depth,
                const float *__restrict weight, int n) {
    for (int i = 0; i < n; ++i) {
        const float deep = float(depth[i]) / 4, skin = mask[i] > sure_skin ? float(mask[i]) / 255 : 0;
        const float share = skin * weight[i] * smoothstep((deep - 8) / 10);
        // From a depth of 18 levels the spot rises by its whole depth, up to 48, when mask and
        // weight are full. Below 8 levels nothing happens.
        store(pixels, i, lightened(load(pixels, i), share * smaller(deep, 48.f)));
    }
}

// The first mask value that counts is 80.
constexpr int face_skin = 79;

void shift_tone(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const PixelRows::ToneShift &s, int n) {
    const float *__restrict cbs = s.cb, *__restrict crs = s.cr, *__restrict lift = s.lift,
                            *__restrict amount = s.amount;
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float b = float(blue(pixel)), g = float(green(pixel)), r = float(red(pixel));
        const float weight = mask[i] > face_skin ? float(mask[i]) / 255 * amount[i] : 0;
        const float own_cb = 0.5f * b - 0.168736f * r - 0.331264f * g,
                    own_cr = 0.5f * r - 0.418688f * g - 0.081312f * b;
        // The shift is limited to 7 before it is scaled. If the target cr is 10 higher, 7 * 0.85 =
        // 5.95 remains at full weight, and red rises by about 8.3. The targets must come without
        // the usual offset of 128, like the values computed here.
        const float cb = within(cbs[i] - own_cb, -7, 7) * 0.85f * weight;
        const float cr = within(crs[i] - own_cr, -7, 7) * 0.85f * weight, light = lift[i] * weight;
        store(pixels, i,
              coloured(pixel, b + 1.772f * cb + light, g - 0.344136f * cb - 0.714136f * cr + light,
                       r + 1.402f * cr + light));
    }
}

void lift_shadows(uint8_t *__restrict pixels, const uint8_t *__restrict mask, const PixelRows::ShadowLift &s, int n) {
    const uint8_t *__restrict above = s.above, *__restrict row = s.row, *__restrict below = s.below,
                              *__restrict blurred = s.blurred;
    const float *__restrict weights = s.weight, *__restrict zones = s.zone_weight;
    const float lift = s.lift, zone_lift = s.zone_lift, deepest = s.deepest;
    for (int i = 0; i < n; ++i) {
        // Reads one pixel to the left and right of the run as well, so the luma rows need a
        // border. Edges fade the change out between 10 and 30.
        const int edge = larger(magnitude(row[i + 1] - row[i - 1]), magnitude(below[i] - above[i]));
        const float darker = float(blurred[i] - row[i]), skin = mask[i] > face_skin ? float(mask[i]) / 255 : 0;
        // Works in both directions: a pixel lighter than its surroundings is lowered. Larger
        // differences, from 8 to 18, fade out as they are more likely features than shadows.
        const float whole = (1 - smoothstep((magnitude(darker) - 8) / 10)) * darker * 0.24f * lift;
        const float zone =
            smaller(0.45f * darker, 6.f) * zone_lift * zones[i] * (1 - smoothstep((darker - deepest) / 12));
        const float change = whole + (darker > 1 ? zone : 0);
        // For a darkness of 8 and full weights, 1.92 from the whole face and 3.6 from the zone
        // make 5.52, just under the limit of 6. Changes of less than half a level are dropped
        // below.
        const float delta = within(skin * weights[i] * change * (1 - smoothstep(float(edge - 10) / 20)), -4, 6);
        store(pixels, i, lightened(load(pixels, i), magnitude(delta) < 0.5f ? 0 : delta));
    }
}

void reduce_shine(uint8_t *__restrict pixels, const uint8_t *__restrict mask, float amount, int n) {
    for (int i = 0; i < n; ++i) {
        const uint32_t pixel = load(pixels, i);
        const float over = larger(brightness(float(blue(pixel)), float(green(pixel)), float(red(pixel))) - 185, 0.f);
        const float skin = mask[i] < 13 ? 0 : float(mask[i]) / 255;
        // Grows faster than the excess at first: at brightness 220 it is 35 * 0.42 * 0.5 = 7.35,
        // at 255 it reaches the full 16.
        store(pixels, i, lightened(pixel, -skin * smaller(over * 0.42f, 16.f) * amount * smaller(over / 70, 1.f)));
    }
}

} // namespace
