/*
 * Tests the retouching on two levels. Whole JPEGs go through the bridge's C functions, where
 * answers, ownership of buffers and behaviour after failures matter; drawn pictures go straight
 * through RetouchChain with a face of known measures, so that changes can be counted in pixels.
 * `allowed` is set before any test runs, and the last test takes the setting away for a moment and
 * puts it back.
 */
#include "gpu_bridge/glowlink.h"
#include "gpu_bridge/graphics_chip.h"
#include "gpu_bridge/retouch_chain.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <thread>

namespace {

using photo_jpeg::Bytes;
using photo_jpeg::Picture;

// Tests draw on whatever there is.
const bool allowed = setenv("BOOTH_GPU", "software", 1) == 0;

// A file that can't be opened gives empty bytes instead of an error, so the tests that use it fail
// at their first call of the bridge.
Bytes face_photo(const std::string &name) {
    std::ifstream file("/usr/share/doc/libdlib19.1/examples/faces/" + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Named initializers set only what a test is about. `matrix` is borrowed and must outlive the
// call.
struct Wishes {
    float smooth = 0, whiten = 0;
    const float *matrix = nullptr;
    float grain = 0;
    int32_t max_side = 0;
};

// Sends the wishes through the bridge, with fixed values for all other settings. `result` keeps
// its old content on failure, so callers look at the answer first.
int32_t apply(const Bytes &photo, const Wishes &wishes, Picture &result) {
    uint8_t *jpeg = nullptr;
    int32_t length = 0;
    const int32_t answer =
        bridge_apply_beauty_gpu_v2(photo.data(), int32_t(photo.size()), wishes.smooth, wishes.whiten, 0, 0.5f, 0.5f,
                                   0.5f, 0.5f, -1, 0, wishes.matrix, wishes.grain, wishes.max_side, &jpeg, &length);
    // A buffer must come with success and only with success.
    EXPECT_EQ(jpeg != nullptr, answer == BRIDGE_DONE);
    if (jpeg) result = photo_jpeg::decode({jpeg, size_t(length)});
    // Only after decoding, which still reads the buffer. After a failure this frees null, which
    // has to be allowed.
    bridge_free_buffer(jpeg);
    return answer;
}

// A picture that stays on the chip, with one face of 300 × 400 pixels in its middle.
class Drawn {
public:
    static constexpr int side = 1200;

    // Everything starts at 255 and only three of four bytes are overwritten, so alpha stays
    // opaque. `after` is plain white until retouch() fills it.
    template <class Colour> // a grey level, or blue, green and red
    explicit Drawn(Colour colour) : before(size_t(side) * side * 4, 255), after(before) {
        for (int y = 0; y < side; ++y) {
            for (int x = 0; x < side; ++x) {
                const std::array<uint8_t, 3> levels = colour(x, y);
                std::ranges::copy(levels, &before[size_t(y * side + x) * 4]);
            }
        }
    }

    // The eyes lie 60 pixels beside the middle and 80 above it, the chin 200 below, at half the
    // height. All places for the skin's colour are the same one, (520, 620), which has to show
    // skin in every drawing.
    static FaceShape face() {
        const FaceShape::Feature left{{540, 520}, 30, 12}, right{{660, 520}, 30, 12};
        FaceShape face{.middle = {600, 600}, .width = 300, .height = 400, .cheeks = 60, .chin = 200};
        face.eyes = {left, right};
        face.features = {left, right, {{540, 480}, 40, 6}, {{660, 480}, 40, 6}, {{600, 720}, 45, 15}};
        face.skin.fill({520, 620});
        return face;
    }

    // The turn is taken before the chain is made and, as locals end in reverse, given back after
    // the chain is gone. `before` is never changed, so a second call starts from the drawing again
    // and effects don't add up.
    void retouch(const ChainSettings &settings) {
        const GraphicsChip chip;
        const GraphicsChip::Turn turn(chip);
        RetouchChain chain;
        chain.put(before.data(), side, side);
        chain.retouch({face()}, settings);
        chain.take(after.data());
    }

    // The green level, standing for brightness: 150 for `skin`.
    static int level(const std::vector<uint8_t> &pixels, int x, int y) { return pixels[size_t(y * side + x) * 4 + 1]; }

    // `after` is copied from `before` in the constructor, so this order must stay.
    std::vector<uint8_t> before, after;
};

constexpr std::array<uint8_t, 3> skin{130, 150, 200};

// Channels are 0 for blue, 1 for green and 2 for red. The sum covers a quarter of the bytes, hence
// the factor 4.
double mean(const Picture &picture, int channel) {
    double sum = 0;
    for (size_t i = size_t(channel); i < picture.pixels.size(); i += 4)
        sum += picture.pixels[i];
    return 4 * sum / double(picture.pixels.size());
}

} // namespace

// Each call has one fault: no photo, no length, no place for the result, and at last nine bytes of
// text that are no JPEG.
TEST(Glowlink, RefusesWhatIsNoPhoto) {
    uint8_t *jpeg = nullptr;
    int32_t length = 0;
    const uint8_t text[] = "no photo";
    EXPECT_EQ(bridge_apply_beauty_gpu(nullptr, 9, 1, 1, 1, 0, 0, 0, 0, 0, &jpeg, &length), BRIDGE_REFUSED);
    EXPECT_EQ(bridge_apply_beauty_gpu(text, 0, 1, 1, 1, 0, 0, 0, 0, 0, &jpeg, &length), BRIDGE_REFUSED);
    EXPECT_EQ(bridge_apply_beauty_gpu(text, 9, 1, 1, 1, 0, 0, 0, 0, 0, nullptr, &length), BRIDGE_REFUSED);
    EXPECT_EQ(bridge_apply_beauty_gpu(text, 9, 1, 1, 1, 0, 0, 0, 0, 0, &jpeg, &length), BRIDGE_REFUSED);
    EXPECT_EQ(jpeg, nullptr);
    bridge_free_buffer(nullptr);
}

// A landscape is only coloured: nothing is smoothed, brightened or sharpened.
TEST(Glowlink, WithoutFacesOnlyTheColoursChange) {
    // Blue is 40 and green 100 everywhere, while red rises by 1 every four columns, from 0 to 149,
    // with a mean of 74.5.
    Picture plain{600, 400, photo_jpeg::PixelFormat::bgra, KeptVector<uint8_t>(600 * 400 * 4)};
    for (size_t i = 0; i < plain.pixels.size(); ++i)
        plain.pixels[i] = std::array<uint8_t, 4>{40, 100, uint8_t(i / 4 % 600 / 4), 255}[i % 4];
    const Bytes photo = photo_jpeg::encode(plain);
    Picture same, mixed, grainy, small;
    ASSERT_EQ(apply(photo, {.smooth = 1, .whiten = 1}, same), BRIDGE_DONE);
    for (const int channel : {0, 1, 2})
        EXPECT_NEAR(mean(same, channel), mean(plain, channel), 1);

    // Each row of five gives one of red, green, blue and alpha; its last number is added on the
    // scale to 255. Green becomes 0.5 × 100 + 30 = 80, and red takes blue's 40.
    const float matrix[20] = {0, 0, 1, 0, 0, 0, 0.5f, 0, 0, 30, 1, 0, 0, 0, 0, 0, 0, 0, 1, 0}; // blue and red swapped
    ASSERT_EQ(apply(photo, {.matrix = matrix}, mixed), BRIDGE_DONE);
    EXPECT_NEAR(mean(mixed, 0), mean(plain, 2), 1);
    EXPECT_NEAR(mean(mixed, 1), 80, 1);
    EXPECT_NEAR(mean(mixed, 2), 40, 1);

    // Both pictures are shrunk alike and differ by the grain only. It must change single pixels by
    // more than 1 on average, yet leave the mean nearly alone.
    ASSERT_EQ(apply(photo, {.grain = 1, .max_side = 300}, grainy), BRIDGE_DONE);
    ASSERT_EQ(apply(photo, {.max_side = 300}, small), BRIDGE_DONE);
    EXPECT_EQ(grainy.width, 300);
    EXPECT_EQ(grainy.height, 200);
    EXPECT_NEAR(mean(grainy, 1), mean(small, 1), 1.5);
    double change = 0;
    for (size_t i = 1; i < small.pixels.size(); i += 4)
        change += std::abs(grainy.pixels[i] - small.pixels[i]);
    EXPECT_GT(change / (300 * 200), 1);
}

TEST(Glowlink, EyesGrowAndFacesGetNarrower) {
    // Counts the pixels of one eye; 90 lies between the eye's 20 and the skin's 150.
    const auto dark = [](const std::vector<uint8_t> &pixels, int left, int right) {
        int count = 0;
        for (int y = 480; y < 560; ++y)
            for (int x = left; x < right; ++x)
                count += Drawn::level(pixels, x, y) < 90;
        return count;
    };
    Drawn eyes([](int x, int y) {
        const bool eye = std::hypot(x - 540, y - 520) < 25 || std::hypot(x - 660, y - 520) < 25;
        return eye ? std::array<uint8_t, 3>{20, 20, 20} : skin;
    });
    eyes.retouch({.eyes = 1});
    // The area grows by 1.05 × 1.05, about 1.10. Each window of 80 columns has its eye in the
    // middle, with room for it to grow.
    for (const int left : {500, 620}) // by 1.05 in both directions
        EXPECT_NEAR(double(dark(eyes.after, left, left + 80)) / dark(eyes.before, left, left + 80), 1.1, 0.03);

    Drawn cheeks([](int x, int) { return std::abs(x - 600) < 150 ? skin : std::array<uint8_t, 3>{20, 20, 20}; });
    // Measures row 640, above the cheeks' line at 660, so the shaping of the chin has no part in
    // it.
    const auto width = [](const std::vector<uint8_t> &pixels) {
        int count = 0;
        for (int x = 400; x < 800; ++x)
            count += Drawn::level(pixels, x, 640) > 90;
        return count;
    };
    cheeks.retouch({.narrower = 1});
    EXPECT_NEAR(width(cheeks.after), 0.97 * 300, 3);
    cheeks.retouch({.narrower = -1});
    EXPECT_NEAR(width(cheeks.after), 1.03 * 300, 3);
}

// Pores go, and neither the face's end nor hair beside it can be seen in what was brightened.
TEST(Glowlink, SmoothsSkinWithoutStepsAndHalos) {
    Drawn pores([](int x, int y) {
        const uint8_t pore = (x / 3 + y / 3) % 2 ? 6 : 0;
        return std::array<uint8_t, 3>{uint8_t(130 + pore), uint8_t(150 + pore), uint8_t(200 + pore)};
    });
    // Before retouching, the 80 steps cross 27 borders of the pattern with a difference of 6 each,
    // 162 in all. Less than 81 may remain.
    const auto roughness = [](const std::vector<uint8_t> &pixels) {
        int sum = 0;
        for (int x = 500; x < 580; ++x)
            sum += std::abs(Drawn::level(pixels, x + 1, 620) - Drawn::level(pixels, x, 620));
        return sum;
    };
    pores.retouch({.smooth = 1});
    EXPECT_LT(roughness(pores.after), 0.5 * roughness(pores.before));

    Drawn wall([](int, int) { return skin; }); // of the colour of skin: only the mask could be seen
    wall.retouch({.smooth = 1, .whiten = 1, .bright = 1});
    EXPECT_GT(Drawn::level(wall.after, 520, 620), 160);
    EXPECT_NEAR(Drawn::level(wall.after, 30, 30), 150, 1);
    // The largest difference between neighbours in a row, anywhere in the picture. The wall is
    // even, so a bigger step could only be the edge of a mask.
    int step = 0;
    for (int y = 0; y < Drawn::side; ++y)
        for (int x = 1; x < Drawn::side; ++x)
            step = std::max(step, std::abs(Drawn::level(wall.after, x, y) - Drawn::level(wall.after, x - 1, y)));
    EXPECT_LE(step, 3);

    // Skin ends at column 481. Columns 438 to 469 are hair that still lies within the mask's
    // reach, so only its colour keeps it from being brightened.
    Drawn hair([](int x, int) { return std::abs(x - 600) < 120 ? skin : std::array<uint8_t, 3>{28, 30, 34}; });
    hair.retouch({.smooth = 1, .whiten = 1});
    for (int x = 400; x < 470; ++x)
        EXPECT_NEAR(Drawn::level(hair.after, x, 620), 30, 4) << x;
}

TEST(Glowlink, TellsTheLargestFace) {
    const Bytes photo = face_photo("2008_002506.jpg"), group = face_photo("bald_guys.jpg");
    const Picture picture = photo_jpeg::decode(photo);
    int32_t count = 0;
    float *face = nullptr;
    // As the checks use them, the numbers start with the middle's x and y and the width; 4 and 6
    // are the cheeks' x, and 9 is the chin's y.
    ASSERT_EQ(bridge_detect_face_landmarks(photo.data(), int32_t(photo.size()), &count, &face), 0);
    ASSERT_EQ(count, 1);
    EXPECT_GT(face[2], 40);
    EXPECT_LT(std::abs(face[0] - (face[4] + face[6]) / 2), 0.3 * face[2]); // between the cheeks
    EXPECT_LT(face[9], face[1]);                                           // the chin lies below the middle
    EXPECT_LT(face[1], float(picture.height));
    bridge_free_face_landmarks(face);
    // A photo cut off after 100 bytes counts as one without faces. `face` still holds the freed
    // address here, so the call itself must set it to null.
    EXPECT_EQ(bridge_detect_face_landmarks(photo.data(), 100, &count, &face), 0);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(face, nullptr);
}

TEST(Glowlink, SeveralThreadsTakeTurns) {
    const Bytes photo = face_photo("2008_002506.jpg");
    Picture alone;
    // The result of a single call, which those of the threads must match byte for byte.
    ASSERT_EQ(apply(photo, {.smooth = 0.5f, .whiten = 0.5f, .max_side = 500}, alone), BRIDGE_DONE);
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            Picture picture;
            ASSERT_EQ(apply(photo, {.smooth = 0.5f, .whiten = 0.5f, .max_side = 500}, picture), BRIDGE_DONE);
            EXPECT_EQ(picture.pixels, alone.pixels);
        });
    // The threads use `photo` and `alone` by reference, so all must end before these go.
    for (std::thread &thread : threads)
        thread.join();
}

// Too long for most chips, as a lost one would fail as well.
TEST(Glowlink, AFailureCostsOnlyItsOwnPhoto) {
    const Picture strip{32768, 64, photo_jpeg::PixelFormat::bgra, KeptVector<uint8_t>(32768 * 64 * 4, 90)};
    const Bytes photo = face_photo("2008_002506.jpg");
    Picture picture;
    ASSERT_EQ(apply(photo, {}, picture), BRIDGE_DONE);
    // The strip is a valid picture and mustn't be refused, whether or not the chip can take it.
    // The ordinary photo afterwards shows that the bridge still works.
    EXPECT_NE(apply(photo_jpeg::encode(strip), {}, picture), BRIDGE_REFUSED);
    EXPECT_EQ(apply(photo, {}, picture), BRIDGE_DONE);
}

// A processor that draws is no graphics chip.
TEST(Glowlink, DrawsWithoutAChipOnlyWhenAsked) {
    const std::string device = GraphicsChip().name();
    if (device.find("llvmpipe") == std::string::npos) GTEST_SKIP() << "this machine has a chip: " << device;
    unsetenv("BOOTH_GPU");
    EXPECT_THROW(GraphicsChip(), NoGraphicsChip);
    // EXPECT_THROW lets the test go on after a failure, so this line is reached and tests that run
    // later can draw.
    setenv("BOOTH_GPU", "software", 1);
}
