/*
 * Checks apply_film_look() by its results on made-up pictures. Table colours are compared with a
 * slow, plain calculation, the settings that should do nothing must leave each byte as it was, and
 * glow, vignette and grain are measured at chosen places. Each test changes copies of a Picture,
 * so the original stays at hand for comparison.
 */
#include "platform/film_look/film_look.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

using Color = std::array<float, 3>; // red, green, blue

// Four bytes a pixel, blue first, with no gap between rows. at() turns the order round to red,
// green, blue and scales to 0 to 1, as the tables have it.
struct Picture {
    int width, height;
    std::vector<uint8_t> pixels;

    Picture(int w, int h) : width(w), height(h), pixels(size_t(w * h) * 4, 200) {
        // A fixed pattern in place of the 200s: the bytes begin 0, 221, 187, so neighbours differ
        // widely, yet each run sees the same picture.
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = uint8_t(i * 7919 >> 3);
    }
    void apply(const ColorTableView &table, const std::optional<FilmLook> &film = {}) {
        apply_film_look(pixels.data(), width, height, size_t(width) * 4, table, film);
    }
    Color at(int x, int y) const {
        const uint8_t *pixel = &pixels[size_t(y * width + x) * 4];
        return {pixel[2] / 255.f, pixel[1] / 255.f, pixel[0] / 255.f};
    }
};

template <class Function>
std::vector<float> make_table(int side, Function color) {
    std::vector<float> cells;
    // Red runs fastest and blue slowest, so a colour begins at ((b * side + g) * side + r) * 3.
    // With side 2, full red and blue without green is cell 5 and begins at 15.
    for (int b = 0; b < side; ++b) {
        for (int g = 0; g < side; ++g) {
            for (int r = 0; r < side; ++r) {
                const float last = float(side - 1);
                const Color value = color(Color{float(r) / last, float(g) / last, float(b) / last});
                cells.insert(cells.end(), value.begin(), value.end());
            }
        }
    }
    return cells;
}

// The same sampling, written as the textbook has it.
Color sample(const std::vector<float> &cells, int side, const Color &color) {
    Color result{};
    // Each bit of corner chooses the lower or upper neighbour for one channel: corner 5 is upper
    // in red and blue and lower in green. The eight weights add up to 1.
    for (int corner = 0; corner < 8; ++corner) {
        size_t index = 0;
        float weight = 1;
        // From blue down to red, so that the index is built in the order in which make_table()
        // lays out the cells.
        for (int c = 2; c >= 0; --c) {
            const float at = color[size_t(c)] * float(side - 1), part = at - std::floor(at);
            const bool upper = corner >> c & 1;
            // A channel at 1 has no upper neighbour. The limit keeps the index inside the table,
            // and the weight there is 0 anyway.
            index = index * size_t(side) + size_t(std::min(int(at) + upper, side - 1));
            weight *= upper ? part : 1 - part;
        }
        for (size_t c = 0; c < 3; ++c)
            result[c] += weight * cells[index * 3 + c];
    }
    return result;
}

} // namespace

TEST(FilmLook, AppliesTheTableLikeTheTextbook) {
    // The channels are mixed, so swapped ones would show, and green runs from -0.1 to 1.1, so
    // results outside 0 to 1 have to be cut off.
    const auto curve = [](const Color &c) { return Color{c[1] * c[1], 1.2f * c[0] - 0.1f, std::sqrt(c[2])}; };
    for (const int side : {2, 17, 65}) {
        const std::vector<float> cells = make_table(side, curve);
        const Picture before(83, 47);
        Picture after = before;
        after.apply({.cells = cells, .side = side, .strength = 0.7f});
        for (int y = 0; y < before.height; ++y) {
            for (int x = 0; x < before.width; ++x) {
                const Color original = before.at(x, y), table = sample(cells, side, original), result = after.at(x, y);
                for (size_t c = 0; c < 3; ++c) {
                    const float expected = original[c] + (std::clamp(table[c], 0.f, 1.f) - original[c]) * 0.7f;
                    // Rounding to bytes may cost half a level; the other hundredth is for float
                    // arithmetic.
                    ASSERT_NEAR(result[c], expected, 0.51f / 255);
                }
            }
        }
    }
}

TEST(FilmLook, ChangesNothingAtStrengthZeroOrWithAnEvenTable) {
    const std::vector<float> even = make_table(33, [](const Color &c) { return c; });
    // The ramp has three points of three channels and maps each value to itself.
    const std::vector<float> ramp = {0, 0, 0, 0.5f, 0.5f, 0.5f, 1, 1, 1}, black(8 * 3, 0.f);
    const FilmLook film{.grain_amount = 0.1f, .vignette = 1};
    const Picture before(300, 200);
    Picture a = before, b = before, c = before;
    a.apply({.cells = even, .side = 33});
    // A black table and a strong film look would both show clearly, so strength 0 has to switch
    // off the two of them.
    b.apply({.cells = black, .side = 2, .strength = 0}, film);
    c.apply({.cells = even, .side = 33, .shaper = ramp});
    EXPECT_EQ(a.pixels, before.pixels);
    EXPECT_EQ(b.pixels, before.pixels);
    EXPECT_EQ(c.pixels, before.pixels);
}

TEST(FilmLook, GlowsDarkensCornersAndAddsGrain) {
    const std::vector<float> even = make_table(2, [](const Color &c) { return c; });
    const ColorTableView table{.cells = even, .side = 2};
    Picture grey(1200, 800);
    std::ranges::fill(grey.pixels, uint8_t(100));
    for (int y = 390; y < 410; ++y)
        std::fill_n(&grey.pixels[size_t(y * 1200 + 590) * 4], 80, uint8_t(255)); // a lamp

    Picture glowing = grey;
    glowing.apply(table, FilmLook{.glow_strength = 2, .glow_threshold = 0.5f, .glow_color = {1, 0.5f, 0}});
    // Four pixels left of the lamp the glow must follow its colour: most in red, half in green,
    // none in blue. The point at 100, 100 is too far away to change at all.
    EXPECT_GT(glowing.at(586, 400)[0], glowing.at(586, 400)[1]);
    EXPECT_GT(glowing.at(586, 400)[1], glowing.at(586, 400)[2]);
    EXPECT_EQ(glowing.at(100, 100), grey.at(100, 100));

    Picture dark = grey;
    dark.apply(table, FilmLook{.vignette = 1});
    EXPECT_EQ(dark.at(620, 380), grey.at(620, 380));
    // A full vignette leaves 15 percent in the corner: 15 of 100 levels.
    EXPECT_NEAR(dark.at(0, 0)[0], 0.15f * 100 / 255, 0.5f / 255);

    Picture grainy = grey, same = grey, black_and_white = grey;
    grainy.apply(table, FilmLook{.grain_amount = 0.15f});
    same.apply(table, FilmLook{.grain_amount = 0.15f});
    black_and_white.apply(table, FilmLook{.grain_amount = 0.15f, .monochrome = true});
    EXPECT_EQ(grainy.pixels, same.pixels);
    double sum = 0, deviation = 0;
    for (int x = 0; x < 1200; ++x) {
        const Color color = black_and_white.at(x, 50);
        EXPECT_EQ(color[0], color[2]);
        sum += color[0] * 255 - 100;
        deviation += std::abs(color[0] * 255 - 100);
    }
    // The grain may not brighten or darken the row as a whole, but must be plainly there: its mean
    // stays near 0 while the mean distance from grey exceeds 10 levels.
    EXPECT_NEAR(sum / 1200, 0, 4);
    EXPECT_GT(deviation / 1200, 10);
}
