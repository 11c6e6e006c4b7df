/*
 * Checks the fast kernels against plain versions of the same formulas on a drawn portrait, and
 * checks masks, filters, colours and reshaping against known results. The comparison is driven by
 * a table of cases, in which one entry holds both calls and the largest difference allowed. The
 * kernels work in place, so the tests run them on copies and keep the portrait's own picture to
 * measure against. A last test chains the kernels over random sizes and faces, where no pixel
 * values are expected but the run must finish and leave alpha alone.
 */
#include "engine/face_reshape.h"
#include "engine/portrait_geometry.h"
#include "engine/rows/pixel_rows.h"
#include "engine/tests/drawn_portrait.h"
#include "engine/tests/plain_kernels.h"

#include <gtest/gtest.h>

namespace {

struct Case {
    const char *name;
    int apart; // at most, in levels; some keep what changes slowly at a quarter of the size
    // Both calls must get the same strengths and radii, or the comparison measures the parameters
    // instead of the code.
    std::function<void(ImageBuffer &, const Portrait &)> fast, plain;
};

class Kernels : public testing::TestWithParam<Case> {};

TEST_P(Kernels, DoWhatTheirFormulasSay) {
    // Neither width is a multiple of eight: 481 leaves one pixel over and 1203 leaves three, so
    // code that takes pixels in groups must also handle the end of a row.
    for (const auto &[width, height] : {std::pair(481, 363), {1203, 452}}) {
        const Portrait portrait(width, height);
        ImageBuffer fast = portrait.image, slow = portrait.image;
        GetParam().fast(fast, portrait);
        GetParam().plain(slow, portrait);
        int largest = 0;
        // The change is taken from the plain result, so a fast kernel that does too much or too
        // little cannot shift its own yardstick.
        double difference = 0, change = 0, outliers = 0;
        for (size_t i = 0; i < fast.bytes.size(); ++i) {
            const int apart = std::abs(fast.bytes[i] - slow.bytes[i]);
            largest = std::max(largest, apart);
            difference += apart;
            outliers += apart > 2;
            change += std::abs(slow.bytes[i] - portrait.image.bytes[i]);
        }
        // Guards against a comparison that passes because nothing happened. At 481 by 363 there
        // are 698412 bytes, so the plain kernel must move them by more than 6984 levels in total.
        EXPECT_GT(change, 0.01 * double(fast.bytes.size())) << "the picture does not show this kernel";
        EXPECT_LE(largest, GetParam().apart);
        // A fast kernel that left the picture as it was would have a difference equal to the
        // change, and so fail here even where a single pixel may be off by many levels.
        EXPECT_LT(difference, 0.4 * change);
        // Fewer than one byte in a thousand may be off by more than two levels, which keeps the
        // generous limits of some cases to a few scattered pixels.
        EXPECT_LT(outliers, 0.001 * double(fast.bytes.size()));
    }
}

// Some plain versions take a single face and get faces[0], while the fast ones take the whole
// list. The entry for soften is sharpen_detail with a negative strength, which moves pixels
// towards their blurred neighbourhood.
const Case cases[]{
    {"smooth_skin", 1,
     [](auto &image, auto &p) {
         smooth_skin(image, p.faces, p.skin, {0.9f, 0.2f, 0.3f, 0.5f});
     },
     [](auto &image, auto &p) {
         plain::smooth_skin(image, p.faces, p.skin, {0.9f, 0.2f, 0.3f, 0.5f});
     }},
    {"enhance_skin_detail", 10, [](auto &image, auto &p) { enhance_skin_detail(image, p.skin, 9, 1); },
     [](auto &image, auto &p) { plain::enhance_skin_detail(image, p.skin, 9, 1); }},
    {"remove_blemishes", 24,
     [](auto &image, auto &p) {
         // Moles are not kept here, because the plain version has no such choice and treats them
         // as other spots.
         remove_blemishes(image, p.skin, p.faces, false, 1, size_scale(image.width, image.height));
     },
     [](auto &image, auto &p) {
         plain::remove_blemishes(image, p.skin, p.faces, 1, size_scale(image.width, image.height));
     }},
    {"even_skin_tone", 10, [](auto &image, auto &p) { even_skin_tone(image, p.skin, p.faces, 1); },
     [](auto &image, auto &p) { plain::even_skin_tone(image, p.skin, p.faces[0], 1); }},
    {"lift_face_shadows", 1, [](auto &image, auto &p) { lift_face_shadows(image, p.skin, p.faces, false, 0.6f, 1); },
     [](auto &image, auto &p) { plain::lift_face_shadows(image, p.skin, p.faces[0], 0.6f, 1); }},
    {"whiten_skin", 1, [](auto &image, auto &p) { whiten_skin(image, p.skin, 0.7f, 0.5f, 0.2f); },
     [](auto &image, auto &p) { plain::whiten_skin(image, p.skin, 0.7f, 0.5f, 0.2f); }},
    {"reduce_shine", 1, [](auto &image, auto &p) { reduce_shine(image, p.skin, 1); },
     [](auto &image, auto &p) { plain::reduce_shine(image, p.skin, 1); }},
    {"sharpen_detail", 1, [](auto &image, auto &) { sharpen_detail(image, 1.2f); },
     [](auto &image, auto &) { plain::sharpen_detail(image, 1.2f); }},
    {"soften", 1, [](auto &image, auto &) { sharpen_detail(image, -0.9f); },
     [](auto &image, auto &) { plain::sharpen_detail(image, -0.9f); }},
    {"shift_tone_q", 1, [](auto &image, auto &) { shift_tone_q(image, 0.5f); },
     [](auto &image, auto &) { plain::shift_tone_q(image, 0.5f); }},
    {"adjust_tone", 1,
     [](auto &image, auto &) {
         adjust_tone(image, {0.3f, 0.4f, -0.3f, 0.5f});
     },
     [](auto &image, auto &) {
         plain::adjust_tone(image, {0.3f, 0.4f, -0.3f, 0.5f});
     }},
};

// The name of a case becomes part of the test's name, so it must be unique and made of letters,
// digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, Kernels, testing::ValuesIn(cases), [](const auto &info) { return info.param.name; });

TEST(Filters, AreExactForAnyRadiusAndSize) {
    // A fixed seed repeats the same planes on every run, so a failure can be reproduced.
    std::mt19937 random(5);
    // Radius 60 makes a window of 121 cells, wider than the three smaller planes in both
    // directions, so it passes both borders at once. Radius 0 must return the plane as it was.
    for (const auto &[width, height] : {std::pair(1, 1), {1, 40}, {70, 3}, {203, 131}})
        for (const int radius : {0, 1, 3, 4, 9, 60}) {
            BytePlane plane(width, height);
            for (uint8_t &cell : plane.cells)
                cell = uint8_t(random());
            // The plain filters overwrite their argument while the fast ones return a new plane,
            // so the input is copied before either runs.
            BytePlane blurred = plane, widened = plane;
            plain::blur(blurred, radius, 2);
            plain::extremum(widened, radius, [](uint8_t a, uint8_t b) { return std::max(a, b); });
            EXPECT_EQ(box_blur(plane, radius, 2).cells, blurred.cells) << width << " " << radius;
            EXPECT_EQ(max_filter(plane, radius).cells, widened.cells) << width << " " << radius;
        }
}

TEST(PixelRows, DoTheSameOnOlderProcessors) {
    const Portrait portrait(301, 200);
    const BytePlane luma = luma_plane(portrait.image);
    const int n = 301, y = 110;
    const std::vector<float> field(n + 3, 0.4f);
    std::vector<uint8_t> padded[3];
    for (int i = 0; i < 3; ++i) {
        // Three neighbouring rows, each lengthened by two pixels of 255. What is read just past
        // the last pixel is then the same for each set of row functions.
        padded[i].assign(portrait.image.row(y + i), portrait.image.row(y + i) + 4 * n);
        padded[i].resize(4 * (n + 2), 255);
    }
    // Runs one set of row functions over the same input. Sharpen, smooth and whiten work on the
    // same pixels in turn, so a difference made early is carried into the later steps.
    const auto retouched = [&](const PixelRows &rows) {
        std::vector<uint8_t> pixels(portrait.image.row(y), portrait.image.row(y) + 4 * n), blurred(n);
        const uint8_t *mask = portrait.skin.row(y);
        rows.sharpen(pixels.data(), padded[0].data(), padded[1].data(), padded[2].data(), 0.7f, n);
        rows.blur_row(luma.row(y), blurred.data(), n, 4);
        rows.smooth(pixels.data(), mask,
                    {luma.row(y), blurred.data(), field.data(), field.data(), field.data(), 0.8f, 0.1f, 0.3f}, n);
        rows.whiten(pixels.data(), mask, 0.5f, 0.5f, 0.2f, n);
        rows.warp(portrait.image.row(0), n, 200, 0, y, field.data(), field.data(), pixels.data(), n / 2);
        return pixels;
    };
    const std::vector<uint8_t> newest = retouched(pixel_rows());
    std::vector<const PixelRows *> older{&pixel_rows_v2};
#if defined(__x86_64__)
    // Asked of the processor first, since instructions it does not have would end the program
    // instead of failing the test.
    if (__builtin_cpu_supports("x86-64-v3")) older.push_back(&pixel_rows_v3);
#endif
    for (const PixelRows *rows : older) {
        const std::vector<uint8_t> pixels = retouched(*rows);
        // One level of difference is allowed for the whole chain, not for each step.
        for (size_t i = 0; i < pixels.size(); ++i)
            ASSERT_NEAR(pixels[i], newest[i], 1) << i;
    }
}

// Cuts the coordinates down to whole pixels and checks no bounds, so the point must lie inside the
// mask.
uint8_t at(const BytePlane &mask, const Point &point) { return mask.row(int(point.y))[int(point.x)]; }

TEST(Masks, SkinIsTheFaceWithoutItsFeatures) {
    const Portrait portrait(900, 700);
    const FaceRecord &face = portrait.faces[0];
    // A quarter of the face's width to the left of its centre lies on the cheek, clear of eyes,
    // nose and lips.
    EXPECT_GT(at(portrait.skin, {face.centre_x - 0.25f * face.face_w, face.centre_y + 0.05f * face.face_h}), 240);
    for (const landmarks::Run feature : {landmarks::left_eye, landmarks::right_eye, landmarks::lips})
        EXPECT_EQ(at(portrait.skin, centre_of(face, feature)), 0);
    EXPECT_EQ(at(portrait.skin, {20, 350}), 0) << "the wall";

    ImageBuffer grey = portrait.image;
    // Copies the blue byte of a pixel over its other three. Going upwards is fine in place,
    // because i / 4 * 4 names the blue byte, which is only ever written with itself.
    for (size_t i = 0; i < grey.bytes.size(); ++i)
        grey.bytes[i] = grey.bytes[i / 4 * 4];
    EXPECT_TRUE(build_skin_mask(grey, portrait.faces).empty()) << "no colour of skin to learn from";

    const BytePlane region = build_face_region_mask(face, 900, 700, true);
    // Limits instead of exact levels leave room for a soft border around the features.
    EXPECT_GT(at(region, {face.centre_x, face.centre_y + 0.1f * face.face_h}), 250);
    EXPECT_LT(at(region, centre_of(face, landmarks::left_eye)), 60);
    EXPECT_EQ(at(region, {20, 350}), 0);
}

TEST(Blemishes, MolesMayStay) {
    Portrait portrait(640, 480);
    // Darkens a round spot by 45 levels in blue, green and red. With radius 1 the limit is 2,
    // which lets the corners in and gives a full square of nine pixels. The levels underneath must
    // be at least 45, or the bytes would wrap around to bright ones.
    const auto spot = [&](int x, int y, int radius) {
        for (int dy = -radius; dy <= radius; ++dy)
            for (int dx = -radius; dx <= radius; ++dx)
                if (dx * dx + dy * dy <= radius * radius + 1)
                    for (int channel = 0; channel < 3; ++channel)
                        portrait.image.row(y + dy)[(x + dx) * 4 + channel] -= 45;
    };
    const int x = 250, y = 260;
    for (int dy = -12; dy <= 12; ++dy) // even skin around it
        for (int dx = -12; dx <= 12; ++dx)
            std::copy_n(std::array<uint8_t, 4>{120, 148, 195, 255}.begin(), 4,
                        portrait.image.row(y + dy) + (x + dx) * 4);
    spot(x, y, 1);
    // Starts from a fresh copy, so the two calls below do not influence each other, and returns
    // the green level at the middle of the spot.
    const auto level = [&](bool keep_moles) {
        ImageBuffer image = portrait.image;
        remove_blemishes(image, portrait.skin, portrait.faces, keep_moles, 1, 1);
        return int(image.row(y)[x * 4 + 1]);
    };
    // The spot lowered green from 148 to 103. Removal must bring it back above 140, while keeping
    // moles must leave exactly 103.
    EXPECT_GT(level(false), 140);
    EXPECT_EQ(level(true), 148 - 45);
}

TEST(Colours, KnownLevels) {
    // Fills alpha with the same level as the colours, so the fourth number of a result shows
    // whether the change left alpha alone.
    const auto changed = [](uint8_t level, auto change) {
        ImageBuffer image(3, 1);
        std::fill(image.bytes.begin(), image.bytes.end(), level);
        change(image);
        return std::array<int, 4>{image.bytes[0], image.bytes[1], image.bytes[2], image.bytes[3]};
    };
    using Levels = std::array<int, 4>;
    // Full contrast stretches the distance from 127.5 by 1.8: level 64 becomes 127.5 - 63.5 * 1.8
    // = 13.2, and 192 becomes 243.6, which rounds to 244.
    const auto contrast = [](ImageBuffer &image) { adjust_tone(image, {.contrast = 1}); };
    EXPECT_EQ(changed(64, contrast), (Levels{13, 13, 13, 64}));
    EXPECT_EQ(changed(192, contrast), (Levels{244, 244, 244, 192}));
    // Full warmth takes 14 levels from blue and gives 14 to red, while green stays.
    EXPECT_EQ(changed(100, [](auto &image) { adjust_tone(image, {.warmth = 1}); }), (Levels{86, 100, 114, 100}));
    // This brightness is worth 36 * 0.009 = 0.32 of a level, which must not show.
    EXPECT_EQ(changed(100, [](auto &image) { adjust_tone(image, {.brightness = 0.009f}); }),
              (Levels{100, 100, 100, 100}));
    EXPECT_EQ(changed(64, [](auto &image) { apply_preset_curves(image, 2, 1); }), (Levels{32, 32, 32, 64}));
    EXPECT_EQ(changed(64, [](auto &image) { apply_preset_curves(image, 4, 1); }), (Levels{64, 64, 64, 64}));
    // Four rows of five: factors for red, green, blue and alpha, then an offset in levels. The
    // first row makes red out of blue plus 5, so 64 becomes 69 in the third byte, and the last row
    // sets alpha to 255.
    ColorMatrix opaque_swap{0, 0, 1, 0, 5, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 255};
    EXPECT_EQ(changed(64, [&](auto &image) { apply_color_matrix(image, opaque_swap); }), (Levels{64, 64, 69, 255}));
}

TEST(Colours, EyesAndTeethShineAndLipsDoNot) {
    Portrait portrait(900, 700);
    const FaceRecord &face = portrait.faces[0];
    const Point eye = centre_of(face, landmarks::left_eye), mouth = centre_of(face, landmarks::lips);
    const auto pixel = [](ImageBuffer &image, Point at) { return image.row(int(at.y)) + int(at.x) * 4; };
    // Tooth and lip are single pixels on either side of the mouth's centre, so both lie within the
    // lips' outline and must be told apart by colour.
    const Point tooth{mouth.x + 10, mouth.y}, lip{mouth.x - 10, mouth.y}, cheek{face.centre_x - 60, face.centre_y + 40};
    std::copy_n(std::array<uint8_t, 4>{150, 185, 200, 255}.begin(), 4, pixel(portrait.image, tooth));
    std::copy_n(std::array<uint8_t, 4>{90, 80, 190, 255}.begin(), 4, pixel(portrait.image, lip));
    ImageBuffer image = portrait.image;
    brighten_eyes(image, portrait.faces, 1);
    EXPECT_GT(pixel(image, eye)[1], pixel(portrait.image, eye)[1] + 10);
    // Brightening the eyes must not reach the mouth, so this is checked before the teeth are
    // whitened.
    EXPECT_EQ(pixel(image, tooth)[0], 150);
    whiten_teeth(image, portrait.faces, 1);
    EXPECT_GT(pixel(image, tooth)[0], 165);
    // Red was 50 levels above blue at the start. Adding light alone would keep that distance, so
    // the yellow itself has to fade.
    EXPECT_LT(pixel(image, tooth)[2] - pixel(image, tooth)[0], 40) << "still yellow";
    // Compared byte for byte after both kernels, so not even a rounding step is allowed outside
    // eyes and teeth.
    for (const Point &other : {lip, cheek})
        EXPECT_TRUE(std::equal(pixel(image, other), pixel(image, other) + 4, pixel(portrait.image, other)));
}

TEST(Reshape, MovesTheFaceAndNotTheWall) {
    const Portrait portrait(900, 700);
    const FaceRecord &face = portrait.faces[0];
    // Counts the pixels with a red level over 130 in one row, which stands for the width of the
    // face there. The row is given as a share of the face's height, measured from the top of its
    // box.
    const auto skin_width = [&](const ImageBuffer &image, float y) {
        int skin = 0;
        for (int x = 0; x < image.width; ++x)
            skin += image.row(int(face.box_y + y * face.face_h))[x * 4 + 2] > 130;
        return skin;
    };
    const int jaw = skin_width(portrait.image, 0.75f);
    ImageBuffer thin = portrait.image, contour = portrait.image, none = portrait.image;
    reshape_faces(thin, portrait.faces, {.thin = 0.085f});
    warp_face_contour(contour, face, 1);
    EXPECT_LT(skin_width(thin, 0.75f), 0.95 * jaw);
    EXPECT_LT(skin_width(contour, 0.75f), 0.98 * jaw);
    // The first 50 columns lie beyond the face's reach and must stay identical, not merely
    // similar.
    for (const ImageBuffer *image : {&thin, &contour})
        for (int y = 0; y < image->height; ++y)
            ASSERT_TRUE(std::equal(image->row(y), image->row(y) + 50 * 4, portrait.image.row(y)));
    // Negative amounts and very small ones must leave the picture untouched, without even
    // resampling it.
    reshape_faces(none, portrait.faces, {.thin = -1, .eyes = -1, .neck = -1});
    warp_face_contour(none, face, 0.009f);
    EXPECT_EQ(none.bytes, portrait.image.bytes);
}

// Faces reach over the border, are tiny or huge, and pictures may be a single pixel.
TEST(AllKernels, TakeAnySizeAndAnyFace) {
    std::mt19937 random(3);
    // Picks one of 1001 even steps, both ends included, from a generator with a fixed seed.
    const auto between = [&](float low, float high) { return low + (high - low) * float(random() % 1001) / 1000; };
    for (int round = 0; round < 60; ++round) {
        // The first round is one pixel wide. Later rounds stay below about 90 pixels, except that
        // every third may be up to 700 wide.
        const int width = round == 0 ? 1 : int(between(1, round % 3 ? 90 : 700)), height = int(between(1, 300));
        Portrait portrait(width, height);
        for (int extra = 0; extra < 2; ++extra) {
            FaceRecord face = portrait.faces[0];
            // From a tenth to three times the size, and moved by up to a whole picture in either
            // direction, so a face may lie wholly outside.
            const float zoom = between(0.1f, 3), x = between(-1, 1) * float(width), y = between(-1, 1) * float(height);
            // Points, contour, inner lips, box and centre all have to get the same zoom and shift,
            // or the record would describe several different faces at once.
            const auto move = [&](std::vector<Point> &points) {
                for (Point &point : points)
                    point = {point.x * zoom + x, point.y * zoom + y};
            };
            move(face.points), move(face.contour), move(face.inner_lips);
            face.box_x = face.box_x * zoom + x, face.box_y = face.box_y * zoom + y;
            // The box is zoomed first and its size is then taken for the face as well.
            face.face_w = face.box_w *= zoom, face.face_h = face.box_h *= zoom;
            face.centre_x = face.centre_x * zoom + x, face.centre_y = face.centre_y * zoom + y;
            portrait.faces.push_back(face);
        }
        ImageBuffer &image = portrait.image;
        // Drawn from a picture with extra faces, this mask may come back empty, and the kernels
        // below must take it either way.
        const BytePlane skin = build_skin_mask(image, portrait.faces);
        remove_blemishes(image, skin, portrait.faces, round % 2, 1, size_scale(width, height));
        // Every fourth round passes an empty mask on purpose, so this kernel is sure to meet one.
        smooth_skin(image, portrait.faces, round % 4 ? skin : BytePlane(), {1, 0, 0, 0.5f});
        enhance_skin_detail(image, skin, 6, 1);
        even_skin_tone(image, skin, portrait.faces, 1);
        lift_face_shadows(image, skin, portrait.faces, false, 1, 1);
        sharpen_detail(image, 1);
        brighten_eyes(image, portrait.faces, 1);
        whiten_teeth(image, portrait.faces, 1);
        reshape_faces(image, portrait.faces, {0.1f, 0.5f, 0.1f});
        for (const FaceRecord &face : portrait.faces) {
            reduce_shine(image, build_face_region_mask(face, width, height, true), 1);
            whiten_skin(image, build_face_region_mask(face, width, height, false), 1, 1, 1);
            warp_face_contour(image, face, 1);
        }
        apply_portrait_geometry(image, portrait.faces, {.cheeks = 1, .jaw = 1, .chin = 1, .nose = 1, .mouth = 1});
        // Alpha is every fourth byte, beginning with the fourth. Checking it after the whole chain
        // covers all the kernels above.
        for (size_t i = 3; i < image.bytes.size(); i += 4)
            ASSERT_EQ(image.bytes[i], 255) << "alpha in round " << round;
    }
}

} // namespace
