/*
 * Runs the library through its C interface and checks answers, messages and pixels: context
 * lifetime, settings, retouching, colour tables, face finding, printer profiles and use from
 * several threads. Small helpers make a gradient photo and colour tables that change nothing, so
 * that expected results can be worked out by hand. Most tests own a context for their length and
 * let Output free what a call handed out. The functions without a handle depend on one engine
 * shared by the whole process, so a test that starts it also has to stop it.
 */
#include "engine/tests/face_photo.h"

#include <gtest/gtest.h>
#include <lcms2.h>
#include <png.h>

#include <cmath>
#include <limits>
#include <random>
#include <thread>

namespace {

using photo_jpeg::Bytes;

// NaN fails every ordinary comparison, so a check that only asks whether a value is too small or
// too large would let it through.
constexpr float no_number = std::numeric_limits<float>::quiet_NaN();

// Blue grows from left to right and green from top to bottom, with red at 128, so a corner can be
// told by its colour. At width 300, blue runs from 0 in the first column to 299 * 255 / 300 = 254
// in the last.
Bytes plain_photo(int width, int height) {
    photo_jpeg::Picture picture{width, height, photo_jpeg::PixelFormat::bgra, {}};
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            for (const int value : {x * 255 / width, y * 255 / height, 128, 255})
                picture.pixels.push_back(uint8_t(value));
        }
    }
    return photo_jpeg::encode(picture);
}

// Gives back the library's answer unchecked, so that callers can expect failure too. Each
// successful call needs an Output of its own: a second one would overwrite the pointer that the
// destructor has to free.
int32_t capture(uint64_t handle, const Bytes &photo, const BeautyParams &params, Output &output, BeautyResult &result) {
    return beauty_context_capture_process(handle, photo.data(), int32_t(photo.size()), &output.bytes, &output.length,
                                          &params, &result);
}

// Each cell holds its own position, so looking up a colour returns that colour. The first
// coordinate runs fastest: with side 2, cell 1 is (1, 0, 0) and cell 2 is (0, 1, 0). The side has
// to be at least 2, because side - 1 is the divisor.
std::vector<float> even_table(int side) {
    std::vector<float> cells;
    for (int i = 0; i < side * side * side; ++i) {
        for (const int at : {i % side, i / side % side, i / side / side})
            cells.push_back(float(at) / float(side - 1));
    }
    return cells;
}

// A capture's look that changes nothing.
std::vector<float> plain_descriptor(int side) {
    // Twenty leading values, then three for each cell, so side 2 gives 20 + 3 * 8 = 44 floats.
    // RefusesBadLooks changes single values by index and depends on this order.
    std::vector<float> values = {float(side), 0, 1, 0, 1, 0, 0, 0, 1, 1, 1, 0, 1, 0, 1, 1, 1, 1, 0, 0};
    const std::vector<float> cells = even_table(side);
    values.insert(values.end(), cells.begin(), cells.end());
    return values;
}

} // namespace

// Each new handle is one above the last one issued. The third follows the second directly,
// although the first was destroyed and five creations failed in between: failures use up no
// number, and a destroyed handle does not come back.
TEST(Glowcore, HandlesAreNeverUsedAgain) {
    const BeautyEngineConfig config{};
    const uint64_t first = beauty_context_create(&config), second = beauty_context_create(&config);
    EXPECT_EQ(second, first + 1);
    EXPECT_EQ(beauty_context_destroy(first), 0);
    EXPECT_EQ(beauty_context_destroy(first), -1);
    EXPECT_STREQ(beauty_get_last_error(), "Invalid or destroyed beauty context");
    EXPECT_EQ(beauty_context_create(nullptr), 0u);
    // Each entry breaks one limit: a negative preview side, a capture side above 8192, and face
    // reuse limits of 31 and -1.
    for (const BeautyEngineConfig &bad : {BeautyEngineConfig{-1, 0, 0, 0, 0, nullptr},
                                          {0, 8193, 0, 0, 0, nullptr},
                                          {0, 0, 0, 0, 31, nullptr},
                                          {0, 0, 0, 0, -1, nullptr}}) {
        EXPECT_EQ(beauty_context_create(&bad), 0u);
        EXPECT_STREQ(beauty_get_last_error(), "Invalid beauty engine configuration");
    }
    const uint64_t third = beauty_context_create(&config);
    EXPECT_EQ(third, second + 1);
    EXPECT_STREQ(beauty_get_last_error(), "Invalid beauty engine configuration"); // success leaves it alone
    // The error text belongs to the calling thread: a new thread starts with an empty one while
    // this thread still has its message.
    std::thread([] { EXPECT_STREQ(beauty_get_last_error(), ""); }).join();
    beauty_context_destroy(second);
    beauty_context_destroy(third);
    beauty_free_buffer(nullptr);
}

// Setters take a size in bytes, and refuse a wrong size with a different message from a value out
// of range.
TEST(Glowcore, SettingsAreCheckedAndKept) {
    const TestContext context;
    // Four floats make the 16 bytes that are accepted. The bad sets differ in one value each, 1.1
    // being above the range and the other being no number.
    const float details[] = {0.2f, 1, 0, 1}, bad_details[] = {0.2f, 1.1f, 0, 1}, not_numbers[] = {0, no_number, 0, 0};
    // Eleven floats make 44 bytes. The fifth sits exactly on the lower limit of -1, which still
    // has to pass.
    float geometry[11] = {0, 0, 0, 0, -1};
    EXPECT_EQ(beauty_context_set_skin_details(context.handle, details, 16), 0);
    EXPECT_EQ(beauty_context_set_skin_details(context.handle, details, 12), -1);
    EXPECT_STREQ(beauty_get_last_error(), "Invalid skin detail context or size");
    for (const float *values : {bad_details, not_numbers}) {
        EXPECT_EQ(beauty_context_set_skin_details(context.handle, values, 16), -1);
        EXPECT_STREQ(beauty_get_last_error(), "Invalid skin detail strength");
    }
    // Both 40 and 44 bytes are good, that is ten floats or eleven; 41 is not a whole number of
    // floats.
    EXPECT_EQ(beauty_context_set_geometry(context.handle, geometry, 40), 0);
    EXPECT_EQ(beauty_context_set_geometry(context.handle, geometry, 44), 0);
    EXPECT_EQ(beauty_context_set_geometry(context.handle, geometry, 41), -1);
    EXPECT_STREQ(beauty_get_last_error(), "Invalid portrait geometry context or size");
    // Just beyond the limit, so the value is refused although the size is right.
    geometry[4] = -1.01f;
    EXPECT_EQ(beauty_context_set_geometry(context.handle, geometry, 44), -1);
    EXPECT_STREQ(beauty_get_last_error(), "Invalid portrait geometry strength");

    // Starting from 7 shows that the call really writes its zeros, since the context has processed
    // no picture yet.
    int32_t bodies = 7, effects = 7;
    EXPECT_EQ(beauty_context_geometry_status(context.handle, &bodies, &effects), 0);
    EXPECT_EQ(bodies + effects, 0);
    EXPECT_EQ(beauty_context_body_counts(context.handle, nullptr, &effects), -1);
    EXPECT_STREQ(beauty_get_last_error(), "Invalid body count arguments");
    // This call has no output arguments to get wrong; an unknown handle alone leads to the same
    // message.
    EXPECT_EQ(beauty_context_local_subjects(9999), -1);
    EXPECT_STREQ(beauty_get_last_error(), "Invalid body count arguments");
}

TEST(Glowcore, NeutralSettingsChangeNoPixel) {
    const TestContext context;
    const photo_jpeg::Picture photo = photo_jpeg::decode(face_photo());
    const BeautyParams params = neutral_params();
    Output output;
    int32_t width, height;
    BeautyResult result;
    ASSERT_EQ(beauty_context_preview_process(context.handle, photo.pixels.data(), photo.width, photo.height,
                                             int32_t(photo.stride()), &output.bytes, &width, &height, &params, &result),
              0);
    EXPECT_EQ(width, photo.width);
    EXPECT_EQ(height, photo.height);
    EXPECT_TRUE(result.ok);
    EXPECT_STREQ(result.message, "");
    // The output is compared as one unbroken run of bytes, so its rows have to be as long as those
    // of the photo.
    EXPECT_TRUE(std::equal(photo.pixels.begin(), photo.pixels.end(), output.bytes));
}

// Texture goes from cheeks; what lies outside the faces stays.
TEST(Glowcore, CaptureSmoothsSkinOnly) {
    const TestContext context;
    const Bytes photo = face_photo("Tom_Cruise_avp_2014_4.jpg");
    BeautyParams params = neutral_params();
    Output plain, smooth;
    BeautyResult result;
    // The baseline is a neutral capture and not the photo itself, so both pictures have been
    // through the same decoding and encoding, and smoothing is the only difference.
    ASSERT_EQ(capture(context.handle, photo, params, plain, result), 0);
    params.smoothing = 1;
    ASSERT_EQ(capture(context.handle, photo, params, smooth, result), 0);
    EXPECT_EQ(result.face_count, 1);
    const photo_jpeg::Picture before = plain.picture(), after = smooth.picture();
    // Adds up how far green strays from the mean of its left and right neighbours over 60 by 40
    // pixels. Flat areas and even slopes count nothing: 10, 20, 30 gives 0, while 10, 30, 10 gives
    // 40. The patch needs a pixel to spare on either side.
    const auto texture = [](const photo_jpeg::Picture &picture, int left, int top) {
        double sum = 0;
        for (int y = top; y < top + 40; ++y) {
            for (int x = left; x < left + 60; ++x) {
                const uint8_t *green = &picture.pixels[size_t(y) * picture.stride() + size_t(x) * 4 + 1];
                sum += std::abs(2 * green[0] - green[-4] - green[4]);
            }
        }
        return sum;
    };
    // Smoothing has to take away more than 30 percent of the cheek's texture, yet leave more than
    // 10 percent of it.
    EXPECT_LT(texture(after, 350, 480), 0.7 * texture(before, 350, 480));           // cheek
    EXPECT_GT(texture(after, 350, 480), 0.1 * texture(before, 350, 480));           // still skin, not wax
    for (const auto &[left, top] : {std::pair{170, 100}, {160, 680}, {345, 380}}) { // hair, shirt, eye
        EXPECT_NEAR(texture(after, left, top) / texture(before, left, top), 1, 0.1) << left;
    }
}

TEST(Glowcore, PhotosStandUprightAfterwards) {
    const Bytes exif = {'E', 'x',  'i', 'f', 0, 0, 'M', 'M', 0, 42, 0, 0, 0, 8, 0, 1,
                        1,   0x12, 0,   3,   0, 0, 0,   1,   0, 6,  0, 0, 0, 0, 0, 0};
    // The pixels stay stored as 300 by 200; the metadata alone says how they are to be turned.
    const Bytes photo = photo_jpeg::encode(photo_jpeg::decode(plain_photo(300, 200)), {.metadata = {exif, {}}});
    const TestContext context;
    const BeautyParams params = neutral_params();
    const std::vector<float> table = even_table(2), low = {0, 0, 0}, high = {1, 1, 1};
    Output captured, colored, scaled;
    BeautyResult result;
    EXPECT_EQ(capture(context.handle, photo, params, captured, result), 0);
    EXPECT_EQ(beauty_apply_color_lut_jpeg(photo.data(), int32_t(photo.size()), table.data(), 2, low.data(), high.data(),
                                          0, 1, 1, nullptr, 0, 95, &colored.bytes, &colored.length),
              0);
    EXPECT_EQ(beauty_scale_jpeg(photo.data(), int32_t(photo.size()), 0, 150, &scaled.bytes, &scaled.length), 0);
    for (const Output *output : {&captured, &colored, &scaled}) {
        const photo_jpeg::Picture picture = output->picture();
        // Upright pictures are 2 wide to 3 high, whatever their scale: 200 by 300 gives 600 on
        // both sides, and 100 by 150 after scaling gives 300.
        EXPECT_EQ(picture.width * 3, picture.height * 2);
        // This byte is the blue of the last pixel in the top row. The stored top left corner has
        // blue 0; a turn the other way would bring the stored bottom right corner here, with blue
        // near 254.
        EXPECT_LT(picture.pixels[picture.stride() - 4], 10); // the stored top left corner is now at the top right
    }
}

TEST(Glowcore, TakesPngPhotos) {
    const uint8_t pixels[] = {10, 20, 30, 255, 255, 200, 100, 51}; // the second one is hardly there
    png_image png{.version = PNG_IMAGE_VERSION, .width = 2, .height = 1, .format = PNG_FORMAT_BGRA};
    std::vector<uint8_t> file(1000);
    // Holds the room in the buffer before the call and the length of the written file after it.
    png_alloc_size_t size = file.size();
    ASSERT_TRUE(png_image_write_to_memory(&png, file.data(), &size, false, pixels, 0, nullptr));
    const TestContext context;
    const BeautyParams params = neutral_params();
    Output output;
    int32_t width, height;
    BeautyResult result;
    ASSERT_EQ(beauty_context_preview_jpeg_process(context.handle, file.data(), int32_t(size), &output.bytes, &width,
                                                  &height, &params, &result),
              0);
    EXPECT_EQ(width, 2);
    // Colours come back multiplied by their alpha: 51 / 255 is a fifth, so 255, 200, 100 become
    // 51, 40, 20. The alpha itself and the opaque pixel stay as they were.
    EXPECT_EQ(std::vector(output.bytes, output.bytes + 8), (std::vector<uint8_t>{10, 20, 30, 255, 51, 40, 20, 51}));
}

TEST(Glowcore, WorksWithoutAHandle) {
    const Bytes photo = plain_photo(300, 200);
    const BeautyParams params = neutral_params();
    // The output's width of 150 shows that calls without a handle follow the configuration given
    // to glowcore_init().
    const BeautyEngineConfig config{.capture_max_side = 150};
    const auto retouch = [&](Output &output) {
        BeautyResult result;
        return beauty_capture_process(photo.data(), int32_t(photo.size()), &output.bytes, &output.length, &params,
                                      &result);
    };
    Output during, after;
    ASSERT_EQ(glowcore_init(&config), 0);
    EXPECT_EQ(retouch(during), 0);
    EXPECT_EQ(during.picture().width, 150);
    // Stops the shared engine, so the same call fails afterwards. RefusesBadArguments also counts
    // on no engine being left running.
    glowcore_destroy();
    EXPECT_EQ(retouch(after), -1);
    EXPECT_EQ(beauty_geometry_capabilities(), 5); // faces and their shapes; bodies are not found yet
}

TEST(Glowcore, LiveFramesReuseTheirFacesAndKeepTheirSize) {
    const TestContext context({.preview_max_side = 480,
                               .capture_max_side = 0,
                               .flags = 0,
                               .reserved = 0,
                               .face_reuse_limit = 3,
                               .resource_dir = nullptr});
    const Bytes photo = face_photo("Tom_Cruise_avp_2014_4.jpg");
    BeautyParams params = neutral_params();
    params.smoothing = 0.5f;
    // Three frames use the context's limit of 480, because a max_side of 0 sets none of its own;
    // the fourth asks for 600 and gets it. The photo is taller than wide, so the limit shows in
    // the height. The face has to be reported for every frame, including the one whose size
    // differs from the frames before.
    for (const int side : {0, 0, 0, 600}) {
        params.max_side = side;
        Output output;
        int32_t width, height;
        BeautyResult result;
        ASSERT_EQ(beauty_context_preview_jpeg_process(context.handle, photo.data(), int32_t(photo.size()),
                                                      &output.bytes, &width, &height, &params, &result),
                  0);
        EXPECT_EQ(height, side ? side : 480);
        EXPECT_EQ(result.face_count, 1);
    }
}

// Everything that a program can get wrong has its own answer.
TEST(Glowcore, RefusesBadArguments) {
    const TestContext context;
    const Bytes photo = plain_photo(64, 48);
    const auto length = int32_t(photo.size());
    const BeautyParams good = neutral_params();
    BeautyParams bad = good, huge = good;
    bad.color_matrix[7] = no_number;
    huge.max_side = 8193;
    // One Output serves all the calls because each of them has to fail and leave it empty.
    Output output;
    int32_t width, height;
    BeautyResult result;
    const uint64_t handle = context.handle;

    struct Case {
        int32_t answer;
        const char *message;
    };
    // A refusal has to show in the answer, the message and the ok flag, and must hand out no
    // buffer. The call is written as the first argument, so it has filled the result before these
    // lines read it.
    const auto expect = [&](int32_t answer, const char *message) {
        EXPECT_EQ(answer, -1) << message;
        EXPECT_STREQ(result.message, message);
        EXPECT_FALSE(result.ok);
        EXPECT_EQ(output.bytes, nullptr);
    };
    const auto process = [&](uint64_t context, const uint8_t *jpeg, int32_t size, const BeautyParams *params) {
        return beauty_context_capture_process(context, jpeg, size, &output.bytes, &output.length, params, &result);
    };
    expect(process(9999, photo.data(), length, &good), "Invalid or destroyed beauty context");
    expect(process(handle, nullptr, length, &good), "Invalid JPEG input or parameters");
    expect(process(handle, photo.data(), 0, &good), "Invalid JPEG input or parameters");
    // One byte over 64 MiB. The real buffer is far smaller, so the size has to be refused before
    // the bytes are read.
    expect(process(handle, photo.data(), (64 << 20) + 1, &good), "Invalid JPEG input or parameters");
    expect(process(handle, photo.data(), length, nullptr), "Invalid JPEG input or parameters");
    expect(process(handle, photo.data(), length, &bad), "Invalid JPEG input or parameters");
    expect(process(handle, photo.data(), length, &huge), "Invalid JPEG input or parameters");
    expect(process(handle, photo.data(), length / 2, &good), "JPEG decode failed");
    // The failed decoding just before was reported in the result alone; the thread's error text
    // still comes from the refusal before it.
    EXPECT_STREQ(beauty_get_last_error(), "Invalid JPEG input or parameters");
    expect(beauty_context_capture_process(handle, photo.data(), length, nullptr, &output.length, &good, &result),
           "Missing output arguments");
    // Without a result to write to, the thread's error text is the only place for the message, so
    // the helper cannot be used here.
    EXPECT_EQ(
        beauty_context_capture_process(handle, photo.data(), length, &output.bytes, &output.length, &good, nullptr),
        -1);
    EXPECT_STREQ(beauty_get_last_error(), "Missing output arguments");

    std::vector<uint8_t> pixels(64 * 48 * 4);
    // A row of 64 pixels needs 256 bytes, so a stride of 255 is one short. The third case has a
    // fitting stride, 16384 * 4 = 65536, and is refused for its size. The buffer holds only 64 by
    // 48 pixels, so the refusal has to come before any pixel is read.
    for (const auto &[w, h, stride] : {std::tuple{64, 48, 255}, {0, 48, 256}, {16384, 16384, 65536}, {64, -1, 256}}) {
        expect(beauty_context_preview_process(handle, pixels.data(), w, h, stride, &output.bytes, &width, &height,
                                              &good, &result),
               "Invalid preview dimensions, stride or parameters");
    }
    EXPECT_EQ(beauty_preview_process(pixels.data(), 64, 48, 256, &output.bytes, &width, &height, &good, &result), -1);
    EXPECT_STREQ(result.message, "Invalid or destroyed beauty context"); // nobody called glowcore_init()

    // Room for 32 faces of four floats, the most that may be asked for. Bad arguments answer -1
    // and a photo that cannot be decoded answers -2, as with beauty_scale_jpeg below.
    float faces[4 * 32];
    EXPECT_EQ(beauty_detect_metering_faces(photo.data(), length, faces, 33), -1);
    EXPECT_EQ(beauty_detect_metering_faces(photo.data(), length / 2, faces, 32), -2);
    EXPECT_EQ(beauty_scale_jpeg(photo.data(), 0, 0, 0, &output.bytes, &output.length), -1);
    EXPECT_EQ(beauty_scale_jpeg(photo.data(), length / 2, 0, 0, &output.bytes, &output.length), -2);
}

TEST(Glowcore, RefusesBadLooks) {
    const Bytes photo = plain_photo(64, 48);
    // Made for the largest side allowed; smaller sides use only its beginning. A side of 66 would
    // need more cells than there are, so it has to be refused before they are read.
    const std::vector<float> cells = even_table(65);
    // The defaults describe a call that succeeds, so each row below names only what it changes.
    // The huge length is cut down to the photo's own size.
    struct Call {
        int side = 2, shaper = 0;
        float low = 0, strength = 1, grain = 0;
        size_t length = SIZE_MAX;
        float high = 1;
    };
    // The answers tell the reasons apart: -1 for a bad side, shaper or strength, -2 for a range
    // whose low end meets its high end, -3 for a photo cut to 500 bytes, and -7 for the film
    // values. A high end of 1e-40 is still above 0, so that range counts as valid.
    const std::pair<Call, int> calls[] = {
        {{}, 0},
        {{.side = 65}, 0},
        {{.side = 1}, -1},
        {{.side = 66}, -1},
        {{.shaper = 1}, -1},
        {{.strength = 1.1f}, -1},
        {{.strength = no_number}, -1},
        {{.low = 1}, -2},
        {{.length = 500}, -3},
        {{.grain = 0.2f}, -7},
        {{.side = 65, .high = 1e-40f}, 0}, // damaged, but harmless
        {{.side = 65, .shaper = 2}, 0},
    };
    // Goes with the row whose shaper is 2. Values that are no number or infinite must not make
    // that call fail.
    const float curve[] = {0, no_number, -INFINITY, 1, 1, INFINITY};
    for (const auto &[call, answer] : calls) {
        const float low[] = {0, 0, call.low}, high[] = {1, 1, call.high}, film[] = {call.grain, 1, 0, 1, 1, 1, 1, 0, 0};
        Output output;
        EXPECT_EQ(beauty_apply_film_lut_v2_jpeg(photo.data(), int32_t(std::min(call.length, photo.size())),
                                                cells.data(), call.side, low, high, 0, 1, call.strength,
                                                call.shaper > 1 ? curve : nullptr, call.shaper, film, 90, &output.bytes,
                                                &output.length),
                  answer);
        // A buffer exists exactly when the call succeeded.
        EXPECT_EQ(output.bytes != nullptr, answer == 0);
    }

    const TestContext context;
    const BeautyParams params = neutral_params();
    // Index, new value and expected message. The first row writes the side that is already there
    // and so has to pass. A side of 3 would need 20 + 81 = 101 values where only 44 are given, and
    // a 1 at index 6 lifts a low end up to its high end.
    const std::tuple<size_t, float, const char *> descriptors[] = {
        {0, 2, ""},
        {0, 2.5f, "Invalid capture LUT size"},
        {1, 1, "Invalid capture LUT size"},
        {30, no_number, "Non-finite capture LUT"},
        {0, 3, "Invalid capture LUT layout"},
        {3, 1, "Invalid capture LUT layout"},
        {6, 1, "Invalid capture LUT domain"},
        {11, 0.2f, "Invalid capture film controls"},
        {19, 2, "Invalid capture film control"},
    };
    for (const auto &[index, value, message] : descriptors) {
        // Built anew for every row, so that one wrong value does not carry over into the next.
        std::vector<float> descriptor = plain_descriptor(2);
        descriptor[index] = value;
        Output output;
        BeautyResult result;
        const int answer = beauty_context_capture_lut_process(context.handle, photo.data(), int32_t(photo.size()),
                                                              &output.bytes, &output.length, &params, &result,
                                                              descriptor.data(), uint32_t(descriptor.size()), 95);
        EXPECT_EQ(answer, *message ? -1 : 0) << message;
        EXPECT_STREQ(result.message, message);
        EXPECT_EQ(result.ok, !*message);
    }
}

TEST(Glowcore, FindsMeteringFaces) {
    const Bytes photo = face_photo();
    float faces[4 * 32];
    EXPECT_EQ(beauty_detect_metering_faces(photo.data(), int32_t(photo.size()), faces, 32), 3);
    // With room for two, the answer is the number of faces written and not the three that were
    // found.
    EXPECT_EQ(beauty_detect_metering_faces(photo.data(), int32_t(photo.size()), faces, 2), 2);
    // Index 4 is the first number of the second face, which has to be larger than that of the
    // first.
    EXPECT_GT(faces[4], faces[0]);
}

TEST(Glowcore, ConvertsColorsForPrinters) {
    uint8_t pixel[] = {200, 100, 50, 77}, profile[200] = {};
    // A profile of 131 bytes is refused for its length with -1; 200 zeros are long enough but are
    // no profile, hence -2. The transform below separates a bad last argument from a bad profile
    // in the same way.
    EXPECT_EQ(print_icc_validate(profile, 131), -1);
    EXPECT_EQ(print_icc_validate(profile, 200), -2);
    EXPECT_EQ(print_icc_transform(pixel, 1, nullptr, 0, profile, 200, 4), -1);
    EXPECT_EQ(print_icc_transform(pixel, 1, nullptr, 0, profile, 200, 1), -2);

    // A printer with the colours of sRGB, whose numbers grow with the light.
    const cmsCIExyY white{0.3127, 0.329, 1};
    const cmsCIExyYTRIPLE colors{{0.64, 0.33, 1}, {0.3, 0.6, 1}, {0.15, 0.06, 1}};
    cmsToneCurve *const line = cmsBuildGamma(nullptr, 1), *lines[] = {line, line, line};
    const cmsHPROFILE made = cmsCreateRGBProfile(&white, &colors, lines);
    cmsUInt32Number size = 0;
    // Without a buffer the call only reports the size needed; the second call fills the profile
    // in.
    cmsSaveProfileToMem(made, nullptr, &size);
    std::vector<uint8_t> printer(size);
    cmsSaveProfileToMem(made, printer.data(), &size);
    cmsCloseProfile(made);
    // All three entries of the array are this one curve, so it is freed once.
    cmsFreeToneCurve(line);

    EXPECT_EQ(print_icc_validate(printer.data(), size), 0);
    constexpr uint32_t count = 300'000;
    std::vector<uint8_t> pixels;
    for (uint32_t i = 0; i < count; ++i)
        pixels.insert(pixels.end(), pixel, pixel + 4);
    EXPECT_EQ(print_icc_transform(pixels.data(), count, nullptr, 0, printer.data(), size, 1), 0);
    // The same profile on both sides has to leave the numbers as the first transform made them,
    // within rounding.
    EXPECT_EQ(print_icc_transform(pixels.data(), count, printer.data(), size, printer.data(), size, 1), 0);
    // Steps from the first pixel straight to the last, so work that stopped early would show.
    for (uint32_t i = 0; i < count; i += count - 1) {
        // With no source profile the input counts as sRGB. For 200 that means 200 / 255 = 0.784,
        // which is 0.578 in linear light, and 0.578 * 255 = 147. The fourth byte passes through
        // unchanged.
        constexpr int expected[] = {147, 32, 8, 77};
        for (uint32_t c = 0; c < 4; ++c)
            EXPECT_NEAR(pixels[4 * i + c], expected[c], 1);
    }
}

// Eight guests' phones, one engine: contexts come and go while others use them, with photos of all kinds.
TEST(Glowcore, SurvivesThreadsAndDamagedPhotos) {
    const Bytes photo = photo_jpeg::encode(photo_jpeg::decode(face_photo(), {.max_side = 240}));
    std::atomic<uint64_t> shared = 0;
    std::vector<std::thread> threads;
    for (unsigned thread = 0; thread < 8; ++thread) {
        threads.emplace_back([&, thread] {
            // Seeded by thread number, so each thread damages the same bytes in every run, even
            // though the order of the threads varies.
            std::mt19937 random(thread);
            for (int round = 0; round < 6; ++round) {
                const BeautyEngineConfig config{.preview_max_side = 0,
                                                .capture_max_side = 200,
                                                .flags = 0,
                                                .reserved = 0,
                                                .face_reuse_limit = 5,
                                                .resource_dir = nullptr};
                // Puts a new context in place and takes the previous one out in a single step, so
                // no two threads get the same handle to destroy. The very first exchange returns
                // 0, which is no context; the answer to destroying it is ignored.
                const uint64_t old = shared.exchange(beauty_context_create(&config));
                Bytes damaged = photo;
                // Overwrites 0, 4 or 8 bytes in turn, so two of the six rounds use the photo as it
                // is.
                for (unsigned i = 0; i < round % 3u * 4; ++i)
                    damaged[random() % damaged.size()] = uint8_t(random());
                BeautyParams params = neutral_params();
                params.smoothing = params.whitening = params.face_slim = 1;
                Output output;
                BeautyResult result;
                // The shared handle may belong to another thread by now, or be destroyed before
                // the call begins. Success and failure are therefore both allowed, and only the
                // match between answer and buffer is checked.
                const int answer = capture(shared, damaged, params, output, result);
                EXPECT_EQ(answer == 0, output.bytes != nullptr);
                // Another thread may still be working with this context, so destroying it here
                // tests that overlap.
                beauty_context_destroy(old);
            }
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    // The last handle was never exchanged for another, so it is destroyed here, once all threads
    // have ended.
    beauty_context_destroy(shared);
}
