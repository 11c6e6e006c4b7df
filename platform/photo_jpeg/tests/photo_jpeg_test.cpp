/*
 * Checks encoding, decoding, turning, shrinking and colour conversion on generated pictures. The
 * helpers draw a smooth picture, build a small EXIF block and turn pixels for comparison;
 * largest_difference() then measures how far a result is from what was expected. Where JPEG loss
 * plays a part a few levels are allowed, but decoding in pieces must match turbojpeg to the last
 * bit. Damaged input comes from random generators with fixed seeds, so a failure can be repeated.
 */
#include "platform/photo_jpeg/jpeg_cutter.h"
#include "platform/photo_jpeg/restart_cutter.h"

#include <gtest/gtest.h>
#include <lcms2.h>
#include <turbojpeg.h>

#include <algorithm>
#include <cmath>
#include <random>

using namespace photo_jpeg;

namespace {

// Smooth colours that differ in every corner, so that any wrong turn shows.
Picture test_picture(int width, int height, PixelFormat format = PixelFormat::bgra) {
    Picture picture{width, height, format, {}};
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            // Both run from 20 to at most 219, which keeps clear of black and white, where
            // clamping would hide errors.
            const int across = 200 * x / width + 20, down = 200 * y / height + 20;
            // The numbers go by position, not by colour, and a format takes as many as it has
            // bytes: rgb leaves out the 255.
            const int pixel[] = {across, down, (across + down) / 2, 255};
            picture.pixels.insert(picture.pixels.end(), pixel, pixel + bytes_per_pixel(format));
        }
    }
    return picture;
}

// The largest difference of any one byte. Pictures of different sizes fail the test, but the loop
// still stays within the shorter one.
int largest_difference(const Picture &a, const Picture &b) {
    EXPECT_EQ(a.width, b.width);
    EXPECT_EQ(a.height, b.height);
    EXPECT_EQ(a.pixels.size(), b.pixels.size());
    int largest = 0;
    for (size_t i = 0; i < std::min(a.pixels.size(), b.pixels.size()); ++i) {
        largest = std::max(largest, std::abs(a.pixels[i] - b.pixels[i]));
    }
    return largest;
}

// The least EXIF that carries an orientation, in both byte orders. `thumbnail`: where it says that one lies.
Bytes exif_with(int orientation, bool little, int thumbnail = 0) {
    Bytes exif{'E', 'x', 'i', 'f', 0, 0};
    const auto number = [&](int value, int bytes) {
        // Lowest byte first if little, highest first if not: 0x0112 becomes 12 01 or 01 12.
        for (int i = 0; i < bytes; ++i)
            exif.push_back(uint8_t(value >> 8 * (little ? i : bytes - 1 - i)));
    };
    exif.insert(exif.end(), 2, little ? 'I' : 'M');
    // The number 42, the directory's offset 8, one entry, then the entry: tag 0x0112, type 3 (a
    // short), one value, the orientation and two bytes of padding. Last comes the offset of the
    // next directory, which in EXIF describes the thumbnail.
    for (const auto &[value, bytes] :
         {std::pair{42, 2}, {8, 4}, {1, 2}, {0x0112, 2}, {3, 2}, {1, 4}, {orientation, 2}, {0, 2}, {thumbnail, 4}}) {
        number(value, bytes);
    }
    return exif;
}

// The sides are swapped before the pixels are turned, because the stride handed to turn_pixels()
// must be that of the result.
Picture turned_by_hand(const Picture &picture, Turn turn) {
    Picture result{picture.width, picture.height, picture.format, KeptVector<uint8_t>(picture.pixels.size())};
    if (turn >= Turn::transpose) std::swap(result.width, result.height);
    turn_pixels(picture, turn, result.pixels.data(), result.stride());
    return result;
}

} // namespace

TEST(PhotoJpeg, WritesAndReadsEverySizeAndFormat) {
    for (const auto &[width, height] : {std::pair{1, 1}, {97, 61}, {640, 480}, {1501, 997}}) {
        for (const PixelFormat format : {PixelFormat::bgra, PixelFormat::rgba, PixelFormat::rgb, PixelFormat::grey}) {
            for (const bool full_colour : {true, false}) {
                const Picture picture = test_picture(width, height, format);
                const Bytes jpeg = encode(picture, {.full_colour = full_colour});
                EXPECT_EQ(read_info(jpeg).stored, (Size{width, height}));
                EXPECT_LE(largest_difference(decode(jpeg, {.format = format}), picture), 6)
                    << width << " " << int(format);
            }
        }
    }
}

TEST(PhotoJpeg, ReadsPhotosForPrintShops) {
    const Picture picture = test_picture(300, 200, PixelFormat::rgba); // as inks: what each leaves, and no black
    unsigned char *jpeg = nullptr;
    unsigned long size = 0;
    const tjhandle encoder = tjInitCompress();
    // The fourth byte, 255 throughout, is taken as the black channel, where turbojpeg counts 255
    // as no ink. The other three are then the same as red, green and blue, so the plain RGB photo
    // below can serve as the expected result.
    ASSERT_EQ(tjCompress2(encoder, picture.pixels.data(), 300, 0, 200, TJPF_CMYK, &jpeg, &size, TJSAMP_444, 95, 0), 0);
    for (const PixelFormat format : {PixelFormat::bgra, PixelFormat::rgba, PixelFormat::rgb, PixelFormat::grey}) {
        const Picture expected = decode(encode(picture), {.format = format});
        EXPECT_LE(largest_difference(decode({jpeg, size}, {.format = format}), expected), 6) << int(format);
    }
    tjFree(jpeg);
    tjDestroy(encoder);
}

TEST(PhotoJpeg, TurnsByTheTagAndKeepsTheMetadata) {
    const Picture picture = test_picture(320, 160);
    for (int tag = 1; tag <= 8; ++tag) {
        // Odd tags are written in little-endian order and even ones in big-endian. The 100,000
        // bytes of profile do not fit one JPEG segment, which holds less than 64 KB, so they have
        // to be split and joined again.
        const Metadata metadata{exif_with(tag, tag % 2, 8), Bytes(100'000, uint8_t(tag))};
        const Bytes jpeg = encode(picture, {.metadata = metadata});
        const Turn turn = read_info(jpeg).turn;
        ASSERT_EQ(turn, Turn(tag));
        const Picture upright = turned_by_hand(picture, turn);
        EXPECT_LE(largest_difference(decode(jpeg), upright), 4);
        EXPECT_LE(largest_difference(decode(jpeg, {.turn = Turn::none}), picture), 4);

        const auto lossless = turned_lossless(jpeg, Turn::by_tag);
        ASSERT_TRUE(lossless);
        // Encoding again and moving the blocks without loss must give the same picture and the
        // same metadata.
        for (const Bytes &result : {turned(jpeg, Turn::by_tag, 95), *lossless}) {
            // The pixels are upright now, so a tag left as it was would make a viewer turn them
            // twice.
            EXPECT_EQ(read_info(result).turn, Turn::none);
            EXPECT_LE(largest_difference(decode(result), upright), 5) << tag;
            EXPECT_EQ(read_metadata(result).icc, metadata.icc);
            // The expected block has orientation 1, no link to a thumbnail and the byte order it
            // had before.
            EXPECT_EQ(read_metadata(result).exif, exif_with(1, tag % 2));
        }
    }
    EXPECT_FALSE(turned_lossless(encode(test_picture(321, 160)), Turn::mirror)); // would lose the last column
}

// A phone's red is a stronger one than a screen's: taken as it is written, everybody looks pale.
TEST(PhotoJpeg, BringsColoursToSrgb) {
    const cmsCIExyY white{0.3127, 0.329, 1};
    const cmsCIExyYTRIPLE phone{{0.68, 0.32, 1}, {0.265, 0.69, 1}, {0.15, 0.06, 1}};
    cmsToneCurve *const curve = cmsBuildGamma(nullptr, 2.2), *curves[] = {curve, curve, curve};
    // Takes over the profile and closes it. The first call, without a buffer, just asks for the
    // size.
    const auto profile = [](cmsHPROFILE made) {
        cmsUInt32Number size = 0;
        cmsSaveProfileToMem(made, nullptr, &size);
        Bytes bytes(size);
        cmsSaveProfileToMem(made, bytes.data(), &size);
        cmsCloseProfile(made);
        return bytes;
    };
    const Bytes wide = profile(cmsCreateRGBProfile(&white, &phone, curves)), usual = profile(cmsCreate_sRGBProfile());
    // Both profiles are bytes by now, so nothing needs the curve any more. It stands three times
    // in `curves` but is freed once.
    cmsFreeToneCurve(curve);

    Picture picture{320, 240, PixelFormat::rgb, {}};
    // One flat colour, so that JPEG loses little and the first pixel speaks for all.
    for (int i = 0; i < picture.width * picture.height; ++i)
        picture.pixels.insert(picture.pixels.end(), {200, 100, 80});
    const auto first_pixel = [](const Picture &read) {
        return std::vector<int>(read.pixels.begin(), read.pixels.begin() + bytes_per_pixel(read.format));
    };
    const Bytes photo = encode(picture, {.quality = 100, .metadata = {{}, wide}});
    const std::vector<int> plain = first_pixel(decode(encode(picture, {.quality = 100}), {.format = PixelFormat::rgb}));
    const std::vector<int> read = first_pixel(decode(photo, {.format = PixelFormat::rgb}));
    // The same numbers mean a stronger red in the wide profile: in sRGB, 200, 100, 80 becomes
    // about 216, 96, 75.
    EXPECT_NEAR(read[0], 216, 4);
    EXPECT_NEAR(read[1], 96, 4);
    EXPECT_NEAR(read[2], 75, 4);
    const std::vector<int> for_qt = first_pixel(decode(photo));
    // The default format is bgra, so the same colour must come back in reverse order, with full
    // alpha.
    EXPECT_EQ(for_qt, (std::vector<int>{read[2], read[1], read[0], 255}));

    Bytes exif{'E', 'x', 'i', 'f', 0, 0, 'M', 'M', 0, 42, 0, 0, 0, 8}; // a camera that is set to Adobe's colours
    // Adds a directory with one entry: 2 bytes for the count, 12 for the entry and 4 for the next
    // offset, 18 in all. Offsets count from the first M, so the directories lie at 8, 26 and 44,
    // and the first two entries point to the one that follows them.
    const auto add_directory = [&](int tag, int type, const Bytes &value) {
        exif.insert(exif.end(), {0, 1, uint8_t(tag >> 8), uint8_t(tag), 0, uint8_t(type), 0, 0, 0, 1});
        exif.insert(exif.end(), value.begin(), value.end());
        exif.insert(exif.end(), 4, 0);
    };
    add_directory(0x8769, 4, {0, 0, 0, 26});
    add_directory(0xA005, 4, {0, 0, 0, 44});
    add_directory(1, 2, {'R', '0', '3', 0});
    const std::vector<int> adobe =
        first_pixel(decode(encode(picture, {.quality = 100, .metadata = {exif, {}}}), {.format = PixelFormat::rgb}));
    EXPECT_NEAR(adobe[0], 228, 5);
    EXPECT_NEAR(adobe[1], 99, 5);

    const Bytes turned_photo = turned(photo, Turn::half, 100); // the numbers and the profile stay together
    EXPECT_EQ(read_metadata(turned_photo).icc, wide);
    // Read without conversion, the numbers must still be those of the photo without a profile.
    // This shows that turning did not convert them and then keep the old profile, which would
    // change the colours twice.
    EXPECT_EQ(first_pixel(decode(turned_photo, {.format = PixelFormat::rgb, .to_srgb = false})), plain);

    EXPECT_TRUE(needs_srgb(photo));
    // Neither may change a number, and a damaged profile must not make the photo unreadable.
    for (const Bytes &icc : {usual, Bytes(300, 7)}) { // says nothing new, is damaged
        const Bytes same = encode(picture, {.quality = 100, .metadata = {{}, icc}});
        EXPECT_FALSE(needs_srgb(same));
        EXPECT_EQ(first_pixel(decode(same, {.format = PixelFormat::rgb})), plain);
    }
}

TEST(PhotoJpeg, ShrinksToTheLongerSide) {
    // Tag 6 stands the stored 1200 x 800 upright as 800 x 1200, so the longer side is the height.
    const Bytes jpeg = encode(test_picture(1200, 800), {.metadata = {exif_with(6, true), {}}});
    for (const int side : {1200, 1199, 700, 600, 100, 1}) {
        const Picture small = decode(jpeg, {.max_side = side});
        EXPECT_EQ(small.height, side);
        const Picture expected = turned_by_hand(test_picture(small.height, small.width), Turn::right);
        // A single pixel is the mean of the whole picture, about 120, while test_picture() draws
        // its only pixel as 20. The difference of about 100 is therefore expected.
        EXPECT_LE(largest_difference(small, expected), side == 1 ? 120 : 5) << side;
    }
    // A limit above the photo's own size must not enlarge it.
    EXPECT_EQ(decode(jpeg, {.max_side = 5000}).width, 800);

    const uint8_t line[] = {0, 30, 60, 90, 120};
    uint8_t halves[2];
    shrink({line, 5, 1, 5, PixelFormat::grey}, {2, 1}, halves, 2);
    EXPECT_EQ(halves[0], 24); // (0 + 30 + 60 / 2) / 2.5
    // The middle pixel counts half on each side: (60 / 2 + 90 + 120) / 2.5.
    EXPECT_EQ(halves[1], 96);
}

TEST(PhotoJpeg, RefusesWhatIsNoWholePhoto) {
    const Bytes jpeg = encode(test_picture(600, 400));
    EXPECT_THROW(decode({}), Error);
    EXPECT_THROW(decode(ByteView(jpeg).first(300)), Error);
    EXPECT_THROW(decode(ByteView(jpeg).first(jpeg.size() / 2)), Error);
    EXPECT_THROW(decode(jpeg, {.max_pixels = 600 * 400 - 1}), Error);
    EXPECT_THROW(encode(PixelView(nullptr, 0, 5, 0, PixelFormat::bgra)), Error);
    EXPECT_NO_THROW(decode(ByteView(jpeg).first(jpeg.size() - 2))); // only the end marker is missing

    Bytes odd = jpeg; // as some cameras write it
    odd.insert(odd.begin() + 20, {1, 2, 3});
    EXPECT_NO_THROW(decode(odd));
    EXPECT_NO_THROW(decode(ByteView(odd).first(odd.size() - 2)));
    EXPECT_THROW(decode(ByteView(odd).first(odd.size() * 2 / 3)), Error)
        << "the odd bytes hide that the rest is missing";

    std::mt19937 random(7);
    for (int round = 0; round < 150; ++round) {
        Bytes damaged = jpeg;
        // Odd rounds damage the first 700 bytes, to hit the headers often; even rounds hit any
        // place.
        for (int i = 0; i < 4; ++i)
            damaged[random() % (round % 2 ? 700 : damaged.size())] = uint8_t(random());
        // Cuts off 0, 1000 or 2000 bytes. The photo must be longer than that, or the subtraction
        // wraps around.
        damaged.resize(damaged.size() - random() % 3 * 1000);
        // Reading without complaint is as good as an Error here. Any other exception, or a crash,
        // fails the test. The first call that throws ends the round.
        try {
            mark_upright(damaged);
            read_metadata(damaged);
            turned_lossless(damaged, Turn::right);
            // The limit keeps a damaged size in the header from asking for a huge picture.
            decode(damaged, {.max_side = 200, .max_pixels = 1'000'000});
        } catch (const Error &) {
        }
    }
}

// Photos from cameras are decoded in pieces, which must not show.
TEST(PhotoJpeg, ReadsCameraPhotosInPiecesLikeInOneGo) {
    std::mt19937 random(3);
    // Neither side is a multiple of 8, so the last blocks of rows and columns are partly filled.
    Picture picture = test_picture(1201, 907);
    // Noise from -20 to 19 fills the blocks with many codes. It also touches the fourth byte,
    // which BGRX ignores.
    for (uint8_t &value : picture.pixels)
        value = uint8_t(std::clamp(int(value) + int(random() % 40) - 20, 0, 255));
    for (const int colors : {TJSAMP_444, TJSAMP_422, TJSAMP_420, TJSAMP_440, TJSAMP_GRAY}) {
        unsigned char *bytes = nullptr;
        unsigned long size = 0;
        const tjhandle encoder = tjInitCompress(), decoder = tjInitDecompress();
        ASSERT_EQ(tjCompress2(encoder, picture.pixels.data(), picture.width, 0, picture.height, TJPF_BGRX, &bytes,
                              &size, colors, colors == TJSAMP_422 ? 30 : 95, 0),
                  0);
        const ByteView jpeg(bytes, size);
        EXPECT_TRUE(JpegCutter::read(jpeg));
        for (const int divisor : {1, 2, 8}) {
            // Rounded up as turbojpeg does when it scales: an eighth of 1201 x 907 is 151 x 114.
            Picture whole{(picture.width + divisor - 1) / divisor,
                          (picture.height + divisor - 1) / divisor,
                          PixelFormat::bgra,
                          {}};
            whole.pixels.resize(whole.stride() * size_t(whole.height));
            ASSERT_EQ(
                tjDecompress2(decoder, bytes, size, whole.pixels.data(), whole.width, 0, whole.height, TJPF_BGRA, 0),
                0);
            EXPECT_EQ(largest_difference(decode(jpeg, {.max_side = whole.width}), whole), 0)
                << colors << " " << divisor;

            // Three quarters of a size the decoder can deliver itself, 900 of 1201 or 113 of 151,
            // so the rest must be done by shrinking.
            const int side = whole.width * 3 / 4;
            Picture smaller{side, whole.height * side / whole.width, PixelFormat::bgra, {}};
            const Picture read = decode(jpeg, {.max_side = side});
            // The height is taken from the result, so that its rounding is not tested here, and
            // must be known before the pixels get their room.
            smaller.height = read.height;
            smaller.pixels.resize(smaller.stride() * size_t(smaller.height));
            // Shrinks the whole picture as a single band. Equality to the bit shows that the
            // borders between decoded pieces leave no trace.
            shrink(whole, {side, smaller.height}, smaller.pixels.data(), smaller.stride());
            EXPECT_EQ(largest_difference(read, smaller), 0) << colors << " " << divisor;
        }
        EXPECT_THROW(decode(jpeg.first(size * 2 / 3)), Error);
        for (int round = 0; round < 10; ++round) { // for the address sanitizer
            // Cut at any length, even to nothing, which is why the loop below checks for empty
            // before taking the remainder.
            Bytes damaged(bytes, bytes + random() % size);
            for (int i = 0; i < 50 && !damaged.empty(); ++i)
                damaged[random() % damaged.size()] = uint8_t(random());
            // The result does not matter, as long as no byte outside is touched.
            JpegCutter::read(damaged);
        }

        const Bytes ours = encode(picture); // has markers to cut at
        EXPECT_TRUE(RestartCutter::read(ours));
        // Copied for its size and format; turbojpeg then overwrites the pixels with the reference.
        Picture whole = picture;
        ASSERT_EQ(tjDecompress2(decoder, ours.data(), ours.size(), whole.pixels.data(), whole.width, 0, whole.height,
                                TJPF_BGRA, 0),
                  0);
        EXPECT_EQ(largest_difference(decode(ours), whole), 0);
        // With a third of the file gone, stretches are missing and RestartCutter::read() gives
        // nothing. The decoder must then still refuse the photo.
        EXPECT_THROW(decode(ByteView(ours).first(ours.size() * 2 / 3)), Error);
        // Not earlier, because `jpeg` is a view of these bytes.
        tjFree(bytes);
        tjDestroy(encoder);
        tjDestroy(decoder);
    }
}
