/*
 * Retouches a small painted picture with one group of settings at a time and checks how far a
 * single measure moves. Each case names a measure and the range in which its value after, divided
 * by its value before, must lie. Every case starts from a fresh Portrait, which is painted the
 * same each time, so cases do not influence each other. The same loop counts bytes that changed
 * where the setting had no business.
 */
#include "platform/plain_retouch/plain_retouch.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <vector>

namespace {

struct Color {
    int red, green, blue;
};

constexpr Color skin{200, 150, 120}, mark{100, 75, 60}, gloss{255, 240, 230}, wall{70, 90, 160};

// A face beside a wall, both with the camera's noise. The face has a spot, a mole, a wrinkle and a glossy place.
struct Portrait {
    static constexpr int width = 240, height = 160, stride = 4 * width + 12, face = width / 2;
    // Paint leaves the fourth byte of a pixel and the 12 bytes after each row at 77, so a write to
    // them shows up in the comparison.
    std::vector<uint8_t> bytes = std::vector<uint8_t>(size_t(stride) * height, 77);

    Portrait() {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                paint(x, y, x < face ? skin : wall, (x * 7 + y * 13 + x * y) % 9 - 4);
        paint(20, 20, mark);
        for (int i = 0; i < 9; ++i)
            paint(39 + i % 3, 19 + i / 3, mark);
        for (int x = 20; x < 60; ++x)
            paint(x, 60, mark);
        for (int i = 0; i < 36; ++i)
            paint(60 + i % 6, 100 + i / 6, gloss);
    }
    void paint(int x, int y, Color color, int noise = 0) {
        uint8_t *const pixel = &bytes[size_t(y * stride + 4 * x)];
        // Noise is taken from blue and added to red, so it changes the colour but not light():
        // skin with noise 4 is 116 + 150 + 204 = 470, the same sum as without. It lies between -4
        // and 4, which keeps the painted colours within a byte.
        pixel[0] = uint8_t(color.blue - noise);
        pixel[1] = uint8_t(color.green);
        pixel[2] = uint8_t(color.red + noise);
    }
    int at(int x, int y, int channel) const { return bytes[size_t(y * stride + 4 * x + channel)]; }
    double light(int x, int y) const { return (at(x, y, 0) + at(x, y, 1) + at(x, y, 2)) / 3.; }

    // Over a clear part of the face, or of the wall.
    double mean(int left, const std::function<double(int, int)> &value) const {
        // A square of 30 × 30 pixels in rows 110 to 139, below the spot, the mole, the wrinkle and
        // the glossy place. From the cheek it covers columns 15 to 44, from the far wall 190 to
        // 219, so a look at the next pixel stays on the same surface.
        double sum = 0;
        for (int i = 0; i < 900; ++i)
            sum += value(left + i % 30, 110 + i / 30);
        return sum / 900;
    }
};

constexpr int cheek = 15, far_wall = 190;

double warmth(const Portrait &p) {
    return p.mean(cheek, [&](int x, int y) { return p.at(x, y, 2) - p.at(x, y, 0); });
}
double cheek_light(const Portrait &p) {
    return p.mean(cheek, [&](int x, int y) { return p.light(x, y); });
}
double cheek_noise(const Portrait &p) {
    return p.mean(cheek, [&](int x, int y) { return std::abs(p.at(x, y, 2) - p.at(x + 1, y, 2)); });
}
double wall_noise(const Portrait &p) {
    return p.mean(far_wall, [&](int x, int y) { return std::abs(p.at(x, y, 2) - p.at(x + 1, y, 2)); });
}
double wall_light(const Portrait &p) {
    return p.mean(far_wall, [&](int x, int y) { return p.light(x, y); });
}
double spot(const Portrait &p) { return p.light(20, 20); }
// The middle of the mole's top row; the mole covers columns 39 to 41 and rows 19 to 21.
double mole(const Portrait &p) { return p.light(40, 19); }
double wrinkle(const Portrait &p) { return p.light(40, 60); }
double glossy(const Portrait &p) { return p.light(62, 102); }

} // namespace

TEST(PlainRetouch, EverySettingDoesItsOwnWorkAndLeavesTheRest) {
    const Portrait before;
    const struct {
        const char *name;
        PlainRetouch strengths;
        double (*measure)(const Portrait &);
        // Ratios, not levels. The mark has half the light of the skin, so a spot that is wholly
        // filled in comes out near 2, while a range from 1 to 1 demands an unchanged measure.
        double least, most; // of what it was
        bool on_skin_only = true;
    } cases[] = {
        {"neutral", {}, cheek_noise, 1, 1},
        {"smoothing", {.smoothing = 1, .texture = 0}, cheek_noise, 0, 0.25},
        {"texture", {.smoothing = 1, .texture = 1}, cheek_noise, 0.35, 0.7},
        {"smoothing keeps the light", {.smoothing = 1}, cheek_light, 0.98, 1.02},
        {"moisturizing", {.moisturizing = 1}, cheek_noise, 0, 0.8},
        {"shine", {.shine = 1}, glossy, 0.7, 0.97},
        {"a spot", {.spots = 1}, spot, 1.8, 2.1},
        {"a mole stays", {.spots = 1}, mole, 1, 1},
        {"a mole goes", {.spots = 1, .keep_moles = false}, mole, 1.2, 2.1},
        {"whitening", {.whitening = 1}, cheek_light, 1.03, 1.2},
        {"brightening", {.brightening = 1}, cheek_light, 1.01, 1.2},
        {"evening", {.evening = 1}, warmth, 0.8, 0.95},
        {"wrinkles", {.wrinkles = 1}, wrinkle, 1.3, 2.1},
        {"brightness", {.brightness = 0.6f}, wall_light, 1.1, 1.4, false},
        {"contrast", {.contrast = 0.6f}, wall_light, 0.8, 0.99, false},
        {"saturation", {.saturation = 0}, warmth, -0.01, 0.01, false},
        {"warmth", {.warmth = 0.6f}, warmth, 1.1, 1.5, false},
        {"sharpness", {.sharpness = 0.8f}, wall_noise, 1.2, 3, false},
        {"softness", {.sharpness = 0.2f}, wall_noise, 0, 0.8, false},
    };
    for (const auto &[name, strengths, measure, least, most, on_skin_only] : cases) {
        Portrait after;
        retouch_plainly(after.bytes.data(), after.width, after.height, after.stride, strengths);
        const double change = measure(after) / measure(before);
        EXPECT_GE(change, least) << name;
        EXPECT_LE(change, most) << name;
        int foreign = 0; // bytes that it had to leave alone
        for (size_t i = 0; i < after.bytes.size(); ++i) {
            const int column = int(i) % after.stride;
            const bool is_color = column < 4 * after.width && column % 4 != 3;
            // Skin has soft edges, so a setting for skin may reach 20 columns into the wall; from
            // column 140 on, every byte must be as before.
            const bool may_change = is_color && (!on_skin_only || column < 4 * (after.face + 20));
            foreign += !may_change && after.bytes[i] != before.bytes[i];
        }
        EXPECT_EQ(foreign, 0) << name;
    }
}
