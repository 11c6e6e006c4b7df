#include "engine/tests/drawn_portrait.h"
#include "engine/tests/plain_kernels.h"

#include <gtest/gtest.h>

namespace {

struct Case {
    const char *name;
    bool exact; // to one level; the others keep what changes slowly at a quarter of the size
    std::function<void(ImageBuffer &, const Portrait &)> fast, plain;
};

class Kernels : public testing::TestWithParam<Case> {};

TEST_P(Kernels, DoWhatTheirFormulasSay) {
    for (const auto &[width, height] : {std::pair(481, 363), {1203, 452}}) {
        const Portrait portrait(width, height);
        ImageBuffer fast = portrait.image, slow = portrait.image;
        GetParam().fast(fast, portrait);
        GetParam().plain(slow, portrait);
        int largest = 0;
        double difference = 0, change = 0, outliers = 0;
        for (size_t i = 0; i < fast.bytes.size(); ++i) {
            const int apart = std::abs(fast.bytes[i] - slow.bytes[i]);
            largest = std::max(largest, apart);
            difference += apart;
            outliers += apart > 2;
            change += std::abs(slow.bytes[i] - portrait.image.bytes[i]);
        }
        EXPECT_GT(change, 0.01 * double(fast.bytes.size())) << "the picture does not show this kernel";
        EXPECT_LE(largest, GetParam().exact ? 1 : 255);
        EXPECT_LT(difference, 0.4 * change);
        EXPECT_LT(outliers, 0.001 * double(fast.bytes.size()));
    }
}

const Case cases[]{
    {"smooth_skin", false,
     [](auto &image, auto &p) {
         smooth_skin(image, p.faces, p.skin, {0.9f, 0.2f, 0.3f, 0.5f});
     },
     [](auto &image, auto &p) {
         plain::smooth_skin(image, p.faces, p.skin, {0.9f, 0.2f, 0.3f, 0.5f});
     }},
    {"enhance_skin_detail", false, [](auto &image, auto &p) { enhance_skin_detail(image, p.skin, 9, 1); },
     [](auto &image, auto &p) { plain::enhance_skin_detail(image, p.skin, 9, 1); }},
    {"remove_blemishes", false,
     [](auto &image, auto &p) {
         remove_blemishes(image, p.skin, p.faces, false, 1, size_scale(image.width, image.height));
     },
     [](auto &image, auto &p) {
         plain::remove_blemishes(image, p.skin, p.faces, 1, size_scale(image.width, image.height));
     }},
    {"even_skin_tone", false, [](auto &image, auto &p) { even_skin_tone(image, p.skin, p.faces, 1); },
     [](auto &image, auto &p) { plain::even_skin_tone(image, p.skin, p.faces[0], 1); }},
    {"whiten_skin", true, [](auto &image, auto &p) { whiten_skin(image, p.skin, 0.7f, 0.5f, 0.2f); },
     [](auto &image, auto &p) { plain::whiten_skin(image, p.skin, 0.7f, 0.5f, 0.2f); }},
    {"reduce_shine", true, [](auto &image, auto &p) { reduce_shine(image, p.skin, 1); },
     [](auto &image, auto &p) { plain::reduce_shine(image, p.skin, 1); }},
    {"sharpen_detail", true, [](auto &image, auto &) { sharpen_detail(image, 1.2f); },
     [](auto &image, auto &) { plain::sharpen_detail(image, 1.2f); }},
    {"soften", true, [](auto &image, auto &) { sharpen_detail(image, -0.9f); },
     [](auto &image, auto &) { plain::sharpen_detail(image, -0.9f); }},
    {"shift_tone_q", true, [](auto &image, auto &) { shift_tone_q(image, 0.5f); },
     [](auto &image, auto &) { plain::shift_tone_q(image, 0.5f); }},
    {"adjust_tone", true,
     [](auto &image, auto &) {
         adjust_tone(image, {0.3f, 0.4f, -0.3f, 0.5f});
     },
     [](auto &image, auto &) {
         plain::adjust_tone(image, {0.3f, 0.4f, -0.3f, 0.5f});
     }},
};

INSTANTIATE_TEST_SUITE_P(All, Kernels, testing::ValuesIn(cases), [](const auto &info) { return info.param.name; });

} // namespace
