/*
 * Supplies the JPEGs that the scripted camera hands out, both whole photos and live frames. The
 * constructor settles where they come from: the sorted files of a folder or, if there are none,
 * one painted picture. Live frames are made from photo 0 at the first request and then kept.
 */
#include "camera_sdk_helper/scripted_sdk/pictures.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

using photo_jpeg::Bytes;

namespace {

Bytes paint() {
    constexpr int width = 1500, height = 1000;
    Bytes pixels;
    pixels.reserve(width * height * 3);
    // Starts from its default seed, so each run paints the same picture. Levels reach 199 and the
    // grain adds at most 31, so a byte can't overflow.
    std::minstd_rand grain;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (const int level : {x * 200 / width, y * 200 / height, 120})
                pixels.push_back(uint8_t(level + int(grain() % 32)));
    return photo_jpeg::encode({pixels.data(), width, height, width * 3, photo_jpeg::PixelFormat::rgb}, {.quality = 85});
}

} // namespace

Pictures::Pictures() {
    if (const char *folder = std::getenv("BOOTH_CAMERA_PHOTOS"))
        for (const auto &file : std::filesystem::directory_iterator(folder))
            if (const std::string end = file.path().extension(); end == ".jpg" || end == ".JPG" || end == ".jpeg")
                files_.push_back(file.path());
    // A folder is listed in no certain order. Sorting ties each shot number to the same file in
    // each run.
    std::ranges::sort(files_);
    if (files_.empty()) painted_ = paint();
}

Bytes Pictures::photo(int shot) const {
    if (files_.empty()) {
        Bytes photo = painted_;
        char number[12];
        // Ten characters and the closing zero fit into 12. Shot 100007 becomes "shot 00007", so
        // numbers repeat after 100000 shots.
        std::snprintf(number, sizeof number, "shot %05d", shot % 100000);
        photo.insert(photo.end(), number, number + 10);
        return photo;
    }
    std::ifstream file(files_[size_t(shot) % files_.size()], std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

const Bytes &Pictures::frame(int number) {
    constexpr int count = 25, line_width = 8;
    if (frames_.empty()) {
        const auto picture = photo_jpeg::decode(photo(0), {.format = photo_jpeg::PixelFormat::rgb, .max_side = 960});
        for (int i = 0; i < count; ++i) {
            auto pixels = picture.pixels;
            // Multiplies by 3 last, so the line starts on a whole pixel. At a width of 960, frame
            // 5 gives 952 * 5 / 25 = 190 pixels, or byte 570.
            const size_t left = size_t(picture.width - line_width) * size_t(i) / count * 3;
            for (int y = 0; y < picture.height; ++y)
                std::fill_n(pixels.data() + size_t(y) * picture.stride() + left, line_width * 3, uint8_t(255));
            frames_.push_back(photo_jpeg::encode(
                {pixels.data(), picture.width, picture.height, picture.stride(), photo_jpeg::PixelFormat::rgb},
                {.quality = 80}));
        }
    }
    return frames_[size_t(number) % count];
}
