/*
 * Adds up the dye of panels laid over each other and writes the sheet as a PNG. Dye is light taken
 * away: 0 is bare paper in dye_, but 255 is in a plane and in the picture.
 */
#include "platform/fake_ds620/body/dye_sheet.h"

#include <algorithm>
#include <png.h>
#include <stdexcept>

void DyeSheet::lay(const Ds620Panel &panel, size_t firstRow, size_t rows) {
    constexpr size_t width = Ds620Panel::width;
    dye_.resize(std::max(dye_.size(), (firstRow + rows) * width * 3));
    for (size_t colour = 0; colour < 3; ++colour) {
        const uint8_t *plane = panel.planes[colour].data();
        // Yellow comes first among the planes but is the third byte of a dot, so that 255 minus
        // each byte gives red, green, blue.
        uint8_t *dye = dye_.data() + firstRow * width * 3 + (2 - colour);
        for (size_t dot = 0; dot < rows * width; ++dot)
            dye[dot * 3] = uint8_t(std::min(255, dye[dot * 3] + 255 - plane[dot]));
    }
}

void DyeSheet::save(const std::filesystem::path &path) const {
    std::vector<uint8_t> light(dye_.size());
    std::ranges::transform(dye_, light.begin(), [](uint8_t dye) { return uint8_t(255 - dye); });

    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = Ds620Panel::width;
    image.height = png_uint_32(rows());
    image.format = PNG_FORMAT_RGB;
    image.flags = PNG_IMAGE_FLAG_FAST;
    // A picture appears under its final name only once it is whole.
    const std::filesystem::path unfinished = path.string() + ".part";
    // A negative stride makes libpng begin with the last row in memory.
    const int upwards = -int(Ds620Panel::width * 3);
    if (!png_image_write_to_file(&image, unfinished.c_str(), 0, light.data(), upwards, nullptr))
        throw std::runtime_error(path.string() + ": " + image.message);
    std::filesystem::rename(unfinished, path);
}
