/*
 * Retouches a picture in place, in passes that each start from the result of the one before:
 * smoothing, shine, spots, skin tone, wrinkles, and last the look of the whole picture. Passes
 * over soft areas go through change_skin, which weights them by a SkinMask built from the pixels
 * as they are then. Spots and wrinkles go through mend_skin, which tests single pixels and reads
 * neighbours from a copy. Workers share out rows and write just their own, and alpha is left alone
 * throughout.
 */
#include "platform/plain_retouch/plain_retouch.h"

#include "platform/plain_retouch/skin_mask.h"
#include "platform/plain_retouch/soft_copy.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

// Limits a strength to 0 to 1. Comparing this way round also turns a NaN into 0.
float unit(float value) { return value > 0 ? std::min(value, 1.f) : 0; }

// Brightness and the two colour differences, as in a JPEG.
struct Ycc {
    float y, cb, cr;

    explicit Ycc(const Channels &c)
        : y(0.299f * c.red + 0.587f * c.green + 0.114f * c.blue),
          cb(128 - 0.168736f * c.red - 0.331264f * c.green + 0.5f * c.blue),
          cr(128 + 0.5f * c.red - 0.418688f * c.green - 0.081312f * c.blue) {}
    // Undoes the constructor's conversion. After y, cb or cr has been changed, the result may lie
    // outside 0 to 255; write() clamps it.
    Channels rgb() const {
        return {y + 1.772f * (cb - 128), y - 0.344136f * (cb - 128) - 0.714136f * (cr - 128), y + 1.402f * (cr - 128)};
    }
};

struct Photo {
    uint8_t *pixels;
    int width, height;
    // Bytes from one row to the next; a pixel takes four of them.
    size_t stride;

    uint8_t *row(int y) const { return pixels + size_t(y) * stride; }
    int64_t bytes() const { return int64_t(stride) * height; }
};

Channels read(const uint8_t *pixel) { return {float(pixel[0]), float(pixel[1]), float(pixel[2])}; }

// Adding 0.5 rounds to the nearest value. The clamp must come before the cast, since converting a
// float that doesn't fit a byte is undefined.
void write(uint8_t *pixel, const Channels &color) {
    const float channels[] = {color.blue, color.green, color.red};
    for (int c = 0; c < 3; ++c)
        pixel[c] = uint8_t(std::clamp(channels[c] + 0.5f, 0.f, 255.f));
}

float mean(const Channels &c) { return (c.blue + c.green + c.red) / 3; }

// Calls change(pixel, how much skin, the blurred colour) for everything that shows skin.
template <class Change>
void change_skin(const Photo &photo, const SkinMask &mask, const SoftCopy *soft, Change change) {
    parallel_rows(0, photo.height, [&](int begin, int end) {
        // These buffers belong to one worker's range and are reused for its rows, so nothing is
        // shared between threads.
        std::vector<float> skin(size_t(photo.width));
        std::vector<Channels> blurred(size_t(photo.width));
        for (int y = begin; y < end; ++y) {
            mask.read_row(y, skin.data());
            if (std::ranges::all_of(skin, [](float part) { return part <= 0; })) continue;
            // Without a soft copy, blurred stays all zero, so such a callback must ignore its
            // third argument.
            if (soft) soft->read_row(y, blurred.data());
            uint8_t *const row = photo.row(y);
            for (size_t x = 0; x < skin.size(); ++x)
                if (skin[x] > 0) change(row + 4 * x, skin[x], blurred[x]);
        }
    });
}

// Brings back some of the fine detail that smoothing took.
void restore_detail(const Photo &photo, const SkinMask &mask) {
    // All brightness is stored before the second loop changes a pixel, so neighbours are read as
    // they were, whichever worker gets to them first.
    std::vector<float> luma(size_t(photo.width) * size_t(photo.height));
    // Places outside the picture take the nearest edge pixel, so the 3 by 3 block has nine values
    // at the borders too.
    const auto at = [&](int x, int y) {
        return luma[size_t(std::clamp(y, 0, photo.height - 1)) * size_t(photo.width) +
                    size_t(std::clamp(x, 0, photo.width - 1))];
    };
    parallel_rows(0, photo.height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y)
            for (int x = 0; x < photo.width; ++x)
                luma[size_t(y) * size_t(photo.width) + size_t(x)] = Ycc(read(photo.row(y) + 4 * x)).y;
    });
    parallel_rows(0, photo.height, [&](int begin, int end) {
        std::vector<float> skin(size_t(photo.width));
        for (int y = begin; y < end; ++y) {
            mask.read_row(y, skin.data());
            for (int x = 0; x < photo.width; ++x) {
                if (skin[size_t(x)] <= 0) continue;
                float around = 0;
                for (int i = 0; i < 9; ++i)
                    around += at(x + i % 3 - 1, y + i / 3 - 1);
                const float own = at(x, y), detail = own - around / 9;
                // Differences this small are left alone as noise would be, and a nearly black
                // pixel would make the division below blow up.
                if (std::abs(detail) < 1.2f || own <= 1) continue;
                // Scaling the three channels alike keeps the hue. With own 100, a surrounding mean
                // of 90 and full skin, detail is 10 and the factor 101.5 / 100 = 1.015.
                const float factor = std::clamp(own + detail * 0.15f * skin[size_t(x)], 0.f, 255.f) / own;
                const Channels color = read(photo.row(y) + 4 * x);
                write(photo.row(y) + 4 * x, {color.blue * factor, color.green * factor, color.red * factor});
            }
        }
    });
}

// Evens the colour of skin more than its light, which holds its shape.
void smooth(const Photo &photo, float strength, float moist, float texture) {
    // A strength of 0.5 gives a radius of 4, and 1 gives 6. At 0.08 or less the radius is 2 if
    // there is moisturizing, otherwise 0.
    const int radius = strength > 0.08f ? std::clamp(int(std::lround(4 * strength + 2)), 2, 6) : moist > 0 ? 2 : 0;
    // More texture means less following of the blur: follow is 0.85 at texture 0, 0.425 at 0.5 and
    // 0 at 1.
    const float amount = 0.65f * strength + 0.4f * moist, follow = 1 - (0.85f * texture + 0.15f);
    if (radius == 0 && amount <= 0.0001f) return;
    const SkinMask mask(photo.pixels, photo.width, photo.height, photo.stride);
    const SoftCopy soft(photo.pixels, photo.width, photo.height, photo.stride, radius, 2);
    change_skin(photo, mask, &soft, [=](uint8_t *pixel, float skin, const Channels &blurred) {
        Ycc own(read(pixel));
        const Ycc target(blurred);
        const float part = skin * amount;
        // Moves a value part + follow * (1 - part) of the way to the blur, by at most 16. From 150
        // to 140 with part 0.5 and follow 0.425 that is 0.7125 of the way, so 142.875.
        const auto mix = [=](float from, float to) {
            const float mixed = to * part + (from - (from - to) * follow) * (1 - part);
            return from + std::clamp(mixed - from, -16.f, 16.f);
        };
        own.cr = mix(own.cr, target.cr);
        own.cb = mix(own.cb, target.cb);
        // Light goes just a quarter of part towards the blur, so that shadows which model the face
        // remain.
        own.y += (target.y - own.y) * part * 0.25f;
        write(pixel, own.rgb());
    });
    // Uses the mask from before smoothing, so detail returns to the same area that was smoothed.
    if (strength + moist > 0.4f) restore_detail(photo, mask);
}

void reduce_shine(const Photo &photo, float strength) {
    const SkinMask mask(photo.pixels, photo.width, photo.height, photo.stride);
    const SoftCopy soft(photo.pixels, photo.width, photo.height, photo.stride, 5, 1);
    change_skin(photo, mask, &soft, [=](uint8_t *pixel, float skin, const Channels &blurred) {
        const Channels own = read(pixel);
        // Shine starts above a mean of 210 and is full at 255: 232.5 gives half. Darker skin gets
        // part 0 and keeps its colour.
        const float part = unit((mean(own) - 210) / 45) * strength * skin;
        write(pixel, {own.blue + (blurred.blue - own.blue) * part, own.green + (blurred.green - own.green) * part,
                      own.red + (blurred.red - own.red) * part});
    });
}

void tone_skin(const Photo &photo, const PlainRetouch &strengths) {
    const float whitening = unit(strengths.whitening), brightening = unit(strengths.brightening),
                evening = unit(strengths.evening);
    // The strengths are limited first, so a negative one can't cancel out another.
    if (whitening + brightening + evening <= 0) return;
    const SkinMask mask(photo.pixels, photo.width, photo.height, photo.stride);
    float cb = 106, cr = 145; // of skin that photographs well
    if (evening > 0) {
        double blues = 0, reds = 0;
        int64_t count = 0;
        std::vector<float> skin(size_t(photo.width));
        for (int y = 0; y < photo.height; y += 4) { // a sixteenth of them tells the mean as well
            mask.read_row(y, skin.data());
            for (int x = 0; x < photo.width; x += 4) {
                if (skin[size_t(x)] <= 0) continue;
                const Ycc color(read(photo.row(y) + 4 * x));
                blues += double(color.cb);
                reds += double(color.cr);
                ++count;
            }
        }
        // Moves the target from the fixed colour towards this photo's own mean skin, by 0.3 to 0.5
        // of the way. With evening 1 and a mean cb of 110, the target becomes 106 + 4 * 0.5 = 108.
        // If no sample was skin, the fixed colour stays and nothing is divided by zero.
        const float own = 0.2f * evening + 0.3f;
        if (count > 0) {
            cb += (float(blues / double(count)) - cb) * own;
            cr += (float(reds / double(count)) - cr) * own;
        }
    }
    // Curves by brightness, worked out once instead of calling pow for each pixel. Both lift the
    // middle and keep 255: 128 becomes about 154 in whiter and about 137 in brighter.
    std::vector<float> whiter(256), brighter(256);
    for (size_t i = 0; i < 256; ++i) {
        whiter[i] = (0.95f * std::pow(float(i) / 255, 0.78f) + 0.05f) * 255;
        brighter[i] = std::pow(float(i) / 255, 0.9f) * 255;
    }
    const auto look_up = [](const std::vector<float> &curve, float y) {
        return curve[size_t(std::clamp(y, 0.f, 255.f))];
    };
    change_skin(photo, mask, nullptr, [&](uint8_t *pixel, float skin, const Channels &) {
        Ycc color(read(pixel));
        color.y += (look_up(whiter, color.y) - color.y) * whitening * skin * 0.85f;
        // Starts from the brightness that whitening has just set, so the order of these two lines
        // matters.
        color.y += (look_up(brighter, color.y) - color.y) * brightening * skin * 0.65f;
        // Colour is pulled to the target even with evening at 0, though by a smaller share: on
        // full skin a cb of 120 then moves by -14 * 0.3 = -4.2 towards 106. No pixel shifts by
        // more than 6.
        color.cb += std::clamp((cb - color.cb) * (0.3f * evening + 0.3f) * skin, -6.f, 6.f);
        color.cr += std::clamp((cr - color.cr) * (0.25f * evening + 0.25f) * skin, -6.f, 6.f);
        color.y = std::clamp(color.y, 16.f, 235.f);
        write(pixel, color.rgb());
    });
}

// Calls change(pixel, its neighbours' sum and number) for pixels of skin; neighbours are read as they were before.
template <class Change>
void mend_skin(const Photo &photo, int reach, Change change) {
    // Copies stride * height bytes, so the buffer must hold the last row's padding too.
    const KeptVector<uint8_t> before(photo.pixels, photo.pixels + photo.bytes());
    parallel_rows(0, photo.height, [&](int begin, int end) {
        for (int y = begin; y < end; ++y) {
            for (int x = 0; x < photo.width; ++x) {
                uint8_t *const pixel = photo.row(y) + 4 * x;
                if (!is_skin(pixel[2], pixel[1], pixel[0])) continue;
                // Room for 5 by 5 pixels, so reach must not exceed 2. The block includes the pixel
                // itself and is cut off at the borders: with reach 1 a corner has 4 entries in a
                // picture of at least 2 by 2.
                const uint8_t *block[25];
                int count = 0;
                for (int v = std::max(0, y - reach); v <= std::min(photo.height - 1, y + reach); ++v)
                    for (int u = std::max(0, x - reach); u <= std::min(photo.width - 1, x + reach); ++u)
                        block[count++] = &before[size_t(v) * photo.stride + size_t(u) * 4];
                change(pixel, block, count);
            }
        }
    });
}

Channels sum_of(const uint8_t *const *block, int count) {
    int blue = 0, green = 0, red = 0;
    for (int i = 0; i < count; ++i) {
        blue += block[i][0];
        green += block[i][1];
        red += block[i][2];
    }
    return {float(blue), float(green), float(red)};
}

void mix(uint8_t *pixel, const Channels &own, const Channels &other, float part) {
    write(pixel, {own.blue + (other.blue - own.blue) * part, own.green + (other.green - own.green) * part,
                  own.red + (other.red - own.red) * part});
}

void remove_spots(const Photo &photo, float strength, bool keep_moles) {
    mend_skin(photo, 1, [=](uint8_t *pixel, const uint8_t *const *block, int count) {
        // A picture of a single pixel has no neighbours, and the division below would be by zero.
        if (count < 2) return;
        const Channels own = read(pixel), sum = sum_of(block, count);
        const float others = 1 / float(count - 1);
        // The mean leaves out the pixel itself, so a dark spot doesn't lower the level it is
        // measured against.
        const Channels around{(sum.blue - own.blue) * others, (sum.green - own.green) * others,
                              (sum.red - own.red) * others};
        const float level = mean(around);
        if (level - mean(own) < 25) return;
        int dark = 0; // a mole is larger than one pixel
        // Counts the pixel itself as well. One pixel of 150 amid 200 gives dark 1 and is mended;
        // with four more dark neighbours it makes 5 and stays if moles are to be kept.
        for (int i = 0; i < count; ++i)
            dark += mean(read(block[i])) <= level - 18;
        if (!keep_moles || dark <= 4) mix(pixel, own, around, strength);
    });
}

void soften_wrinkles(const Photo &photo, float strength) {
    mend_skin(photo, 2, [=](uint8_t *pixel, const uint8_t *const *block, int count) {
        const Channels own = read(pixel), sum = sum_of(block, count);
        const float part = 1 / float(count);
        const Channels around{sum.blue * part, sum.green * part, sum.red * part};
        const float darker = mean(around) - mean(own);
        // The effect starts at a difference of 15 with 0.375 of the strength and is full from 40
        // on, so deeper lines are softened more.
        if (darker >= 15) mix(pixel, own, around, unit(darker / 40) * strength);
    });
}

void adjust_picture(const Photo &photo, const PlainRetouch &strengths) {
    const float lift = std::round(std::clamp((strengths.brightness - 0.5f) * 240, -120.f, 120.f));
    const float warmth = std::round(std::clamp((strengths.warmth - 0.5f) * 120, -60.f, 60.f));
    // At 0.5 both are 1 and change nothing. Contrast 0 flattens the picture to mid grey, and
    // saturation 0 leaves just its brightness.
    const float contrast = (strengths.contrast - 0.5f) * 2 + 1, saturation = 2 * strengths.saturation;
    const float sharpness = (strengths.sharpness - 0.5f) * 2;
    const bool uses_blur = std::abs(sharpness) > 0.01f;
    // Sharpening compares with the closest neighbours. Softening widens with its strength: a
    // sharpness of -0.4 gives a radius of 3, and -1 gives 5.
    const int radius = sharpness >= 0 ? 1 : std::clamp(int(std::lround(-sharpness * 2.5f)), 0, 3) + 2;
    // Stays empty when nothing is blurred, so it may be read only where uses_blur holds.
    const KeptVector<uint8_t> before(photo.pixels, photo.pixels + (uses_blur ? photo.bytes() : 0));
    parallel_rows(0, photo.height, [&](int begin, int end) {
        std::vector<std::array<int, 3>> columns(size_t(photo.width) + 1); // sums from the left edge on
        for (int y = begin; y < end; ++y) {
            const int top = std::max(0, y - radius), bottom = std::min(photo.height - 1, y + radius);
            for (int x = 0; uses_blur && x < photo.width; ++x) {
                // Entry x + 1 holds the sum of columns 0 to x over the rows from top to bottom,
                // and entry 0 stays zero. Any box sum in this row is then one subtraction, however
                // wide the box.
                std::array<int, 3> sum = columns[size_t(x)];
                for (int v = top; v <= bottom; ++v)
                    for (size_t c = 0; c < 3; ++c)
                        sum[c] += before[size_t(v) * photo.stride + size_t(x) * 4 + c];
                columns[size_t(x) + 1] = sum;
            }
            for (int x = 0; x < photo.width; ++x) {
                uint8_t *const pixel = photo.row(y) + 4 * x;
                float color[] = {float(pixel[0]), float(pixel[1]), float(pixel[2])};
                for (float &one : color)
                    one = (one + lift - 128) * contrast + 128;
                // Taken after brightness and contrast, so that saturation spreads the channels
                // around the brightness they have now.
                const float luma = 0.114f * color[0] + 0.587f * color[1] + 0.299f * color[2];
                for (float &one : color)
                    one = luma + (one - luma) * saturation;
                color[0] -= warmth;
                color[2] += warmth;
                if (uses_blur) {
                    const int left = std::max(0, x - radius), right = std::min(photo.width - 1, x + radius);
                    const float part = 1 / float((right - left + 1) * (bottom - top + 1));
                    for (size_t c = 0; c < 3; ++c) {
                        // With radius 1 at x = 0, left is 0 and right is 1, so this is entry 2
                        // minus entry 0, divided by two columns times the rows in reach.
                        const float soft = float(columns[size_t(right) + 1][c] - columns[size_t(left)][c]) * part;
                        // A positive sharpness pushes the colour away from the blur, by up to 1.5
                        // times the difference; a negative one pulls it closer.
                        color[c] += (color[c] - soft) * (sharpness > 0 ? 1.5f * sharpness : sharpness);
                    }
                }
                write(pixel, {color[0], color[1], color[2]});
            }
        }
    });
}

} // namespace

void retouch_plainly(uint8_t *pixels, int width, int height, size_t stride, const PlainRetouch &strengths) {
    const Photo photo{pixels, width, height, stride};
    // Called without a check, as smooth() returns by itself when there is nothing to do;
    // tone_skin() does the same.
    smooth(photo, unit(strengths.smoothing), unit(strengths.moisturizing), unit(strengths.texture));
    if (strengths.shine > 0) reduce_shine(photo, unit(strengths.shine));
    if (strengths.spots > 0) remove_spots(photo, unit(strengths.spots), strengths.keep_moles);
    tone_skin(photo, strengths);
    if (strengths.wrinkles > 0) soften_wrinkles(photo, unit(strengths.wrinkles));
    for (const float value :
         {strengths.brightness, strengths.contrast, strengths.saturation, strengths.sharpness, strengths.warmth}) {
        // One call applies all five settings, so the first that is off neutral triggers it and the
        // loop ends. Otherwise they would be applied several times over.
        if (std::abs(value - 0.5f) <= 0.001f) continue;
        adjust_picture(photo, strengths);
        break;
    }
}
