#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <vector>

// What the head burns onto eight inches of paper, in one pass for each colour: yellow, magenta, cyan.
struct Ds620Panel {
    static constexpr size_t width = 1920, rows = 2436, headerSize = 1088, planeSize = headerSize + width * rows;

    std::array<std::vector<uint8_t>, 3> planes = {}; // 255 is bare paper; the first row is printed first
    size_t overlap = 0;                              // with a panel that follows, in rows
    bool isLast = true;
};

// Paper on its way through the printer. Dye lies over the dye that is there already, and never comes off.
class DyeSheet {
public:
    void lay(const Ds620Panel &panel, size_t firstRow, size_t rows);
    size_t rows() const { return dye_.size() / (3 * Ds620Panel::width); }
    void save(const std::filesystem::path &path) const; // the last row is the picture's top

private:
    std::vector<uint8_t> dye_; // cyan, magenta and yellow of each dot
};
